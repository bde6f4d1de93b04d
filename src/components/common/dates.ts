import { textKey, textKeys } from '#base/textKey.ts';

/** A date, milliseconds since 1970 or an ISO text. The service's seconds are multiplied by 1000 first. */
export type DateValue = Date | number | string | null | undefined;

const DAY = 86_400_000;
export const WEEKDAYS = textKeys([
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]);

function validDate(value: DateValue): Date | null {
  if (!(value instanceof Date) && typeof value !== 'number' && typeof value !== 'string')
    return null;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** Local midnight, some days away; the calendar rolls over the ends of months and years. */
const startOfDay = (date: Date, days = 0) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);

/** Rounded, since the day on which the clocks change has 23 or 25 hours. */
const daysBetween = (from: Date, to: Date) =>
  Math.round((startOfDay(to).getTime() - startOfDay(from).getTime()) / DAY);

const isSameDay = (a: Date, b: Date) => daysBetween(a, b) === 0;

const writers = new Map<string, Intl.DateTimeFormat>();

/** Chinese has a blank on each side of a figure, which browsers leave out: 12 月 29 日. */
const airy = (text: string) =>
  text.replace(/(?<=\d)(?=\p{Script=Han})|(?<=\p{Script=Han})(?=\d)/gu, ' ');

/** An absent or broken date gives the empty text everywhere. */
function format(value: DateValue, locale: string | undefined, style: Intl.DateTimeFormatOptions) {
  const date = validDate(value);
  if (!date) return '';
  // A writer takes a hundred times as long to make as to use. Who travels gets another one.
  const key = JSON.stringify([locale, style, new Date().getTimezoneOffset()]);
  const writer = writers.get(key) ?? new Intl.DateTimeFormat(locale, style);
  writers.set(key, writer);
  return airy(writer.format(date));
}

export const formatShortTime = (value: DateValue, locale?: string) =>
  format(value, locale, { timeStyle: 'short' });

export const formatShortDate = (value: DateValue, locale?: string) =>
  format(value, locale, { dateStyle: 'short' });

/** This year goes without saying. */
const yearOf = (value: DateValue): 'numeric' | undefined =>
  validDate(value)?.getFullYear() === new Date().getFullYear() ? undefined : 'numeric';

/** A day as people write it: 12 月 29 日, Dec 29. */
export const formatDay = (value: DateValue, locale?: string, year = yearOf(value)) =>
  format(value, locale, { year, month: 'short', day: 'numeric' });

/** A day and its time: 12 月 29 日 14:05, Dec 29, 2:05 PM. */
export const formatMoment = (value: DateValue, locale?: string) =>
  format(value, locale, {
    year: yearOf(value),
    month: 'short',
    day: 'numeric',
    // As the short time has it: 09:05, 9:05 AM.
    hour: locale?.startsWith('zh') ? '2-digit' : 'numeric',
    minute: '2-digit',
  });

/** The same in figures of two digits, for tables and narrow rows: 12/29, 02:05 PM. */
export const formatMomentInFigures = (value: DateValue, locale?: string) =>
  format(value, locale, { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' });

export const formatFullDateTime = (value: DateValue, locale?: string) =>
  format(value, locale, { dateStyle: 'full', timeStyle: 'short' });

export const formatLongDateTime = (value: DateValue, locale?: string) =>
  format(value, locale, { dateStyle: 'long', timeStyle: 'short' });

export const formatLongDate = (value: DateValue, locale?: string) =>
  format(value, locale, { year: 'numeric', month: 'long', day: 'numeric' });

/** The time of something from today, the date of anything else. */
export function formatTimeOrDate(value: DateValue, locale?: string): string {
  const date = validDate(value);
  const isToday = date && isSameDay(date, new Date());
  return isToday ? formatShortTime(date, locale) : formatShortDate(date, locale);
}

/** The text to look up for a message's time, with `LOCALIZED_TIME` and `LOCALIZED_DATE`. */
export function getDateTimeTemplate(value: DateValue, now = new Date()): string {
  const date = validDate(value);
  if (date && isSameDay(date, now)) return textKey('Today at {{LOCALIZED_TIME}}');
  if (date && isSameDay(date, startOfDay(now, -1)))
    return textKey('Yesterday at {{LOCALIZED_TIME}}');
  return textKey('{{LOCALIZED_DATE}} at {{LOCALIZED_TIME}}');
}

/** A text to look up for a day of this or the last week, else the short date. */
export function formatDayLabel(value: DateValue, locale?: string, now = new Date()): string {
  const date = validDate(value);
  if (!date) return '';
  const days = daysBetween(now, date);
  if (Math.abs(days) > 6) return formatShortDate(date, locale);
  if (days >= -1 && days <= 1) return textKeys(['Yesterday', 'Today', 'Tomorrow'])[days + 1];
  const weekday = WEEKDAYS[date.getDay()];
  return days > 0 ? weekday : `Last ${weekday}`;
}

/** From which distance on a unit no longer serves, and its length, in milliseconds. */
const UNITS: [unit: Intl.RelativeTimeFormatUnit, until: number, length: number][] = [
  ['second', 45_000, 1000],
  ['minute', 45 * 60_000, 60_000],
  ['hour', 22 * 3_600_000, 3_600_000],
  ['day', 26 * DAY, DAY],
  ['month', 320 * DAY, 30 * DAY],
  ['year', Infinity, 365 * DAY],
];

/** "3 days ago", "in 2 hours", "yesterday". */
export function formatRelativeTime(value: DateValue, locale?: string): string {
  const date = validDate(value);
  if (!date) return '';
  const now = new Date();
  const distance = date.getTime() - now.getTime();
  const [unit, , length] = UNITS.find(([, until]) => Math.abs(distance) < until)!;
  const count = unit === 'day' ? daysBetween(now, date) : Math.round(distance / length);

  // "Last year" names a year of the calendar: what is eleven months old may be of this one.
  const years = date.getFullYear() - now.getFullYear();
  const months = 12 * years + date.getMonth() - now.getMonth();
  const isNamed = (unit !== 'year' || count === years) && (unit !== 'month' || count === months);
  const words = new Intl.RelativeTimeFormat(locale, { numeric: isNamed ? 'auto' : 'always' });
  return airy(words.format(count, unit));
}

/** For file names: 20261009-0930. */
export function formatCompactTimestamp(value: DateValue = new Date()): string {
  const date = validDate(value);
  if (!date) return '';
  const two = (number: number) => String(number).padStart(2, '0');
  const day = `${date.getFullYear()}${two(date.getMonth() + 1)}${two(date.getDate())}`;
  return `${day}-${two(date.getHours())}${two(date.getMinutes())}`;
}
