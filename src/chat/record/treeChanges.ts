import { isSame } from '#base/records.ts';
import { textOf } from '#chat/record/messageText.ts';
import {
  appendMessage,
  changeMessage,
  newestLeaf,
  removeMessage,
} from '#chat/record/messageTree.ts';
import type { ChatMessage, MessageTree } from '#chat/types.ts';

type Messages = MessageTree['messages'];

/**
 * What was done to a conversation: the messages concerned as they were, and as they are. One that is
 * only in `before` was taken out, one that is only in `after` is new.
 */
export interface TreeChanges {
  before: Messages;
  after: Messages;
  currentId: string | null;
}

/** Null when all messages are the same. One that changes is replaced, so its record tells. */
export function changesBetween(before: MessageTree, after: MessageTree): TreeChanges | null {
  const ids = [...new Set([...Object.keys(before.messages), ...Object.keys(after.messages)])];
  const changed = ids.filter((id) => before.messages[id] !== after.messages[id]);
  if (!changed.length) return null;
  // An answer makes no sense without its question.
  const concerned = new Set(changed.flatMap((id) => [id, after.messages[id]?.parentId]));
  const those = ({ messages }: MessageTree) =>
    Object.fromEntries(
      ids.flatMap((id) => (concerned.has(id) && messages[id] ? [[id, messages[id]]] : [])),
    );
  return { before: those(before), after: those(after), currentId: after.currentId };
}

/** Messages that say the same as those known keep their records: what shows them need not change. */
export function keepRecords(tree: MessageTree, known: MessageTree): MessageTree {
  const messages = Object.entries(tree.messages).map(([id, message]) => {
    const own = known.messages[id];
    return [id, own && isSame(own, message) ? own : message];
  });
  return { ...tree, messages: Object.fromEntries(messages) };
}

/**
 * Does the same to the conversation as it has become elsewhere. Nobody's words are lost: what one side
 * took out stays where the other one has written in it, and what was said below it moves up.
 */
export function applyChanges(theirs: MessageTree, changes: TreeChanges): MessageTree {
  const { before, after, currentId } = changes;
  const known = changeKnown(theirs, changes);
  let tree = known;

  function place(id: string, isNeeded = false) {
    const message = after[id];
    if (!message || tree.messages[id]) return;
    if (!isNeeded && before[id] && !isRewritten(before[id], message)) return;
    // An answer brings its question back.
    const isAnswer = message.role !== 'user';
    if (message.parentId) place(message.parentId, isAnswer);
    const parentId = isAnswer ? message.parentId : placeOfQuestion(message.parentId);
    tree = appendMessage(tree, { ...message, parentId, childrenIds: [] });
  }

  /** Whoever asked at the end of the conversation has asked at its new end. */
  function placeOfQuestion(parentId: string | null): string | null {
    if (parentId === null) return null;
    if (!tree.messages[parentId]) {
      const above = (after[parentId] ?? before[parentId])?.parentId;
      return newestLeaf(known, above && known.messages[above] ? above : known.currentId);
    }
    const wasEnd = known.messages[parentId] && !before[parentId]?.childrenIds.length;
    return wasEnd ? newestLeaf(known, parentId) : parentId;
  }

  for (const id of Object.keys(after)) place(id);
  const end = currentId && tree.messages[currentId] ? currentId : known.currentId;
  return { ...tree, currentId: newestLeaf(tree, end) };
}

/** Changes and removes the messages that are there on their side, too. */
function changeKnown(theirs: MessageTree, { before, after }: TreeChanges): MessageTree {
  let tree = theirs;
  /** Something in it was not there when this side took it out. */
  const isNews = (id: string): boolean => {
    const { childrenIds, role } = tree.messages[id];
    const answers = role === 'user' ? childrenIds.filter((child) => isAnswer(tree, child)) : [];
    return !before[id] || isRewritten(before[id], tree.messages[id]) || answers.some(isNews);
  };
  for (const id of Object.keys({ ...before, ...after })) {
    const message = tree.messages[id];
    if (!message) continue;
    if (!after[id]) tree = isNews(id) ? tree : removeMessage(tree, id);
    else {
      const change = changedFields(before[id], after[id], message);
      if (Object.keys(change).length) tree = changeMessage(tree, id, change);
    }
  }
  return tree;
}

const isAnswer = (tree: MessageTree, id: string) => tree.messages[id]?.role !== 'user';

/** Somebody has written in it. An answer that only went on growing was not rewritten. */
function isRewritten(before: ChatMessage, after: ChatMessage): boolean {
  const field = after.role === 'user' ? 'content' : 'originalContent';
  return before[field] !== after[field];
}

/** The place in the tree is the tree's own business. */
const LINKS = ['id', 'parentId', 'childrenIds'];

function changedFields(
  before: Partial<ChatMessage> = {},
  after: ChatMessage,
  theirs: ChatMessage,
): Partial<ChatMessage> {
  const [was, here, there] = [before, after, theirs].map(({ content }) => textOf(content));
  // Of an answer that both sides saw growing, whoever has more of it is right.
  if (there !== was && there.length > here.length && there.startsWith(here)) return {};
  const changed = Object.keys({ ...before, ...after }).filter(
    (field) => !LINKS.includes(field) && !isSame(before[field], after[field]),
  );
  return Object.fromEntries(changed.map((field) => [field, after[field]]));
}
