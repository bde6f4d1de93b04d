/*
 * Feeds `readSuggestions` with entries as they may come from outside, well formed or not, and
 * compares what is left of them.
 */
import { expect, test } from 'vitest';
import { readSuggestions } from '#chat/landing/suggestions.ts';

const entry = (id: string, title = '', subtitle = '', content = 'Why?') => ({
  id,
  title,
  subtitle,
  content,
});

// Entities are decoded even when escaped twice, so `&amp;lt;` ends as `<`. A blank id falls back
// to "suggestion", and a question of nothing but spaces drops its entry.
test.each([
  [
    'texts are freed of entities',
    { id: 7, title: ['a &amp;lt; b', ' c '], content: ' Why? ' },
    [entry('7-0', 'a < b', 'c')],
  ],
  [
    'a title may be one text',
    { id: ' ', title: 'One', content: 'Why?' },
    [entry('suggestion-0', 'One')],
  ],
  ['or be missing', { title: 5, content: 'Why?' }, [entry('suggestion-0')]],
  ['without a question there is nothing to ask', { title: 'One', content: ' &nbsp; ' }, []],
  ['nor in what is no suggestion', null, []],
])('%s', (_, suggestion, expected) => {
  expect(readSuggestions([suggestion])).toEqual(expected);
});

// The empty first entry is dropped but keeps its position 0, so the others end in 1 and 2.
test('equal ids are told apart by the places in the whole list', () => {
  const ids = readSuggestions([{}, { id: 'a', content: 'x' }, { id: 'a', content: 'y' }]);
  expect(ids.map(({ id }) => id)).toEqual(['a-1', 'a-2']);
  expect(readSuggestions('Why?')).toEqual([]);
});
