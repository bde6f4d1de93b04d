/*
 * Checks the arithmetic behind the usage chart without drawing it: axis labels, grid lines, the
 * choice of dates and models, and the way from a pointer position to a point.
 */
import { expect, test } from 'vitest';
import {
  busiestOf,
  datedPoints,
  formatAxisDate,
  formatAxisValue,
  gridOf,
  highestIn,
  nearestPoint,
  seriesOf,
} from '#administration/analytics/lineChart.ts';

test.each([
  [950, '950'],
  [1000, '1.0K'],
  [12_345, '12K'],
  [2_500_000, '2.5M'],
  [15_000_000, '15M'],
])('%i stands at the axis as %s', (value, text) => {
  expect(formatAxisValue(value)).toBe(text);
});

test.each([
  [1, [0, 1]],
  [6, [0, 1, 2, 3, 4, 5, 6]],
  [7, [0, 4, 7]],
])('up to %i the grid has lines at %j', (highest, lines) => {
  expect(gridOf(highest)).toEqual(lines);
});

// For 30 points the step is floor(29 / 6) = 4, which gives 0 to 20; the seventh place goes to the
// last point, 29, instead of 24.
test.each([
  [25, [0, 4, 8, 12, 16, 20, 24]],
  [30, [0, 4, 8, 12, 16, 20, 29]],
  [2, [0, 1]],
  [1, []],
])('of %i points these are named: %j', (length, named) => {
  const points = Array.from({ length }, (_, index) => ({ date: String(index) }));
  expect(datedPoints(points).map(({ date }) => Number(date))).toEqual(named);
});

test('a ninth model is not drawn, but counts', () => {
  const names = Array.from({ length: 9 }, (_, index) => `m${index}`);
  const models = Object.fromEntries(names.map((name, index) => [name, index + 1]));
  const points = [{ date: '2026-12-01' }, { date: '2026-12-02', models }];
  expect(seriesOf(points)).toEqual(names.slice(0, 8));
  expect(highestIn(points)).toBe(9);
  // The counts 1 to 9 add up to 45, so m8 has 9 / 45 = 20 percent.
  expect(busiestOf(points[1])[0]).toEqual({ name: 'm8', count: 9, share: 20 });
  expect(busiestOf({ date: '', models: { idle: 0 } })).toEqual([
    { name: 'idle', count: 0, share: 0 },
  ]);
});

test('the pointer picks the nearest point, also from outside', () => {
  expect([0, 0.3, 0.5, 1].map((place) => nearestPoint(place, 5))).toEqual([0, 1, 2, 4]);
});

// Parsed as a bare date, the day would begin at midnight UTC, which is still 13 December in New
// York.
test('a day is the same day west of Greenwich', () => {
  const before = process.env.TZ;
  process.env.TZ = 'America/New_York';
  expect(formatAxisDate({ date: '2026-12-14' }, 'week', 'en-US')).toBe('12/14');
  process.env.TZ = before;
});
