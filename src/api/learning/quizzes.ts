/*
 * Has quizzes generated from a knowledge base, lists them and deletes them by id. Generating and
 * listing share the `KnowledgeQuiz` type.
 */
import { path, sessionClient, withQuery } from '#api/request.ts';

const learning = sessionClient();

export interface KnowledgeQuizGeneration {
  knowledge_id: string;
  model_id: string;
  title: string;
  question_count: number;
  difficulty: 'mixed' | 'easy' | 'medium' | 'hard';
  question_types: ('choice' | 'short')[];
  /** Whose quizzes it joins. */
  project_id?: string;
  save_to_wrongbook_id?: string;
}
/** Questions written from a knowledge base. Their texts are markdown. */
export interface KnowledgeQuiz {
  id: string;
  title: string;
  /** Unix seconds. */
  created_at: number;
  items?: {
    id?: string;
    question: string;
    /**
     * Optional because a "short" question can be asked for as well as a "choice" one.
     */
    options?: string[];
    answer: string;
    analysis?: string;
    knowledge_points?: string[];
  }[];
}

export const generateKnowledgeQuiz = (request: KnowledgeQuizGeneration) =>
  learning.postAgain<KnowledgeQuiz>(path`/learning/knowledge/quiz/generate`, request);

/**
 * The limit comes first, so choosing a project alone takes `listKnowledgeQuizzes(undefined,
 * projectId)`, which keeps the 30. An empty project id is passed on as null.
 */
export const listKnowledgeQuizzes = (limit = 30, projectId = '') =>
  learning.get<KnowledgeQuiz[]>(
    withQuery(path`/learning/knowledge/quiz`, { limit, project_id: projectId || null }),
  );

export const deleteKnowledgeQuiz = (quizId: string) =>
  learning.remove(path`/learning/knowledge/quiz/${quizId}`);
