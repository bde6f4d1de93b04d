/*
 * Checks where pages of height 100 begin for boxes that must not be cut, from plain overflow to
 * boxes larger than a page.
 */
import { expect, test } from 'vitest';
import { findPdfPageCuts } from '#documents/pageCuts.ts';

const lines = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({
    top: from + index * 30,
    bottom: from + index * 30 + 25,
  }));

// In the table case 100 cuts the box from 80, and 80 cuts the one from 60, so the page ends at 60.
test.each([
  ['one page', 100, [], [0]],
  ['nothing to respect', 250, [], [0, 100, 200]],
  ['lines of text', 200, lines(0, 7), [0, 90, 180]],
  [
    'a table with its heading',
    200,
    [
      { top: 60, bottom: 95 },
      { top: 80, bottom: 160 },
    ],
    [0, 60, 160],
  ],
  ['code longer than a page', 300, [{ top: 0, bottom: 300 }, ...lines(0, 10)], [0, 90, 180, 270]],
  ['a picture that fills a page', 200, [{ top: 0.5, bottom: 100.5 }], [0, 100]],
])('pages of %s', (_, height, boxes, expected) => {
  expect(findPdfPageCuts(height, 100, boxes)).toEqual(expected);
});
