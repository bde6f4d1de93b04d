import { now } from '../base/http.ts';
import type { Mistake, Review } from '../records.ts';
import { dayAfter, SCHOOL_ZONE } from '../school/hours.ts';

const DAY = 86_400;
const SOON = 600;
/** Days change while everybody sleeps: what was reviewed last evening is due all of the next day. */
const NIGHT = 4 * 3600;
const LONGEST = 365;

const RATINGS = {
  again: { first: 0, growth: 0, ease: -0.2 },
  hard: { first: 1, growth: 1.2, ease: -0.15 },
  good: { first: 1, growth: 1, ease: 0 },
  easy: { first: 4, growth: 1.3, ease: 0.15 },
};
export type Rating = keyof typeof RATINGS | 'mastered';

export const isRating = (word: unknown): word is Rating =>
  word === 'mastered' || (typeof word === 'string' && Object.hasOwn(RATINGS, word));

const dueOn = (from: number, days: number, zone: string) =>
  dayAfter(from - NIGHT, days, zone) + NIGHT;

/** When the day began that somebody still calls today. */
export const todayBegan = (zone: string) => dueOn(now(), 0, zone);

/**
 * What was known comes back after ever longer times, and what was not within minutes. Before its day a card has
 * proved no more than the time since: whoever reviews it again the same evening sees it as soon as before.
 */
export function reviewed(
  before: Review | null,
  rating: Rating,
  at = now(),
  zone = SCHOOL_ZONE,
): Review {
  if (rating === 'mastered') {
    return { ...before, status: 'mastered', due_at: null, reviewed_at: at };
  }
  const { first, growth, ease: change } = RATINGS[rating];
  const last = rating === 'again' ? 0 : intervalOf(before);
  const seen = before?.reviewed_at ?? at;
  const isEarly = last > 0 && at < dueOn(seen, last, zone);
  const ease = Math.max(1.3, (before?.ease ?? 2.5) + (isEarly ? 0 : change));
  const factor = rating === 'hard' ? growth : ease * growth;
  const [proved, least] = isEarly ? [(at - seen) / DAY, last] : [last, last + 1];
  const interval = last ? Math.max(first, least, proved * factor) : first;
  const days = Math.min(LONGEST, Math.round(interval));
  return {
    status: 'learning',
    reviewed_at: at,
    due_at: days ? dueOn(at, days, zone) : at + SOON,
    interval: days,
    ease,
  };
}

/** Reviews of earlier releases only know their times. */
const intervalOf = (review: Review | null) =>
  review?.interval ??
  Math.max(0, Math.round(((review?.due_at ?? 0) - (review?.reviewed_at ?? Infinity)) / DAY));

export const isDue = ({ review }: Mistake, at = now()) =>
  !!review?.due_at && review.status !== 'mastered' && review.due_at <= at;

/** Due ones first, the longest waiting in front; then what nobody has reviewed yet, then the rest by time. */
export function reviewOrder(list: Mistake[], at = now()): Mistake[] {
  const rank = (mistake: Mistake) => (isDue(mistake, at) ? 0 : mistake.review?.due_at ? 2 : 1);
  const open = list.filter(({ review }) => review?.status !== 'mastered');
  return open.toSorted(
    (one, other) =>
      rank(one) - rank(other) ||
      (one.review?.due_at ?? 0) - (other.review?.due_at ?? 0) ||
      other.created_at - one.created_at,
  );
}
