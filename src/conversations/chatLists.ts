import { get } from 'svelte/store';
import {
  getAllTags,
  getChatList,
  getChatListByFolderId,
  getPinnedChatList,
  type ChatListItem,
  type ConversationRow,
} from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { devDataMode, loadDevSamples } from '#app/devData.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { chats, currentChatPage, pinnedChats, scrollPaginationEnabled, tags } from '#app/stores.ts';
import { chatTimeBucket } from '#base/dateText.ts';
import { latest } from '#base/latest.ts';
import { deleted } from '#components/common/deleteWithUndo.ts';
import { folderPages } from '#conversations/folders/folderList.ts';
import { ChatPages } from '#conversations/chatPages.ts';

/**
 * The lists of chats in the sidebar, on phones and in pickers. This module alone writes the stores
 * `chats`, `pinnedChats`, `tags`, `currentChatPage` and `scrollPaginationEnabled`.
 */

/** A chat's key in `deleted`. `chats` and `pinnedChats` leave deleted ones out; other lists do so themselves. */
export const deletionKey = (chatId: string) => `chat:${chatId}`;

/** What the stores are made from: with the chats that are being deleted, in their places. */
class PublishedPages extends ChatPages {
  override async more() {
    await super.more();
    publish();
  }
  override async reload() {
    await super.reload();
    publish();
  }
}
/** What the service has; developers can have these lists filled with extreme rows instead, or emptied. */
function rowsOf<Answer>(
  list: 'WORST_CASE_CHATS' | 'WORST_CASE_PINNED_CHATS',
  read: () => Promise<Answer>,
) {
  const mode = devDataMode();
  if (mode === 'demo') return read();
  const samples = async () => (mode === 'worst' ? (await loadDevSamples())[list] : []);
  return samples().then((items) => ({ items, hasMore: false }));
}

export const chatPages = new PublishedPages(
  (page) => rowsOf('WORST_CASE_CHATS', () => getChatList(readSessionToken(), page)),
  ({ archived, folder_id, pinned }) => !(archived || folder_id || pinned),
);
const pinnedPages = new PublishedPages(
  () =>
    rowsOf('WORST_CASE_PINNED_CHATS', async () => ({
      items: await getPinnedChatList(readSessionToken()),
      hasMore: false,
    })),
  ({ archived, pinned }) => Boolean(pinned && !archived),
);
/** Lists that somebody looks at: these two, and those of open folders. */
const lists = new Set<ChatPages>([chatPages, pinnedPages]);

function publish() {
  const gone = get(deleted);
  const staying = (list: ChatListItem[]) => list.filter(({ id }) => !gone.has(deletionKey(id)));
  if (chatPages.pages) chats.set(staying(chatPages.rows));
  pinnedChats.set(staying(pinnedPages.rows));
  currentChatPage.set(Math.max(1, chatPages.pages));
  scrollPaginationEnabled.set(chatPages.pages > 0);
}

deleted.subscribe(publish);

onSessionEnd(() => {
  fetchTags.cancel();
  for (const list of lists) list.clear();
  chats.set(null);
  tags.set([]);
  publish();
});

/** The chats of a folder. `follow` keeps them up to date. */
export const chatsInFolder = (folderId: string) =>
  new ChatPages(
    (page) => getChatListByFolderId(readSessionToken(), folderId, page),
    ({ archived, folder_id }) => folder_id === folderId && !archived,
  );

/** Tells the list of every change until the answer is called. */
export function follow(list: ChatPages): () => void {
  lists.add(list);
  return () => void lists.delete(list);
}

/**
 * Loads all lists anew, from the first page: at the start, and after many chats changed at once. For
 * a single one there are `placeChat` and `refreshChats`, which keep what is loaded.
 */
export async function initChatList() {
  void refreshTags();
  void folderPages.reload();
  await Promise.all([...lists].map((list) => list.reload()));
}

const listeners = new Set<(chat: ChatListItem) => void>();

/** Hears of each chat that `placeChat` puts somewhere. */
export const onChatPlaced = (listener: (chat: ChatListItem) => void) =>
  void listeners.add(listener);

/** Puts a chat where it belongs after it was saved, pinned, moved, archived, or any of these taken back. */
export function placeChat(chat: ChatListItem | ConversationRow) {
  const { chat: content, ...row } = chat as ConversationRow;
  const title = row.title ?? content?.title ?? '';
  const listed = { ...row, title, time_range: chatTimeBucket(row.updated_at) };
  for (const list of lists) list.place(listed, content);
  for (const hear of listeners) hear(listed);
  publish();
}

let refresh: Promise<void> | undefined;
let refreshAgain = false;

/**
 * Brings titles, new chats and the order up to date; pages already loaded stay. Calls while one is
 * on its way become a single one after it. A failure changes nothing.
 */
export function refreshChats(): Promise<void> {
  refreshAgain = true;
  refresh ??= refreshNewest().finally(() => (refresh = undefined));
  return refresh;
}

async function refreshNewest() {
  while (refreshAgain) {
    refreshAgain = false;
    await Promise.all([...lists].map((list) => list.refresh()));
    publish();
  }
}

/** The same for folders as well. */
export const refreshLists = () => Promise.all([refreshChats(), folderPages.reload()]);

const fetchTags = latest(getAllTags);

export async function refreshTags() {
  const list = await fetchTags(readSessionToken()).catch(() => undefined);
  if (list) tags.set(list);
}

/** The chat is gone from the service. */
export function forgetChat(chatId: string) {
  for (const list of lists) list.remove(chatId);
  publish();
}
