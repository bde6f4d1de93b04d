import { expect, test } from 'vitest';
import {
  cleanOutgoingContent,
  normalizeFollowUps,
  stripDetailsBlocks,
} from '#chat/record/textPreparation.ts';

const reasoning = '<details type="reasoning" done="true">\nhm\n</details>\n';
const call = (attributes: string) => `<details type="tool_calls" ${attributes}>\nx\n</details>`;

test.each([
  ['reasoning goes', `${reasoning}Answer`, '\nAnswer'],
  ['a result stays, dollars and all', call('name="f" result="$& costs $1"'), '"$& costs $1"'],
  ['a call without result stays', call('name="f"'), call('name="f"')],
  ['a folded text stays', '<details>\na\n</details>', '<details>\na\n</details>'],
])('%s', (_, text, sent) => expect(cleanOutgoingContent(text)).toBe(sent));

test('nothing folded is read aloud', () => {
  expect(stripDetailsBlocks(`${reasoning}Answer`)).toBe('\nAnswer');
});

test('follow-ups are five clean texts at most', () => {
  expect(normalizeFollowUps(['a &amp;amp; b', 1, ' ', 'c', 'd', 'e', 'f', 'g'])).toEqual([
    'a & b',
    'c',
    'd',
    'e',
    'f',
  ]);
  expect(normalizeFollowUps([...Array(50).fill(''), 'late'])).toEqual([]);
  expect(normalizeFollowUps('a')).toEqual([]);
});
