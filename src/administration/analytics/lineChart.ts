import type { DailyUsagePoint } from '#api/insights.ts';
import type { ChartPeriod } from '#administration/analytics/usageFigures.svelte.ts';
import { formatDay } from '#components/common/dates.ts';

/** The drawing is 1000 units wide, however wide the page is. */
export const WIDTH = 1000;
export const LEFT = 48;
export const RIGHT = WIDTH - 8;
export const TOP = 10;
/** Below the drawing, for the dates. */
export const DATES = 20;

const MOST_SERIES = 8;
const MOST_DATES = 7;

/** The models to draw, as they first come up. */
export const seriesOf = (points: DailyUsagePoint[]) =>
  [...new Set(points.flatMap(({ models }) => Object.keys(models ?? {})))].slice(0, MOST_SERIES);

/** The highest value, of models that aren't drawn as well. */
export const highestIn = (points: DailyUsagePoint[]) =>
  points.reduce((most, { models }) => Math.max(most, ...Object.values(models ?? {})), 1);

/** The values that have a line of the grid. */
export const gridOf = (highest: number) =>
  highest <= 6
    ? Array.from({ length: highest + 1 }, (_, value) => value)
    : [0, Math.ceil(highest / 2), highest];

export const xOf = (index: number, count: number) =>
  LEFT + (count > 1 ? index / (count - 1) : 0.5) * (RIGHT - LEFT);

/** `height` is that of the drawing with its dates. */
export const yOf = (value: number, highest: number, height: number) =>
  TOP + (height - DATES - TOP) * (1 - value / highest);

/** The point that is nearest to a place across the drawing, given from 0 to 1. */
export function nearestPoint(place: number, count: number) {
  const index = Math.round(((place * WIDTH - LEFT) / (RIGHT - LEFT)) * (count - 1));
  return Math.min(count - 1, Math.max(0, index));
}

/** 950, 1.5K, 12K, 2.5M. */
export function formatAxisValue(value: number): string {
  for (const [unit, sign] of [
    [1_000_000, 'M'],
    [1000, 'K'],
  ] as const) {
    if (value >= unit) return (value / unit).toFixed(value >= 10 * unit ? 0 : 1) + sign;
  }
  return Math.round(value).toLocaleString();
}

/** A day without a time is one of the reader's, not of Greenwich. */
function dateOf({ date }: DailyUsagePoint) {
  const parsed = new Date(/^\d{4}-\d\d-\d\d$/.test(date) ? `${date}T00:00` : date);
  return Number.isNaN(parsed.getTime()) ? undefined : parsed;
}

const isHour = ({ date }: DailyUsagePoint) => date.includes(':');

/** The points that are named below the drawing: the first, the last, and some between. */
export function datedPoints(points: DailyUsagePoint[]): DailyUsagePoint[] {
  if (points.length < 2) return [];
  const count = Math.min(MOST_DATES, points.length);
  const step = Math.max(1, Math.floor((points.length - 1) / (count - 1)));
  return Array.from({ length: count }, (_, place) =>
    place === count - 1 ? points.at(-1)! : points[place * step],
  );
}

export function formatAxisDate(point: DailyUsagePoint, period: ChartPeriod, locale: string) {
  const style: Intl.DateTimeFormatOptions = isHour(point)
    ? { hour: 'numeric' }
    : {
        month: 'numeric',
        day: 'numeric',
        ...(['year', 'all'].includes(period) && { year: '2-digit' }),
      };
  return dateOf(point)?.toLocaleString(locale, style) ?? '';
}

export function formatPointDate(point: DailyUsagePoint, locale: string) {
  const date = dateOf(point);
  if (!isHour(point)) return formatDay(date, locale, 'numeric');
  const style = { month: 'short', day: 'numeric', hour: 'numeric' } as const;
  return date?.toLocaleString(locale, style) ?? '';
}

/** The busiest models of a point, with their share of all in percent. */
export function busiestOf({ models = {} }: DailyUsagePoint) {
  const entries = Object.entries(models);
  const sum = entries.reduce((total, [, count]) => total + count, 0);
  return entries
    .toSorted(([, one], [, other]) => other - one)
    .slice(0, 5)
    .map(([name, count]) => ({ name, count, share: sum ? Math.round((count / sum) * 100) : 0 }));
}
