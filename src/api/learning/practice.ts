import { path, sessionClient } from '#api/request.ts';

const learning = sessionClient();

export interface PracticeRecommendation {
  /** `mastery` lies between 0 and 1. */
  points?: { knowledge_point: string; mastery?: number }[];
}
export interface PracticeItem {
  stem: string;
  /** Missing or empty for an open question. */
  options?: (string | { label?: string; text?: string })[];
}
export interface PracticeSession {
  id: string;
  knowledge_point?: string;
  items: PracticeItem[];
}
export interface PracticeResult {
  total_score?: number;
  items?: unknown[];
  /** With the expected answer where only the student can tell whether theirs means the same. */
  answers?: { index: number; correct: boolean; expected?: string }[];
  /** How many wrong answers the notebook of mistakes holds now. */
  filed_count?: number;
}

export const getPracticeRecommendation = () =>
  learning.get<PracticeRecommendation>(path`/learning/practice/recommendation`);

export const createPracticeSession = ({
  knowledgePoint = null,
  size = 5,
  modelId = '',
  source = 'self_serve',
}: {
  knowledgePoint?: string | null;
  size?: number;
  modelId?: string;
  source?: string;
}) =>
  learning.postAgain<PracticeSession>(path`/learning/practice/sessions`, {
    knowledge_point: knowledgePoint,
    size,
    model_id: modelId || null,
    source,
  });

/** One response for each item, in their order; empty for an unanswered one. */
export const submitPracticeSession = (sessionId: string, { responses }: { responses: string[] }) =>
  learning.postOnce<PracticeResult>(path`/learning/practice/sessions/${sessionId}/submit`, {
    responses,
  });
