import { isRecord } from '#base/records.ts';
import type { ChatMessage, MessageTree } from '#chat/types.ts';

export { normalizeAssistantMessage, normalizeUserMessage } from '#chat/record/messageRecords.ts';
export { messageContentText } from '#chat/record/messageText.ts';
export { safeJsonStringify } from '#chat/record/safeJson.ts';
export type { ChatMessage, MessageTree } from '#chat/types.ts';

export const EMPTY_TREE: MessageTree = { messages: {}, currentId: null };

/** The messages from the root down to `id`, the tree's own records. A damaged chain ends the branch. */
export function collectBranchMessages(tree: unknown, id: unknown): ChatMessage[] {
  const messages = isRecord(tree) && isRecord(tree.messages) ? tree.messages : {};
  const branch: ChatMessage[] = [];
  const visited = new Set<string>();
  let next = id == null ? '' : String(id);
  while (next && !visited.has(next) && Object.hasOwn(messages, next)) {
    visited.add(next);
    const message = messages[next];
    if (!isRecord(message)) break;
    branch.push(message as ChatMessage);
    const { parentId } = message;
    next = typeof parentId === 'string' || typeof parentId === 'number' ? String(parentId) : '';
  }
  return branch.reverse();
}

/** Chains copies of the records under new ids into one branch. */
export function buildHistoryFromMessages(records: unknown): MessageTree {
  let tree = EMPTY_TREE;
  for (const record of Array.isArray(records) ? records.filter(isRecord) : [])
    tree = appendMessage(tree, newMessage(tree.currentId, record));
  return tree;
}

/** A message under a new id, created now, to be put below a parent. */
export function newMessage(parentId: string | null, fields: Partial<ChatMessage>): ChatMessage {
  return { ...fields, id: crypto.randomUUID(), parentId, childrenIds: [] } as ChatMessage;
}

/** Puts a new message below its parent, as the newest of its children, and shows it. */
export function appendMessage(tree: MessageTree, message: ChatMessage): MessageTree {
  const messages = { ...tree.messages, [message.id]: message };
  const parent = message.parentId === null ? undefined : messages[message.parentId];
  if (parent) messages[parent.id] = { ...parent, childrenIds: [...parent.childrenIds, message.id] };
  return { ...tree, messages, currentId: message.id };
}

/** Changes fields of one message; a message that is gone stays gone. */
export function changeMessage(
  tree: MessageTree,
  id: string,
  change: Partial<ChatMessage>,
): MessageTree {
  const message = tree.messages[id];
  if (!message) return tree;
  return { ...tree, messages: { ...tree.messages, [id]: { ...message, ...change } } };
}

/** The roots are one another's versions, in the order in which they were made. */
export function rootIds(tree: MessageTree): string[] {
  return Object.keys(tree.messages).filter((id) => tree.messages[id].parentId === null);
}

/** The message and its other versions. */
export function siblingIds(tree: MessageTree, id: string): string[] {
  const parentId = tree.messages[id]?.parentId;
  if (parentId == null) return rootIds(tree);
  return tree.messages[parentId]?.childrenIds ?? [];
}

/** The newest end of the branches through a message; null starts from the last root. */
export function newestLeaf(tree: MessageTree, id: string | null): string | null {
  let leaf = id ?? rootIds(tree).at(-1) ?? null;
  const visited = new Set<string>();
  while (leaf !== null && !visited.has(leaf)) {
    visited.add(leaf);
    const child: string | undefined = tree.messages[leaf]?.childrenIds.at(-1);
    if (child === undefined || !tree.messages[child]) break;
    leaf = child;
  }
  return leaf;
}

/** Shows the version at `index`, kept in range, down to its newest end. The one on screen stays as it is. */
export function showSibling(tree: MessageTree, id: string, index: number): MessageTree {
  const siblings = siblingIds(tree, id);
  if (!Number.isInteger(index) || !siblings.length) return tree;
  const chosen = siblings[Math.min(Math.max(index, 0), siblings.length - 1)];
  return chosen === id ? tree : { ...tree, currentId: newestLeaf(tree, chosen) };
}

/** The answer beside this one, of the same model if there is one. */
function nearestVersion(tree: MessageTree, id: string): string | undefined {
  const siblings = siblingIds(tree, id);
  const { modelIdx } = tree.messages[id];
  const ofModel = siblings.filter((sibling) => tree.messages[sibling]?.modelIdx === modelIdx);
  const versions = ofModel.length > 1 ? ofModel : siblings;
  const place = versions.indexOf(id);
  return versions[place - 1] ?? versions[place + 1];
}

/**
 * Takes a message out. A question goes with its answers, and what followed them hangs below the
 * message before it. An answer goes alone, and what followed it hangs below its nearest other version.
 */
export function removeMessage(tree: MessageTree, id: string): MessageTree {
  const message = tree.messages[id];
  if (!message) return tree;
  const isQuestion = message.role === 'user';
  // A question whose answer above was taken out hangs below another question.
  const answers = message.childrenIds.filter((child) => tree.messages[child]?.role !== 'user');
  const removed = isQuestion ? [id, ...answers] : [id];
  const orphans = isQuestion
    ? message.childrenIds.flatMap((child) =>
        answers.includes(child) ? (tree.messages[child]?.childrenIds ?? []) : child,
      )
    : message.childrenIds;
  const heir = isQuestion ? message.parentId : (nearestVersion(tree, id) ?? message.parentId);

  const messages = { ...tree.messages };
  for (const gone of removed) delete messages[gone];
  const parent = message.parentId === null ? undefined : messages[message.parentId];
  if (parent) {
    const childrenIds = parent.childrenIds.filter((child) => child !== id);
    messages[parent.id] = { ...parent, childrenIds };
  }
  for (const orphan of orphans)
    if (messages[orphan]) messages[orphan] = { ...messages[orphan], parentId: heir };
  const home = heir === null ? undefined : messages[heir];
  if (home) messages[home.id] = { ...home, childrenIds: [...home.childrenIds, ...orphans] };

  const rest = { ...tree, messages };
  if (tree.currentId && messages[tree.currentId]) return rest;
  return { ...rest, currentId: newestLeaf(rest, heir ?? message.parentId) };
}
