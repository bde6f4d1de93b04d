/*
 * Runs the chat lists against a small fake service and compares the ids shown, joined into one
 * string, with those expected. `stored` is what the service has; tests change it as another window
 * would, then refresh, load more pages or place a chat. The lists belong to the imported module
 * and are shared by the tests, so each test starts with the session ended and the first page
 * loaded anew.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { getChatList, type ChatListItem } from '#api/conversations.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { forgetSession } from '#app/endSession.ts';
import { chats, pinnedChats } from '#app/stores.ts';
import { deleteWithUndo, undoDeletion } from '#components/common/deleteWithUndo.ts';
import {
  chatPages,
  forgetChat,
  deletionKey,
  initChatList,
  placeChat,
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
  // The rows come without `hasMore`, so only a page shorter than the longest one tells the end:
  // five chats come as ab, cd and e, and `loadAll` stops after e.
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
  while (!chatPages.complete) await chatPages.more();
}

test('a save at the end of the list keeps the pages below', async () => {
  await loadAll();
  expect(shown()).toBe('abcde');
  // An old chat comes to the top, and the newest one has been deleted elsewhere.
  stored = { d: 6, b: 4, c: 3, e: 1 };
  // The first page is now d and b. b still has its time 4, so the page joins the loaded rows: c
  // and e are older and stay, a with 5 should have been among the newest and goes.
  await refreshChats();
  expect(shown()).toBe('dbce');
  expect(chatPages.complete).toBe(true);
});

test('the oldest chat goes, too, once it has been deleted elsewhere', async () => {
  stored = { a: 5, b: 4 };
  await initChatList();
  stored = { a: 5 };
  // One row where a page had two before: that is the whole list, so it replaces the rows and b
  // goes.
  await refreshChats();
  expect(shown()).toBe('a');
  // A list that has grown again goes on growing.
  stored = { a: 5, x: 7, y: 6 };
  // Neither x nor y was loaded, so more may have come than this page shows, and the list starts
  // over from its first page.
  await refreshChats();
  await loadAll();
  expect(shown()).toBe('xya');
});

test('when more came than a page shows, none in between is lost', async () => {
  await loadAll();
  stored = { ...stored, w: 9, x: 8, y: 7, z: 6 };
  await refreshChats();
  await loadAll();
  expect(shown()).toBe('wxyzabcde');
});

test.each([
  ['pinned', { pinned: true }, 'abce', 'd'],
  ['moved into a folder', { folder_id: 'f' }, 'abce', ''],
  ['archived', { archived: true, pinned: true }, 'abce', ''],
  ['let go', {}, 'abcde', ''],
])('an old chat that is %s asks for nothing again', async (_change, fields, rows, pinned) => {
  await loadAll();
  vi.mocked(getChatList).mockClear();
  placeChat({ id: 'd', updated_at: 2, pinned: true } as ChatListItem);
  // The list is complete, so in the last case d goes straight back between c and e, without a
  // request.
  placeChat({ id: 'd', updated_at: 2, ...fields } as ChatListItem);
  expect([
    shown(),
    get(pinnedChats)
      .map(({ id }) => id)
      .join(''),
  ]).toEqual([rows, pinned]);
  expect(getChatList).not.toHaveBeenCalled();
});

test('a chat that is let go and older than all loaded ones comes with its page', async () => {
  // Only a and b are loaded, and d with 2 is older than b with 4. Shown now, it would hide that c
  // is still to come.
  placeChat({ id: 'd', updated_at: 2 } as ChatListItem);
  expect(shown()).toBe('ab');
  await loadAll();
  expect(shown()).toBe('abcde');
});

test('a change that an answer on its way does not know of stays', async () => {
  // Not awaited, so that the changes below come before the reload is done.
  const late = initChatList();
  stored = { d: 9, c: 3, e: 1 };
  placeChat({ id: 'd', title: 'D', updated_at: 9 } as ChatListItem);
  placeChat({ id: 'a', updated_at: 5, folder_id: 'f' } as ChatListItem);
  forgetChat('b');
  await late;
  expect(shown()).toBe('d');
  await loadAll();
  expect(shown()).toBe('dce');
});

test('undoing one deletion revives no other, whatever is loaded meanwhile', async () => {
  const commit = async () => forgetChat('b');
  for (const id of ['a', 'b'])
    deleteWithUndo({ key: deletionKey(id), message: 'Deleted', failure: 'Failed', commit });
  await initChatList();
  // Both are still in the loaded page; `publish` leaves them out as long as their keys are in
  // `deleted`.
  expect(shown()).toBe('');
  undoDeletion(deletionKey('a'));
  await refreshChats();
  expect(shown()).toBe('a');
  await flushDeferredCommits();
  expect(shown()).toBe('a');
  expect(get(pinnedChats)).toEqual([]);
});
