import type { ReviewState } from '#api/learning/wrongbookReview.ts';
import type { WrongbookItem } from '#api/wrongbook.ts';
import { textKeys } from '#base/textKey.ts';
import { formatShortDate, type Language } from '#wrongbook/record/values.ts';

/** The newest states that the service has told, by mistake. Others stand in the mistakes themselves. */
export type ReviewStates = Readonly<Record<string, ReviewState>>;

const DAY = 86_400;
const unixNow = () => Math.floor(Date.now() / 1000);

export const getReviewState = (
  { id, meta }: Pick<WrongbookItem, 'id' | 'meta'>,
  states: ReviewStates = {},
): Partial<ReviewState> => states[id] ?? meta?.review_state ?? {};

export const isReviewDue = ({ due_at }: Partial<ReviewState>, now = unixNow()) =>
  Number(due_at) > 0 && Number(due_at) <= now;

export const REVIEW_STATUSES = textKeys({
  due: 'Due now',
  mastered: 'Mastered',
  learning: 'Review — Learning',
  new: 'New item',
});
export type ReviewStatus = keyof typeof REVIEW_STATUSES;

/** A mastered mistake never falls due, whatever its date says. */
export function getReviewStatus(state: Partial<ReviewState>, now = unixNow()): ReviewStatus {
  const status = String(state.status).toLowerCase();
  if (status === 'mastered') return 'mastered';
  if (isReviewDue(state, now)) return 'due';
  return status === 'learning' ? 'learning' : 'new';
}

export const REVIEW_FILTERS = textKeys({
  due: 'Due now',
  reviewed_7: 'Reviewed in 7 days',
  reviewed_30: 'Reviewed in 30 days',
  never_reviewed: 'Never reviewed',
  mastered: 'Mastered',
});

export function matchesReviewFilter(state: Partial<ReviewState>, filter: string, now = unixNow()) {
  const reviewed = Number(state.reviewed_at) || 0;
  const within = (days: number) => reviewed > 0 && reviewed >= now - days * DAY;
  if (filter === 'due') return isReviewDue(state, now);
  if (filter === 'reviewed_7') return within(7);
  if (filter === 'reviewed_30') return within(30);
  if (filter === 'never_reviewed') return reviewed === 0;
  return filter !== 'mastered' || getReviewStatus(state, now) === 'mastered';
}

/** What is due comes up today, however long it has waited. */
export function nextReview(state: Partial<ReviewState>, language: Language) {
  const at = getReviewStatus(state) === 'due' ? unixNow() : state.due_at;
  return language.t('Next review {{time}}', { time: formatShortDate(at, language) });
}

/** When it was reviewed and when it comes up again, each where that is known. */
export function reviewTimes(state: Partial<ReviewState>, language: Language) {
  const { reviewed_at, due_at } = state;
  const { t } = language;
  const times = [
    reviewed_at && t('Last reviewed {{time}}', { time: formatShortDate(reviewed_at, language) }),
    due_at && nextReview(state, language),
  ].filter((time) => !!time);
  return times.length ? times : [t('No review yet')];
}
