import { textOf } from '#chat/record/messageText.ts';
import { collectBranchMessages, EMPTY_TREE } from '#chat/record/messageTree.ts';
import { repairTree } from '#chat/record/recordRepair.ts';
import type { ChatMessage, MessageTree } from '#chat/types.ts';

/** What was done to a conversation; null stands for a message taken out. */
export interface TreeChanges {
  currentId: string | null;
  messages: Record<string, ChatMessage | null>;
}

/** Null when all messages are the same. One that changes is replaced, so its record tells. */
export function changesBetween(before: MessageTree, after: MessageTree): TreeChanges | null {
  const ids = new Set([...Object.keys(before.messages), ...Object.keys(after.messages)]);
  const changed = [...ids].filter((id) => before.messages[id] !== after.messages[id]);
  if (!changed.length) return null;
  const messages = Object.fromEntries(changed.map((id) => [id, after.messages[id] ?? null]));
  return { currentId: after.currentId, messages };
}

/** Messages that say the same as those known keep their records: what shows them need not change. */
export function keepRecords(tree: MessageTree, known: MessageTree): MessageTree {
  const messages = Object.entries(tree.messages).map(([id, message]) => {
    const own = known.messages[id];
    return [id, JSON.stringify(own) === JSON.stringify(message) ? own : message];
  });
  return { ...tree, messages: Object.fromEntries(messages) };
}

/**
 * Does the same to the conversation as it has become elsewhere. What changed on both sides stays ours,
 * and brings back what it hangs on.
 */
export function applyChanges(
  tree: MessageTree,
  { currentId, messages }: TreeChanges,
  ours = EMPTY_TREE,
): MessageTree {
  const merged: Record<string, ChatMessage | null> = { ...tree.messages };
  for (const [id, message] of Object.entries(messages))
    if (!isBehind(message, merged[id])) merged[id] = message;
  for (const id of Object.keys(messages))
    for (const { id: above } of collectBranchMessages(ours, id))
      merged[above] ??= ours.messages[above];
  const left = Object.entries(merged).filter(([, message]) => message);
  const repaired = repairTree({ ...tree, currentId, messages: Object.fromEntries(left) });
  return keepRecords(repaired, tree);
}

/** Of an answer that was still growing, whoever has more is right. */
const isBehind = (ours: ChatMessage | null, theirs: ChatMessage | null | undefined) =>
  ours?.role === 'assistant' &&
  !ours.done &&
  Boolean(theirs) &&
  textOf(theirs?.content).length >= ours.content.length;
