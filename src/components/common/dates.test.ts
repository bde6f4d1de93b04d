/*
 * Checks the date texts against a clock that stands at noon on 1 January 2026. Yesterday thus lies
 * in another month and year, which separates counting by the calendar from counting by elapsed
 * time. Dates are built in local time, as the functions read them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import * as dates from '#components/common/dates.ts';

const now = new Date(2026, 0, 1, 12);
const ago = (seconds: number) => now.getTime() - seconds * 1000;
const day = 86_400;

beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => void vi.useRealTimers());

// The rows sit on the limits of the units: 44 seconds are below 45,000 ms, 45 are not and become
// 0.75 minutes, rounded to 1. Math.round takes halves upwards, so -1.5 gives one minute ago but
// 1.5 gives two minutes ahead.
test.each([
  [0, 'now'],
  [44, '44 seconds ago'],
  [45, '1 minute ago'],
  [90, '1 minute ago'],
  [-90, 'in 2 minutes'],
  [25 * day, '25 days ago'],
  [26 * day, 'last month'],
  [319 * day, '11 months ago'],
  [320 * day, 'last year'],
])('%i seconds ago reads "%s"', (seconds, text) => {
  expect(dates.formatRelativeTime(ago(seconds), 'en-US')).toBe(text);
});

// In the second row 37 hours would round to two days, yet one midnight lies between. In the last,
// 320 days reach the unit of years within the same year, so the text counts and doesn't say "last
// year".
test.each([
  ['2026-12-24T23:30', '2026-12-24T01:00', '今天'],
  ['2026-12-24T23:00', '2026-12-23T10:00', '昨天'],
  ['2026-12-24T01:00', '2026-12-22T23:00', '前天'],
  ['2026-12-31T12:00', '2026-12-05T12:00', '1 个月前'],
  ['2026-12-24T12:00', '2026-02-07T12:00', '1 年前'],
])('on %s a word for %s is true by the calendar: %s', (now, date, text) => {
  vi.setSystemTime(new Date(now));
  expect(dates.formatRelativeTime(date, 'zh-CN')).toBe(text);
});

// Six days either way still have a weekday, the seventh gets the short date.
test.each([
  [now, 'Today'],
  [new Date(2025, 11, 31, 23, 59), 'Yesterday'],
  [new Date(2026, 0, 2), 'Tomorrow'],
  [new Date(2026, 0, 7), 'Wednesday'],
  [new Date(2025, 11, 26), 'Last Friday'],
  [new Date(2025, 11, 25), '12/25/25'],
  [new Date(2026, 0, 8), '1/8/26'],
])('the day of %s is called "%s"', (date, label) => {
  expect(dates.formatDayLabel(date, 'en-US')).toBe(label);
});

test.each([
  [now, 'Today at {{LOCALIZED_TIME}}'],
  [new Date(2025, 11, 31), 'Yesterday at {{LOCALIZED_TIME}}'],
  [new Date(2026, 0, 2), '{{LOCALIZED_DATE}} at {{LOCALIZED_TIME}}'],
  [Number.NaN, '{{LOCALIZED_DATE}} at {{LOCALIZED_TIME}}'],
])('a message of %s is dated "%s"', (date, template) => {
  expect(dates.getDateTimeTemplate(date)).toBe(template);
});

test('today shows its time, other days their date', () => {
  expect(dates.formatTimeOrDate(now, 'zh-CN')).toBe('12:00');
  expect(dates.formatTimeOrDate(ago(day), 'zh-CN')).toBe('2025/12/31');
  expect(dates.formatCompactTimestamp(new Date(2026, 2, 4, 5, 6))).toBe('20260304-0506');
});

test.each([
  [new Date(2026, 11, 29, 14, 5), '12 月 29 日', 'Dec 29', '12 月 29 日 14:05', 'Dec 29, 2:05 PM'],
  [
    new Date(2025, 11, 10, 9),
    '2025 年 12 月 10 日',
    'Dec 10, 2025',
    '2025 年 12 月 10 日 09:00',
    'Dec 10, 2025, 9:00 AM',
  ],
])('%s is written as its readers write it', (date, ...texts) => {
  // The order is both languages for the day, then both for the moment. Intl may put a narrow
  // no-break space before AM and PM, which is made a plain blank.
  const written = [dates.formatDay, dates.formatMoment].flatMap((formatter) =>
    ['zh-CN', 'en-US'].map((locale) => formatter(date, locale).replaceAll('\u202f', ' ')),
  );
  expect(written).toEqual(texts);
  expect(dates.formatRelativeTime(ago(3 * 3600), 'zh-CN')).toBe('3 小时前');
});

describe('a missing or broken date', () => {
  // Every other export is run, so a new one must also give the empty text. The broken values leave
  // out undefined, for which formatCompactTimestamp would take the present.
  const { getDateTimeTemplate: _, WEEKDAYS: _days, ...formatters } = dates;
  test.each(Object.entries(formatters))('gives %s nothing to show', (_, formatter) => {
    for (const broken of [Number.NaN, null, 'soon']) expect(formatter(broken)).toBe('');
  });
});
