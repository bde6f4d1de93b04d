/*
 * Sends homework for grading and lists graded pieces, both in the shape of `HomeworkSubmission`.
 */
import { path, sessionClient, withQuery } from '#api/request.ts';

const learning = sessionClient();

export interface HomeworkGrading {
  title: string;
  project_id?: string;
  model_id: string;
  file_ids: string[];
  text: string;
  save_to_wrongbook_id?: string;
}
/** A graded piece of homework. Its texts are markdown. */
export interface HomeworkSubmission {
  id: string;
  title: string;
  /** Unix seconds. */
  created_at: number;
  result?: {
    score?: number | string;
    summary?: string;
    items?: {
      question?: string;
      title?: string;
      answer?: string;
      correct_answer?: string;
      analysis?: string;
      comment?: string;
    }[];
    /**
     * Entries may be mixed: a string is the text itself, while in an object any of the three
     * fields may be missing.
     */
    suggestions?: (string | { text?: string; suggestion?: string; content?: string })[];
  };
}

export const gradeHomework = (request: HomeworkGrading) =>
  learning.postOnce<HomeworkSubmission>(path`/learning/homework/grade`, request);

/**
 * The trailing `= {}` allows a call without arguments, where destructuring would otherwise throw.
 * An empty `projectId` becomes null before it reaches `withQuery`.
 */
export const listHomeworkSubmissions = ({
  projectId = '',
  limit = 30,
}: { projectId?: string; limit?: number } = {}) =>
  learning.get<HomeworkSubmission[]>(
    withQuery(path`/learning/homework/submissions`, { limit, project_id: projectId || null }),
  );
