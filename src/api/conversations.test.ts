/*
 * Reads two chat lists through a fake service and compares both the rows returned and the
 * addresses asked.
 */
import { expect, test } from 'vitest';
import { getArchivedChatList, getChatList } from '#api/conversations.ts';
import { fakeService } from '#api/fakeService.ts';

test('a list of chats has headings and no demo rows', async () => {
  const now = Date.now() / 1000;
  const calls = fakeService(
    [
      { id: 'tarnis-demo-chat-1', updated_at: now },
      { id: 'c1', title: 'Fractions', updated_at: now },
    ],
    null,
  );
  expect(await getChatList('t', 2, true)).toEqual([
    { id: 'c1', title: 'Fractions', updated_at: now, time_range: 'Today' },
  ]);
  // The service answers null here, which becomes an empty list. The `direction` of null is left
  // out of the address.
  expect(await getArchivedChatList('t', 1, { order_by: 'updated_at', direction: null })).toEqual(
    [],
  );
  expect(calls.map(({ url }) => url)).toEqual([
    '/conversations/?page=2&include_pinned=true',
    '/conversations/archived?page=1&order_by=updated_at',
  ]);
});
