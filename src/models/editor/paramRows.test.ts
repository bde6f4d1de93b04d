/*
 * Walks parameter rows through their presses and checks how a custom parameter is renamed, blank
 * and taken names included.
 */
import { expect, test } from 'vitest';
import { nextValue, PARAM_ROWS, renamed, wordFor } from '#models/editor/paramRows.ts';

test.each([
  ['stream_response', undefined, ['On', 'Off', 'Default']],
  ['function_calling', 'other', ['Default', 'Native', 'Default']],
  ['reasoning_tags', null, ['Custom', 'Enabled', 'Disabled', 'Default']],
  ['reasoning_tags', ['a', 'b', 'c'], ['Disabled', 'Default']],
  ['min_p', null, ['Custom', 'Default']],
])('presses on %s at %j lead through %j', (key, value: unknown, words) => {
  const row = PARAM_ROWS.find((one) => one.key === key)!;
  // The assignment in the argument carries each result into the next press, so three words mean
  // three presses in a row.
  const seen = words.map(() => wordFor(row, (value = nextValue(row, value))));
  expect(seen).toEqual(words);
  expect(value).toBeNull();
});

test('a parameter keeps its value under a new name, and its name where the new one is blank', () => {
  const all = { a: '1', b: '2' };
  expect(renamed(all, 'a', ' b ')).toEqual({ b: '1' });
  expect(renamed(all, 'a', ' ')).toEqual(all);
});
