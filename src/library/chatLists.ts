import { writable } from 'svelte/store';

/**
 * The lists of chats in the sidebar, on phones and in pickers. This module alone writes the stores
 * `chats`, `pinnedChats`, `tags` and `currentChatPage`.
 */

/** The service has no further page. */
export const allChatsLoaded = writable(false);
export const loadingMoreChats = writable(false);

/** Loads everything anew: at start, and after chats were moved, pinned or imported. */
export async function initChatList(): Promise<void> {}

/** Brings new titles and the order up to date; pages already loaded stay. */
export async function refreshChats(): Promise<void> {}
export async function refreshPinnedChats(): Promise<void> {}
export async function refreshTags(): Promise<void> {}

/** Appends the next page. Calls while one is on its way do nothing. */
export async function loadMoreChats(): Promise<void> {}

/** Hides a chat that is about to be deleted from every list, until it is restored or really gone. */
export function hideChat(_chatId: string) {}
export function restoreChat(_chatId: string) {}
