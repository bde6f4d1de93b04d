import { ChatSession, type ChatView } from '#chat/chatSession.svelte.ts';
import type { Clock } from '#chat/clock.ts';

export interface ChatPageOptions {
  /** Another page hosts the chat: no folder models, no focus, no leaving for "/". */
  embedded?: boolean;
  view?: ChatView;
  clock?: Clock;
}

/**
 * What surrounds the open chat: which one it is, the models that a new one starts with, and the
 * actions behind menus and toolbar. `Chat` makes one when it mounts, calls `open` or `startNew`
 * whenever the address asks for another chat, and `close` when it goes away.
 *
 * Key what belongs to one chat, composer included, by `page.session`: `{#key page.session}`.
 */
export class ChatPage {
  session = $state.raw<ChatSession>(new ChatSession());
  readonly embedded: boolean;

  constructor(options: ChatPageOptions = {}) {
    this.embedded = options.embedded ?? false;
  }

  /** Shows a stored chat. When another one is asked for meanwhile, this one is dropped. */
  async open(_chatId: string): Promise<void> {}

  /**
   * Starts a new chat. The address may name its models ("models", "model") and its first question
   * ("q", sent at once unless "submit" says otherwise).
   */
  startNew(_query = new URLSearchParams()): void {}

  close(): void {}

  // Actions behind the chat menu, the top bar and the window toolbar. Each tells its own outcome.

  saveTemporaryChat = async (): Promise<void> => {};
  renameChat = async (_chatId: string, _title: string): Promise<void> => {};
  cloneChat = async (_chatId: string): Promise<void> => {};
  moveChat = async (_chatId: string, _folderId: string): Promise<void> => {};
  archiveChat = async (_chatId: string): Promise<void> => {};
  deleteChat = (_chatId: string): void => {};
}
