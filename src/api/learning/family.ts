/*
 * Reads the list of a person's children and the report on one of them. The list comes first, since
 * the report needs a child's id.
 */
import { path, sessionClient, withQuery } from '#api/request.ts';

const learning = sessionClient();

export interface FamilyChild {
  id: string;
  name?: string;
  email_masked?: string;
}
/** A child's work in a number of days. */
export interface FamilyChildReport {
  wrongbook_item_count?: number;
  review_completed_count?: number;
  review_due_count?: number;
  homework_submission_count?: number;
  submitted_exam_count?: number;
  exam_attempt_count?: number;
  knowledge_quiz_count?: number;
  top_knowledge_points?: { name: string; count: number }[];
  homeroom_teacher_name?: string;
}

export const listFamilyChildren = () =>
  learning.get<{ children?: FamilyChild[]; count?: number }>(path`/learning/family/me/children`);

/**
 * `days` goes into the query, as in `report?days=7`, which is also what is sent when the argument
 * is left out.
 */
export const getFamilyChildReport = (childId: string, days = 7) =>
  learning.get<FamilyChildReport>(
    withQuery(path`/learning/family/children/${childId}/report`, { days }),
  );
