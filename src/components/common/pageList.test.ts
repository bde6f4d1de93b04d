/*
 * Compares each row of page buttons as one text, with gaps as ellipses.
 */
import { expect, test } from 'vitest';
import { pageList } from '#components/common/pageList.ts';

test.each([
  [0, 1, '1'],
  [1, 1, '1'],
  [2, 1, '1 2'],
  [6, 4, '1 2 3 4 5 6'],
  [7, 3, '1 2 3 4 … 7'],
  [7, 4, '1 … 3 4 5 … 7'],
  [7, 5, '1 … 4 5 6 7'],
  [20, 17, '1 … 16 17 18 … 20'],
  [20, 18, '1 … 17 18 19 20'],
])('%i pages at page %i read %s', (count, current, row) => {
  const entries = pageList(count, current);
  expect(entries.map(({ page }) => page ?? '…').join(' ')).toBe(row);
  // Two gaps need different keys: 7 pages at page 4 give `ellipsis-1` and `ellipsis-5`.
  expect(new Set(entries.map(({ key }) => key)).size).toBe(entries.length);
});
