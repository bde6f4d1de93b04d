import type { SessionUser } from '#api/session.ts';
import { asRecord } from '#base/records.ts';

type ConversationRight =
  | 'attachments'
  | 'continue_generation'
  | 'delete_messages'
  | 'edit_messages'
  | 'export_threads'
  | 'model_comparison'
  | 'retry_generation'
  | 'share_threads'
  | 'speech_output';

/** Administrators may do everything; for others a right counts until it is taken away. */
export function mayInChats(user: SessionUser | null | undefined, right: ConversationRight) {
  return user?.role === 'admin' || asRecord(user?.access?.conversation)[right] !== false;
}
