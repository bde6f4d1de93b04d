/*
 * Checks how numbers are written back into the text they were found in, and where the phases of a
 * day begin and end.
 */
import { expect, test } from 'vitest';
import { getDayNumber, getDayPhase } from '#components/common/dayPhase.ts';
import { parseCountValue } from '#components/common/motionActions.ts';

// The text sets the format: one decimal in `87.5 pts` turns 44 into `44.0`, and only the first
// number of `3 / 10` is replaced.
test.each([
  [87.5, 44, '44'],
  ['87.5 pts', 44, '44.0 pts'],
  ['¥1,234', 1050, '¥1,050'],
  ['1,234,567', 1234567, '1,234,567'],
  ['85%', 0, '0%'],
  ['3 / 10', 2, '2 / 10'],
  ['-12', -6, '-6'],
])('%s passes %i as "%s"', (value, number, text) => {
  expect(parseCountValue(value)?.format(number)).toBe(text);
});

test('what holds no number is not counted', () => {
  for (const value of ['N/A', '', null, Number.NaN]) expect(parseCountValue(value)).toBeUndefined();
});

test.each([
  ['04:59', 'night'],
  ['05:00', 'dawn'],
  ['16:59', 'day'],
  ['19:29', 'dusk'],
  ['19:30', 'night'],
])('%s is %s', (time, phase) => {
  // The added seconds test the last moment of each minute: 04:59:59 is still night.
  const date = new Date(`2026-01-01T${time}:59`);
  expect(getDayPhase(date)).toBe(phase);
  expect(getDayNumber(date)).toBe(20260101);
});
