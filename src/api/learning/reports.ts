/*
 * Reads learning figures over a number of days, 7 by default: the user's own, and alerts for
 * administrators.
 */
import { path, sessionClient, withQuery } from '#api/request.ts';

const learning = sessionClient();

/** The user's own work in a number of days. */
export interface LearningReport {
  wrongbook_count?: number;
  wrongbook_item_count?: number;
  review_due_count?: number;
  review_completed_count?: number;
  knowledge_quiz_count?: number;
  homework_submission_count?: number;
  top_knowledge_points?: { name: string; count: number }[];
  submitted_exam_count?: number;
  exam_attempt_count?: number;
}

export const getMyLearningReport = (days = 7) =>
  learning.get<LearningReport>(withQuery(path`/learning/reports/me`, { days }));

/**
 * Gives no answer type, unlike `getMyLearningReport`, so the caller has to establish the shape
 * before using it.
 */
export const getAdminLearningAlerts = (days = 7) =>
  learning.get(withQuery(path`/learning/admin/alerts`, { days }));
