/*
 * Checks the labels of practice options and the lengths of bars against fixed values.
 */
import { expect, test } from 'vitest';
import { barsOf } from '#study/pointBars.ts';
import { normalizePracticeOptions } from '#study/practiceOptions.ts';

// In `A dog` the `A` is a word and stays in the text, while `A. 1` loses its label. C and B
// differ, so they stay though out of order.
test.each([
  [['A. 1', 'b) 2', 'C、3'], 'A:1 B:2 C:3'],
  [['pear', 'plum', 'apple'], 'A:pear B:plum C:apple'],
  [['A dog', 'A cat', 'A bird'], 'A:A dog B:A cat C:A bird'],
  [['one', 'two', 'A cat'], 'A:one B:two C:A cat'],
  [[{ label: 'b', text: 'x' }, { text: 'y' }, { label: 'd' }], 'A:x B:y C:d'],
  [[{ label: 'c', text: 'x' }, { text: 'y' }], 'C:x B:y'],
  [undefined, ''],
])('each option of %j has a label of its own', (options, expected) => {
  const read = normalizePracticeOptions(options);
  expect(read.map(({ label, text }) => `${label}:${text}`).join(' ')).toBe(expected);
});

test('bars compare with the largest count, and none disappears', () => {
  // The 0 is raised to the shortest bar, 6. When the largest count is 0, nothing is raised.
  expect(barsOf([10, 5, 0])).toEqual([100, 50, 6]);
  expect(barsOf([0, 0])).toEqual([0, 0]);
});
