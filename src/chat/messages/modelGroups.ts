import type { ChatMessage, MessageTree } from '#chat/types.ts';

export interface ModelGroup {
  /** The model's place among those asked. */
  place: number;
  /** All its answers to the question, oldest first. */
  ids: string[];
  /** The one on screen. */
  shown: ChatMessage;
}

/** The models that a question went to. Chats that come from elsewhere may tell it in another way. */
export const modelsAsked = (question?: ChatMessage): string[] =>
  Array.isArray(question?.models) ? question.models : [];

/**
 * The answers to a question, by model. Of each model one is shown: the one on the current branch,
 * else the one that was chosen, else the newest. Models without an answer are left out.
 */
export function groupByModel(
  { messages }: MessageTree,
  answerId: string,
  chosen: ReadonlySet<string> = new Set(),
): ModelGroup[] {
  const question = messages[messages[answerId]?.parentId ?? ''];
  const answers = (question?.childrenIds ?? []).flatMap((id) => messages[id] ?? []);
  return modelsAsked(question).flatMap((model, place) => {
    const placed = answers.filter(({ modelIdx }) => modelIdx === place);
    // Older chats don't tell the place.
    const own = placed.length ? placed : answers.filter((answer) => answer.model === model);
    const shown =
      own.find(({ id }) => id === answerId) ??
      own.findLast(({ id }) => chosen.has(id)) ??
      own.at(-1);
    return shown ? [{ place, ids: own.map(({ id }) => id), shown }] : [];
  });
}
