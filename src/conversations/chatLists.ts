import { get, readonly, writable } from 'svelte/store';
import {
  getAllTags,
  getChatList,
  getPinnedChatList,
  type ChatListItem,
} from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { chats, currentChatPage, pinnedChats, scrollPaginationEnabled, tags } from '#app/stores.ts';
import { latest } from '#base/latest.ts';
import { deleted } from '#components/common/deleteWithUndo.ts';

/**
 * The lists of chats in the sidebar, on phones and in pickers. This module alone writes the stores
 * `chats`, `pinnedChats`, `tags`, `currentChatPage` and `scrollPaginationEnabled`.
 */

const allLoaded = writable(false);
let loadingMore = false;

/** The service has no further page. */
export const allChatsLoaded = readonly(allLoaded);
/** A chat's key in `deleted`. `chats` and `pinnedChats` leave deleted ones out; other lists do so themselves. */
export const deletionKey = (chatId: string) => `chat:${chatId}`;

// With the chats that are being deleted, in their places.
let rows: ChatListItem[] | null = null;
let pinnedRows: ChatListItem[] = [];

function publish() {
  const gone = get(deleted);
  const staying = (list: ChatListItem[]) => list.filter(({ id }) => !gone.has(deletionKey(id)));
  if (rows) chats.set(staying(rows));
  pinnedChats.set(staying(pinnedRows));
}

deleted.subscribe(publish);

onSessionEnd(() => {
  rows = null;
  pinnedRows = [];
});

/** The service's list moves between two requests: whoever comes twice is shown once. */
function join(...pages: ChatListItem[][]): ChatListItem[] {
  return [...new Map(pages.flat().map((row) => [row.id, row])).values()];
}

const fetchPages = latest((count: number) =>
  Promise.all(
    Array.from({ length: count }, (_, index) => getChatList(readSessionToken(), index + 1)),
  ),
);

/**
 * Loads all lists anew: at the start, and after chats were moved, pinned or imported. As many pages
 * as were loaded before stay loaded. False when the chats could not be read.
 */
export async function initChatList(): Promise<boolean> {
  void refreshTags();
  void refreshPinnedChats();
  const count = rows ? get(currentChatPage) : 1;
  const pages = await fetchPages(count).catch(() => null);
  if (!pages) return pages === undefined;
  rows = join(...pages);
  publish();
  currentChatPage.set(count);
  allLoaded.set(pages.at(-1)?.length === 0);
  scrollPaginationEnabled.set(true);
  return true;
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
    const newest = await getChatList(readSessionToken(), 1).catch(() => null);
    if (!newest) return;
    // What should stand among the newest and doesn't is gone.
    const oldest = newest.at(-1)?.updated_at ?? Infinity;
    const rest = (rows ?? []).filter(({ updated_at }) => newest.length && updated_at <= oldest);
    rows = join(
      newest,
      rest.filter(({ id }) => !newest.some((row) => row.id === id)),
    );
    publish();
  }
}

/** Appends the next page. A failure is thrown, and the next call tries that page again. */
export async function loadMoreChats(): Promise<void> {
  if (loadingMore || get(allLoaded)) return;
  loadingMore = true;
  try {
    const page = get(currentChatPage) + 1;
    const next = await getChatList(readSessionToken(), page);
    allLoaded.set(next.length === 0);
    if (next.length) currentChatPage.set(page);
    rows = join(rows ?? [], next);
    publish();
  } finally {
    loadingMore = false;
  }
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
  rows = rows?.filter(({ id }) => id !== chatId) ?? null;
  pinnedRows = pinnedRows.filter(({ id }) => id !== chatId);
  publish();
}
