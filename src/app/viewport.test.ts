/*
 * Pins the pure calculations behind the viewport watchers at their thresholds, without a real
 * window: layout mode, keyboard height, damped pull and text scale.
 */
import { expect, test } from 'vitest';
import { coveredByKeyboard } from '#app/viewportKeyboard.ts';
import { isMobileWidth } from '#app/viewportMode.ts';
import { dampedPull } from '#app/viewportPull.ts';
import { clampTextScale } from '#app/viewportTextScale.ts';

test('a window dragged along the border keeps its layout for 24 px', () => {
  const modes: boolean[] = [];
  // Each width is judged with the mode before it: 780 stays mobile because the limit is then 792,
  // while 770 was desktop against 768.
  for (const width of [800, 770, 760, 780, 792])
    modes.push(isMobileWidth(width, modes.at(-1) ?? null));
  expect(modes).toEqual([false, false, true, true, false]);
});

// The limit for a height of 844 is 101.28 px: the rows leave 400, 90 and 60, so only the first
// counts.
test.each([
  ['a keyboard', 444, 0, 400],
  ['a browser bar', 754, 0, 0],
  ['a page scrolled within the viewport', 744, 40, 0],
])('%s is told from what covers the page', (_, height, offsetTop, covered) => {
  expect(coveredByKeyboard({ layoutHeight: 844, height, offsetTop })).toBe(covered);
});

// The values lie on either side of the 64 px at which letting go reloads: 174 gives about 63.9 and
// 175 about 64.1.
test('a pull needs more way the further it goes', () => {
  expect(dampedPull(174, 800)).toBeLessThan(64);
  expect(dampedPull(175, 800)).toBeGreaterThan(64);
  expect(dampedPull(249, 500)).toBeLessThan(64);
  expect(dampedPull(250, 400)).toBeGreaterThan(64);
});

test.each([
  ['2', 1.5],
  ['abc', 1],
  [0.8, 1],
  [1.2, 1.2],
  [null, 1],
  ['', 1],
])('a text scale of %j gives %d', (value, scale) => {
  expect(clampTextScale(value)).toBe(scale);
});
