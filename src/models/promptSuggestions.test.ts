/*
 * Checks that `readPromptSuggestions` makes each title a pair of texts, keeps the other fields,
 * and throws for broken JSON, for a non-list and for a list with entries that aren't records.
 */
import { expect, test } from 'vitest';
import { readPromptSuggestions } from '#models/promptSuggestions.ts';

test('a file of suggestions is read whatever shape their titles have', () => {
  const file = [{ title: 'One', content: 'A', own: 1 }, { title: ['Two', 'b'] }, { title: 3 }];
  expect(readPromptSuggestions(JSON.stringify(file))).toEqual([
    { title: ['One', ''], content: 'A', own: 1 },
    { title: ['Two', 'b'] },
    { title: ['', ''] },
  ]);
});

test.each(['', '{}', '[1]', '[null]'])('%j holds none', (text) => {
  expect(() => readPromptSuggestions(text)).toThrow();
});
