/*
 * Checks chat headings and ages against a fixed `now`, so that the results don't depend on the day
 * of the run.
 */
import { expect, test } from 'vitest';
import { chatTimeBucket, yearsSince } from '#base/dateText.ts';

/**
 * Months count from 0: this is 1 March, 9:00 local time, just after a February of 28 days.
 */
const firstOfMarch = new Date(2026, 2, 1, 9);

test.each([
  ['Today', new Date(2026, 2, 1, 0, 5)],
  ['Yesterday', new Date(2026, 1, 28, 0, 5)],
  ['Previous 7 days', new Date(2026, 1, 23)],
  ['Previous 30 days', new Date(2026, 1, 10)],
  ['January', new Date(2026, 0, 5)],
  ['2025', new Date(2025, 11, 31)],
])('on the first of March, %s is %s', (bucket, then) => {
  expect(chatTimeBucket(then.getTime() / 1000, firstOfMarch)).toBe(bucket);
});

test('somebody is a year older from the birthday on', () => {
  expect(yearsSince('2010-03-01T00:00', firstOfMarch)).toBe('16');
  expect(yearsSince('2010-03-02T00:00', firstOfMarch)).toBe('15');
});
