import { getChatsByFolderId, type ChatListItem, type ConversationRow } from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { ChatPages } from '#conversations/chatPages.ts';

/** A chat of the wrongbook's folder, with or without its messages. */
export type ArchivedChat = Pick<ConversationRow, 'id' | 'title' | 'updated_at'> &
  Partial<ConversationRow>;

/** All chats in a wrongbook's folder and below it, with their messages. */
export class ArchivedChats extends ChatPages {
  /** Empty until the wrongbook is known. */
  folderId = '';
  #reading: Promise<void> | undefined;

  constructor() {
    super(
      async () => ({
        items: (await getChatsByFolderId(readSessionToken(), this.folderId)) as ChatListItem[],
        hasMore: false,
      }),
      (chat) => !chat.archived && this.#isInside(chat),
    );
  }

  /** Whoever asks during a reload hears how that one ends. */
  override async reload() {
    if (!this.folderId) return;
    this.#reading ??= super.reload().finally(() => (this.#reading = undefined));
    await this.#reading;
  }

  #isInside({ id, folder_id }: ChatListItem) {
    if (folder_id === this.folderId) return true;
    const known = this.rows.find((chat) => chat.id === id);
    return known !== undefined && known.folder_id === folder_id;
  }

  override place(chat: ChatListItem, content?: ConversationRow['chat']) {
    const known = this.rows.find(({ id }) => id === chat.id);
    super.place({ ...known, ...chat, ...(content && { chat: content }) });
  }
}
