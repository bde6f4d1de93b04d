/*
 * Condenses one person's stored records into counts for a stretch of days. Records are fetched per
 * person and then filtered by time in memory, and the recent mistakes also supply the names that
 * are tallied into the ranking of knowledge points.
 */
import { now, type Json } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { isPoint } from '../school/mastery.ts';
import { isDue } from './spacing.ts';

const TOP_POINTS = 10;

/** What somebody has worked on in the last days. Notebooks and due reviews count as they stand now. */
export function reportOf(platform: Platform, personId: string, days: number, until = now()) {
  const { examAttempts, mistakes, notebooks, quizzes, submissions } = platform;
  // In seconds: 7 days open the window 604,800 before `until`.
  const since = until - days * 86_400;
  const isRecent = ({ created_at }: { created_at: number }) =>
    created_at >= since && created_at <= until;
  const all = mistakes.all({ owner: personId });
  const recent = all.filter(isRecent);
  // Leaving out owned submissions that name a `user_id` keeps one that matches both queries from
  // counting twice.
  const graded = [
    ...submissions.all({ owner: personId }).filter(({ user_id }) => !user_id),
    ...submissions.all({ user_id: personId }),
  ];
  const attempts = examAttempts
    .all({ user_id: personId })
    .filter(({ is_trial, started_at }) => !is_trial && started_at >= since);
  const names = recent.flatMap(({ data }) => knowledgePointsOf(data));
  // A mistake with two points adds to both. Groups keep the order of first appearance, which
  // decides ties in the stable sort below.
  const counts = [...Map.groupBy(names, (name) => name)].map(([name, { length }]) => {
    return { name, count: length };
  });
  return {
    wrongbook_count: notebooks.count({ owner: personId }),
    wrongbook_item_count: recent.length,
    review_due_count: all.filter((mistake) => isDue(mistake)).length,
    review_completed_count: all.filter(({ review }) => (review?.reviewed_at ?? 0) >= since).length,
    knowledge_quiz_count: quizzes.all({ owner: personId }).filter(isRecent).length,
    homework_submission_count: graded.filter(isRecent).length,
    exam_attempt_count: attempts.length,
    submitted_exam_count: attempts.filter(({ status }) => status === 'submitted').length,
    top_knowledge_points: counts
      .toSorted((one, other) => other.count - one.count)
      .slice(0, TOP_POINTS),
  };
}

/** Sources name them in a list, or in one text. */
export function knowledgePointsOf({ knowledge_points, knowledge }: Json): string[] {
  // An empty list or text still wins over `knowledge`; only null or undefined falls through.
  const given = knowledge_points ?? knowledge;
  const list = typeof given === 'string' ? given.split(/[,，、\n]/) : given;
  // Neither text nor list gives no names, and entries that aren't strings are dropped before
  // `trim` could throw.
  return (Array.isArray(list) ? list : [])
    .filter((name) => typeof name === 'string')
    .map((name) => name.trim())
    .filter(isPoint);
}
