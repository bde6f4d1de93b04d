/*
 * Turns moments into short texts in local time: headings for chats, the date and time of day, a
 * weekday and an age. What depends on the present takes it as `now`, with the clock as default, so
 * that a caller can fix it.
 */
import { textKey, textKeys } from '#base/textKey.ts';

const DAY = 86_400_000;
const MONTHS = textKeys([
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]);

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The heading under which a chat of that time (Unix seconds) is listed; the caller translates it. */
export function chatTimeBucket(seconds: number, now = new Date()): string {
  const then = new Date(seconds * 1000);
  // The calendar does the borrowing: day 0 of March is the last of February. Taking off 24 hours
  // instead could miss the day when the clocks change.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (then.toDateString() === now.toDateString()) return textKey('Today');
  if (then.toDateString() === yesterday.toDateString()) return textKey('Yesterday');
  // Elapsed time, not calendar days: at 9:00 on 1 March, midnight of 23 February is 6.375 days ago
  // and still within the 7.
  const age = (now.getTime() - then.getTime()) / DAY;
  if (age <= 7) return textKey('Previous 7 days');
  if (age <= 30) return textKey('Previous 30 days');
  // Only what is older than 30 days gets here, so the bare name of a month can't mean the current
  // days.
  if (then.getFullYear() === now.getFullYear()) return MONTHS[then.getMonth()];
  return String(then.getFullYear());
}

export function currentDateText(now = new Date()): string {
  return [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join('-');
}

export function currentTimeText(now = new Date()): string {
  return [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(':');
}

export function currentDateTimeText(now = new Date()): string {
  return `${currentDateText(now)} ${currentTimeText(now)}`;
}

/** Today's weekday in English. */
export function weekdayName(now = new Date()): string {
  return now.toLocaleString('en-US', { weekday: 'long' });
}

/** Whole years since a date: an age. */
export function yearsSince(date: string | number | Date, now = new Date()): string {
  const then = new Date(date);
  // True until this year's birthday: for somebody born on 2 March 2010, 1 March 2026 gives 16 - 1
  // = 15.
  const notYet =
    now.getMonth() < then.getMonth() ||
    (now.getMonth() === then.getMonth() && now.getDate() < then.getDate());
  return String(now.getFullYear() - then.getFullYear() - (notYet ? 1 : 0));
}

export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
