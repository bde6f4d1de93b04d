import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { getChatList, type ChatListItem } from '#api/conversations.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { forgetSession } from '#app/endSession.ts';
import { chats, currentChatPage, pinnedChats } from '#app/stores.ts';
import { deleteWithUndo, undoDeletion } from '#components/common/deleteWithUndo.ts';
import {
  allChatsLoaded,
  forgetChat,
  deletionKey,
  initChatList,
  loadMoreChats,
  refreshChats,
} from '#conversations/chatLists.ts';

vi.mock('#api/conversations.ts', () => ({
  getChatList: vi.fn(),
  getPinnedChatList: vi.fn(async () => []),
  getAllTags: vi.fn(async () => []),
}));

const PAGE = 2;
/** The chats on the service, and when they changed last. */
let stored: Record<string, number> = {};

beforeEach(async () => {
  await forgetSession();
  stored = { a: 5, b: 4, c: 3, d: 2, e: 1 };
  vi.mocked(getChatList).mockImplementation(async (_token, page) => {
    const rows = Object.entries(stored).map(([id, updated_at]) => ({ id, updated_at }));
    rows.sort((one, other) => other.updated_at - one.updated_at);
    return (rows as ChatListItem[]).slice((page! - 1) * PAGE, page! * PAGE);
  });
  await initChatList();
});

const shown = () =>
  get(chats)!
    .map(({ id }) => id)
    .join('');

async function loadAll() {
  while (!get(allChatsLoaded)) await loadMoreChats();
}

test('a save at the end of the list keeps the pages below', async () => {
  await loadAll();
  expect(shown()).toBe('abcde');
  // An old chat comes to the top, and the newest one has been deleted elsewhere.
  stored = { d: 6, b: 4, c: 3, e: 1 };
  await refreshChats();
  expect(shown()).toBe('dbce');
  expect(get(allChatsLoaded)).toBe(true);
});

test('starting anew keeps as many pages as were loaded, and the way to the rest', async () => {
  await loadMoreChats();
  delete stored.a;
  await initChatList();
  expect([shown(), get(currentChatPage), get(allChatsLoaded)]).toEqual(['bcde', 2, false]);
});

test('a page that fails is asked for again', async () => {
  vi.mocked(getChatList).mockRejectedValueOnce('Offline');
  await expect(loadMoreChats()).rejects.toBe('Offline');
  await loadMoreChats();
  expect(shown()).toBe('abcd');
});

test('undoing one deletion revives no other, whatever is loaded meanwhile', async () => {
  const commit = async () => forgetChat('b');
  for (const id of ['a', 'b'])
    deleteWithUndo({ key: deletionKey(id), message: 'Deleted', failure: 'Failed', commit });
  await initChatList();
  expect(shown()).toBe('');
  undoDeletion(deletionKey('a'));
  await refreshChats();
  expect(shown()).toBe('a');
  await flushDeferredCommits();
  expect(shown()).toBe('a');
  expect(get(pinnedChats)).toEqual([]);
});
