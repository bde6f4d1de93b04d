import { path, sessionClient, withQuery } from '#api/request.ts';
import type { WrongbookItem } from '#api/wrongbook.ts';

const learning = sessionClient();

export type ReviewRating = 'again' | 'hard' | 'good' | 'easy' | 'mastered';

/** How a mistake stands in its review. Times are Unix seconds. */
export interface ReviewState {
  item_id: string;
  status: 'new' | 'learning' | 'mastered';
  due_at?: number | null;
  reviewed_at?: number | null;
}
export interface ReviewQueueEntry {
  item: WrongbookItem;
  state: ReviewState;
}
export interface ReviewQueue {
  items?: ReviewQueueEntry[];
  due_count?: number;
}
export interface ReviewPlanResult {
  states?: ReviewState[];
  added_count?: number;
}
/** A new question like the one that went wrong. */
export interface WrongbookVariant {
  id: string;
  data: { question?: string; analysis?: string; [field: string]: unknown };
}
export interface WrongbookVariants {
  items?: WrongbookVariant[];
  count?: number;
}

export const getWrongbookReviewQueue = (
  wrongbookId: string,
  { dueOnly = false, limit = 20 }: { dueOnly?: boolean; limit?: number } = {},
) =>
  learning.get<ReviewQueue>(
    withQuery(path`/learning/wrongbook/${wrongbookId}/review/queue`, { due_only: dueOnly, limit }),
  );

export const reviewWrongbookItem = (
  wrongbookId: string,
  itemId: string,
  result: ReviewRating,
  note = '',
) =>
  learning.postAgain<ReviewState>(path`/learning/wrongbook/${wrongbookId}/item/${itemId}/review`, {
    result,
    note,
  });

export const addWrongbookItemsToReviewPlan = (wrongbookId: string, itemIds: string[]) =>
  learning.post<ReviewPlanResult>(path`/learning/wrongbook/${wrongbookId}/review/plan`, {
    item_ids: itemIds,
  });

export const listWrongbookItemVariants = (wrongbookId: string, itemId: string) =>
  learning.get<WrongbookVariants>(path`/learning/wrongbook/${wrongbookId}/item/${itemId}/variants`);

export const generateWrongbookItemVariants = (
  wrongbookId: string,
  itemId: string,
  { modelId = '', count = 3 }: { modelId?: string; count?: number } = {},
) =>
  learning.postAgain<WrongbookVariants>(
    path`/learning/wrongbook/${wrongbookId}/item/${itemId}/variants`,
    { model_id: modelId || null, count },
  );
