import { getChatByShareId } from '#api/conversations.ts';
import { Failure } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { normalizeChatRecord } from '#chat/record/recordRepair.ts';
import type { MessageTree } from '#chat/types.ts';

/** A chat as its owner has shared it. */
export interface SharedChat {
  /** The service's row, by which it can be cloned. */
  id: string;
  title: string;
  history: MessageTree;
  /** Milliseconds. */
  time: number;
  author: { id: string };
}

export async function readSharedChat(shareId: string): Promise<SharedChat> {
  const row = await getChatByShareId(readSessionToken(), shareId);
  const chat = normalizeChatRecord(row?.chat);
  if (!chat) throw new Failure('Share link expired or not found', 404);
  return {
    id: row.id,
    title: chat.title,
    history: asFinished(chat.history),
    time: chat.timestamp ?? row.updated_at * 1000,
    author: { id: row.user_id || 'shared' },
  };
}

/** Nothing is being written here, whatever the stored chat says. */
function asFinished(history: MessageTree): MessageTree {
  const messages = Object.entries(history.messages).map(([id, message]) => [
    id,
    message.role === 'user' ? message : { ...message, done: true },
  ]);
  return { ...history, messages: Object.fromEntries(messages) };
}
