import { get } from 'svelte/store';
import {
  getAllTags,
  getChatList,
  getPinnedChatList,
  type ChatListItem,
} from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { chats, currentChatPage, pinnedChats, scrollPaginationEnabled, tags } from '#app/stores.ts';
import { GrowingList } from '#base/growingList.svelte.ts';
import { latest } from '#base/latest.ts';
import { deleted } from '#components/common/deleteWithUndo.ts';

/**
 * The lists of chats in the sidebar, on phones and in pickers. This module alone writes the stores
 * `chats`, `pinnedChats`, `tags`, `currentChatPage` and `scrollPaginationEnabled`.
 */

/** A chat's key in `deleted`. `chats` and `pinnedChats` leave deleted ones out; other lists do so themselves. */
export const deletionKey = (chatId: string) => `chat:${chatId}`;

/** What `chats` is made from: with the chats that are being deleted, in their places. */
class ChatPages extends GrowingList<ChatListItem> {
  override async more() {
    await super.more();
    publish();
  }
}
export const chatPages = new ChatPages(({ page }) => getChatList(readSessionToken(), page));
let pinnedRows: ChatListItem[] = [];

function publish() {
  const gone = get(deleted);
  const staying = (list: ChatListItem[]) => list.filter(({ id }) => !gone.has(deletionKey(id)));
  if (chatPages.pages) chats.set(staying(chatPages.rows));
  pinnedChats.set(staying(pinnedRows));
  currentChatPage.set(Math.max(1, chatPages.pages));
  scrollPaginationEnabled.set(chatPages.pages > 0);
}

deleted.subscribe(publish);

onSessionEnd(() => {
  chatPages.clear();
  pinnedRows = [];
});

/**
 * Loads all lists anew, from the first page: at the start, and after many chats changed at once. For
 * a single one there are `placeChat` and `refreshChats`, which keep what is loaded.
 */
export async function initChatList() {
  void refreshTags();
  void refreshPinnedChats();
  await chatPages.reload();
  publish();
}

const newestFirst = (one: ChatListItem, other: ChatListItem) => other.updated_at - one.updated_at;

/** Puts a chat where it belongs after it was pinned, moved, archived, or any of these taken back. */
export function placeChat(chat: ChatListItem) {
  chatPages.remove(chat.id);
  pinnedRows = pinnedRows.filter(({ id }) => id !== chat.id);
  const { rows, complete } = chatPages;
  // What is older than all loaded chats comes with its page.
  const isLoaded = complete || chat.updated_at >= (rows.at(-1)?.updated_at ?? Infinity);
  if (!chat.archived) {
    if (chat.pinned) pinnedRows = [chat, ...pinnedRows].toSorted(newestFirst);
    else if (!chat.folder_id && isLoaded) chatPages.rows = [chat, ...rows].toSorted(newestFirst);
  }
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
    const newest = chatPages.pages
      ? await getChatList(readSessionToken(), 1).catch(() => null)
      : [];
    if (!newest) return;
    if (!chatPages.pages || !joinNewest(newest)) await initChatList();
  }
}

/** False when more may have come than this first page shows: no chat on it stands where it stood. */
function joinNewest(newest: ChatListItem[]): boolean {
  const { rows } = chatPages;
  const times = new Map(rows.map(({ id, updated_at }) => [id, updated_at]));
  const joins = newest.some(({ id, updated_at }) => times.get(id) === updated_at);
  if (!joins && newest.some(({ id }) => !times.has(id))) return false;

  // What should stand among the newest and doesn't is gone.
  const oldest = newest.at(-1)?.updated_at ?? -Infinity;
  const listed = new Set(newest.map(({ id }) => id));
  const rest = rows.filter(({ id, updated_at }) => updated_at <= oldest && !listed.has(id));
  chatPages.rows = [...newest, ...rest];
  publish();
  return true;
}

const fetchPinned = latest(getPinnedChatList);
const fetchTags = latest(getAllTags);

export async function refreshPinnedChats() {
  const list = await fetchPinned(readSessionToken()).catch(() => undefined);
  if (!list) return;
  pinnedRows = list;
  publish();
}

export async function refreshTags() {
  const list = await fetchTags(readSessionToken()).catch(() => undefined);
  if (list) tags.set(list);
}

/** The chat is gone from the service. */
export function forgetChat(chatId: string) {
  chatPages.remove(chatId);
  pinnedRows = pinnedRows.filter(({ id }) => id !== chatId);
  publish();
}
