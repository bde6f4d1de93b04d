/*
 * Feeds damaged, foreign and oversized values to the copying and normalizing functions and checks
 * what is left of them. Inputs are mostly odd on purpose, as these functions have to return
 * something usable for each.
 */
import { expect, test } from 'vitest';
import {
  messageContentText,
  normalizeAssistantMessage,
  normalizeUserMessage,
} from '#chat/record/messageTree.ts';
import { toSafeJson } from '#chat/record/safeJson.ts';

const circle: Record<string, unknown> = {};
circle.self = circle;
const numbers = Array.from({ length: 150 }, (_, index) => index);
/**
 * Wraps 'core' in as many records as depth says. With 7, the copy keeps six levels and puts the
 * mark in place of the innermost record.
 */
const nested = (depth: number): unknown => (depth ? { in: nested(depth - 1) } : 'core');

test.each([
  ['a long list', numbers, [...numbers.slice(0, 100), '[Truncated]']],
  ['a circle', circle, { self: '[Circular]' }],
  ['what has no JSON form', [NaN, () => {}, undefined], ['NaN']],
  ['deep records', nested(7), { in: { in: { in: { in: { in: { in: '[Truncated]' } } } } } }],
  ['names with power', JSON.parse('{"__proto__": {"admin": true}, "a": 1}'), { a: 1 }],
])('copies %s safely', (_, value, copy) => {
  expect(toSafeJson(value)).toEqual(copy);
});

// In the first case the image part gives an empty text, which is dropped before joining, so no
// blank line stands between a and b.
test.each([
  [
    'a\nb',
    [
      { type: 'text', text: 'a' },
      { type: 'image_url' },
      { type: 'output_text', text: { value: 'b' } },
    ],
  ],
  ['', { content: [{ type: 'reasoning', text: 'hidden' }] }],
  ['42', 42],
  ['inner', { content: { content: 'inner' } }],
])('reads %j out of %j', (text, content) => {
  expect(messageContentText(content)).toBe(text);
});

// An error without any known text field, such as { code: 5 }, is shown as indented JSON.
test.each([
  [undefined, false],
  [true, true],
  [{ content: 'x' }, { detail: { message: 'x' } }],
  [{ content: '{\n  "code": 5\n}' }, { code: 5 }],
  [
    { content: 'Off (500)', display_text: 'Off (500)' },
    { content: 'Off (500)', display_text: 'Off (500)' },
  ],
])('shows the error %j for %j', (shown, error) => {
  expect(normalizeAssistantMessage({ error }).error).toEqual(shown);
});

// The second document has no metadata of its own and the source has no id, so its source falls
// back to 'N/A'.
test('every document has its metadata, whatever the source looks like', () => {
  const sources = [{ source: 3, document: ['one', 'two'], metadata: [{ source: 's', page: 1 }] }];
  expect(normalizeAssistantMessage({ sources }).sources).toEqual([
    {
      source: { name: '3' },
      document: ['one', 'two'],
      metadata: [{ source: 's', page: 1 }, { source: 'N/A' }],
      distances: [],
    },
  ]);
});

test('a bare text is a question', () => {
  expect(normalizeUserMessage('hi', 'q1')).toEqual({
    id: 'q1',
    role: 'user',
    user: '',
    content: 'hi',
  });
  // A parentId of null marks a root and has to survive, while undefined fields are taken out.
  expect(normalizeUserMessage({ parentId: null, timestamp: NaN })).toMatchObject({
    parentId: null,
  });
});
