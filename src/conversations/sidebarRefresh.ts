/*
 * Reloads the sidebar's lists together and remembers for whom and when. For 45 seconds the same
 * person gets no second load, unless it is forced or there are no chats to show. Calls during a
 * load share its promise, even forced ones.
 */
import { get } from 'svelte/store';
import { loadPermissions } from '#app/educationAccess.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { chats, pinnedChats, user } from '#app/stores.ts';
import { initChatList } from '#conversations/chatLists.ts';
import { resolveWrongbookRoute } from '#conversations/frame/wrongbookEntry.ts';
import { projectList } from '#projects/projectList.ts';

const FRESH_FOR = 45_000;

let last: { userId: string | undefined; at: number } | undefined;
let running: Promise<void> | undefined;

/** Brings the sidebar's lists up to date when it opens, unless that has just been done. */
export function refreshSidebarLists({ force = false } = {}): Promise<void> {
  const userId = get(user)?.id;
  // Before the first load the time counts as 0, long past, so two missing ids don't pass for
  // fresh.
  const isFresh = last?.userId === userId && Date.now() - (last?.at ?? 0) < FRESH_FOR;
  const hasRows = Boolean(get(chats)?.length || get(pinnedChats).length);
  if (!force && isFresh && hasRows) return Promise.resolve();
  if (running) return running;
  const own = loadAll().then(() => {
    // A load cut loose by the end of its session must neither count as fresh nor clear the promise
    // of a newer one.
    if (running !== own) return;
    last = { userId, at: Date.now() };
    running = undefined;
  });
  running = own;
  return own;
}

onSessionEnd(() => (running = undefined));

/** Each of them deals with its own failure. */
const loadAll = () =>
  Promise.all([initChatList(), projectList.reload(), resolveWrongbookRoute(), loadPermissions()]);
