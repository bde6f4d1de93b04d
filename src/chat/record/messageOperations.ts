import { showSibling, siblingIds } from '#chat/record/messageTree.ts';
import type { ChatSession } from '#chat/session/chatSession.svelte.ts';
import type { MessageTree } from '#chat/types.ts';

const OF_SESSION = [
  'gotoMessage',
  'showPreviousMessage',
  'showNextMessage',
  'editMessage',
  'saveMessage',
  'deleteMessage',
  'updateChat',
  'submitMessage',
  'continueResponse',
  'regenerateResponse',
  'mergeResponses',
  'addMessages',
] as const;

/** What the rows of a conversation can do with it. */
export type MessageOperations = Pick<ChatSession, (typeof OF_SESSION)[number]>;

/** The operations of an open chat, to be handed on one by one. */
export function operationsOf(session: ChatSession): MessageOperations {
  const bound = OF_SESSION.map((name) => [name, session[name].bind(session)]);
  return Object.fromEntries(bound) as MessageOperations;
}

/** A conversation that is only read still shows the other versions of its messages. */
export function readingOperations(
  read: () => MessageTree,
  show: (tree: MessageTree) => void,
): MessageOperations {
  const step = (by: number) => (message: { id: string }) => {
    const place = siblingIds(read(), message.id).indexOf(message.id);
    show(showSibling(read(), message.id, place + by));
  };
  const nothing = async () => {};
  return {
    gotoMessage: ({ id }, index) => show(showSibling(read(), id, index)),
    showPreviousMessage: step(-1),
    showNextMessage: step(1),
    editMessage: () => false,
    saveMessage() {},
    deleteMessage() {},
    updateChat() {},
    submitMessage: nothing,
    continueResponse: nothing,
    regenerateResponse: nothing,
    mergeResponses: nothing,
    addMessages() {},
  };
}
