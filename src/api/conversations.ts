import { JSON_BOTH_WAYS, path, tokenClient, withQuery } from '#api/request.ts';
import { chatTimeBucket } from '#base/dateText.ts';
import type { UnknownRecord } from '#base/records.ts';
import type { ChatRecord } from '#chat/types.ts';

const conversations = tokenClient({ headers: JSON_BOTH_WAYS });
const ALWAYS = { alwaysAuthorize: true };

/** One row of a chat list. Times are Unix seconds. */
export interface ChatListItem {
  id: string;
  title: string;
  created_at: number;
  updated_at: number;
  pinned?: boolean;
  archived?: boolean;
  folder_id?: string | null;
  /** Counts how often its messages were saved. */
  version?: number;
  /** The heading it stands under, in English: the view translates it. */
  time_range?: string;
}
/** A chat with its contents. */
export interface ConversationRow {
  id: string;
  title?: string;
  chat: ChatRecord;
  folder_id?: string | null;
  pinned?: boolean;
  archived?: boolean;
  meta?: UnknownRecord;
  /** Absent or empty while the chat is not shared. */
  share_id?: string | null;
  user_id?: string;
  /** Counts how often its messages were saved. */
  version?: number;
  created_at: number;
  updated_at: number;
}
/** A chat that comes from a file. */
export interface ChatImportRecord {
  chat: object;
  meta?: object;
  pinned?: boolean;
  folder_id?: string | null;
  created_at?: number | null;
  updated_at?: number | null;
}
export interface ChatTag {
  id: string;
  name: string;
}
export interface ChatListFilter {
  query?: string | null;
  order_by?: string | null;
  direction?: string | null;
}

/** The developer data mode makes these up. */
const DEMO_ROW = 'tarnis-demo-chat-';

function shapeList(answer: unknown): ChatListItem[] {
  if (!Array.isArray(answer)) return [];
  return (answer as ChatListItem[])
    .filter(({ id }) => !String(id).startsWith(DEMO_ROW))
    .map(shapeRow);
}
const shapeRow = (row: ChatListItem): ChatListItem => ({
  ...row,
  time_range: chatTimeBucket(row.updated_at),
});

/** `key` is the page's own name for the chat: sent again with the same one, it is still one chat. */
export const createNewChat = (
  token: string,
  chat: ChatRecord,
  folderId?: string | null,
  key?: string,
) =>
  conversations.post<ConversationRow>(
    token,
    path`/conversations/new`,
    { chat, folder_id: folderId ?? null, key },
    ALWAYS,
  );

/** The answer lists the new chats. */
export const importChats = (token: string, chats: ChatImportRecord[]) =>
  conversations.postOnce<ConversationRow[]>(token, path`/conversations/import`, { chats }, ALWAYS);

export const getChatList = (
  token = '',
  page: number | null = null,
  includePinned = false,
  includeFolders = false,
) =>
  conversations
    .get(
      token,
      withQuery(path`/conversations/`, {
        page,
        include_folders: includeFolders || null,
        include_pinned: includePinned || null,
      }),
    )
    .then(shapeList);

export const getChatListByUserId = (
  token: string,
  userId: string,
  page = 1,
  filter: ChatListFilter = {},
) =>
  conversations
    .get(token, withQuery(path`/conversations/list/user/${userId}`, { page, ...filter }))
    .then(shapeList);

export const getArchivedChatList = (token = '', page = 1, filter: ChatListFilter = {}) =>
  conversations
    .get(token, withQuery(path`/conversations/archived`, { page, ...filter }))
    .then(shapeList);

export const getChatListBySearchText = (token: string, text: string, page = 1) =>
  conversations.get(token, withQuery(path`/conversations/search`, { text, page })).then(shapeList);

/** Rows as the service sends them, without a heading. */
export const getChatListByFolderId = (token: string, folderId: string, page: number | null = 1) =>
  conversations.get<ChatListItem[]>(
    token,
    withQuery(path`/conversations/folder/${folderId}/list`, { page }),
  );

export const getPinnedChatList = (token = '') =>
  conversations.get(token, path`/conversations/pinned`).then(shapeList);

export const getAllChats = (token: string) =>
  conversations.get<ConversationRow[]>(token, path`/conversations/all`);

export const getAllArchivedChats = (token: string) =>
  conversations.get<ConversationRow[]>(token, path`/conversations/all/archived`);

/** The chats of all users, for the administrators' export. */
export const getAllUserChats = (token: string) =>
  conversations.get(token, path`/conversations/all/db`);

export const getAllTags = (token: string) =>
  conversations.get<ChatTag[]>(token, path`/conversations/all/tags`);

export const getChatsByFolderId = (token: string, folderId: string) =>
  conversations.get<ConversationRow[]>(token, path`/conversations/folder/${folderId}`);

export const getChatById = (token: string, chatId: string) =>
  conversations.get<ConversationRow>(token, path`/conversations/${chatId}`);

export const getChatByShareId = (token: string, shareId: string) =>
  conversations.get<ConversationRow>(token, path`/conversations/share/${shareId}`);

export const getChatPinnedStatusById = (token: string, chatId: string) =>
  conversations.get<boolean>(token, path`/conversations/${chatId}/pinned`);

/** Switches over, or to what is named. */
export const toggleChatPinnedStatusById = (token: string, chatId: string, pinned?: boolean) =>
  conversations
    .post<ChatListItem>(
      token,
      path`/conversations/${chatId}/pin`,
      pinned === undefined ? undefined : { pinned },
    )
    .then(shapeRow);

/**
 * Fields that are left out keep their stored values. Messages made from another `version` than the
 * stored one are refused with status 409.
 */
export const updateChatById = (
  token: string,
  chatId: string,
  chat: Partial<ChatRecord>,
  version?: number,
) => conversations.post<ConversationRow>(token, path`/conversations/${chatId}`, { chat, version });

export const deleteChatById = (token: string, chatId: string) =>
  conversations.remove(token, path`/conversations/${chatId}`);

export const cloneChatById = (token: string, chatId: string, title?: string) =>
  conversations.postAgain<ConversationRow>(token, path`/conversations/${chatId}/clone`, {
    title: title || undefined,
  });

export const cloneSharedChatById = (token: string, chatId: string) =>
  conversations.postAgain<ConversationRow>(token, path`/conversations/${chatId}/clone/shared`);

/** Shares the chat as it is now; the answer's id stands in the link. */
export const shareChatById = (token: string, chatId: string) =>
  conversations.post<{ id: string }>(token, path`/conversations/${chatId}/share`);

export const deleteSharedChatById = (token: string, chatId: string) =>
  conversations.remove(token, path`/conversations/${chatId}/share`);

/** Archives the chat, or brings it back: whatever it isn't, or what is named. */
export const archiveChatById = (token: string, chatId: string, archived?: boolean) =>
  conversations
    .post<ChatListItem>(
      token,
      path`/conversations/${chatId}/archive`,
      archived === undefined ? undefined : { archived },
    )
    .then(shapeRow);

export const updateChatFolderIdById = (token: string, chatId: string, folderId: string | null) =>
  conversations
    .post<ChatListItem>(token, path`/conversations/${chatId}/folder`, { folder_id: folderId })
    .then(shapeRow);

export const getTagsById = (token: string, chatId: string) =>
  conversations.get<ChatTag[]>(token, path`/conversations/${chatId}/tags`);

export const addTagById = (token: string, chatId: string, name: string) =>
  conversations.post(token, path`/conversations/${chatId}/tags`, { name });

export const deleteTagById = (token: string, chatId: string, name: string) =>
  conversations.remove(token, path`/conversations/${chatId}/tags`, { name });

export const deleteAllChats = (token: string) => conversations.remove(token, path`/conversations/`);

export const archiveAllChats = (token: string) =>
  conversations.post(token, path`/conversations/archive/all`);

export const unarchiveAllChats = (token: string) =>
  conversations.post(token, path`/conversations/unarchive/all`);
