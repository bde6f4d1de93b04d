import { expect, test } from 'vitest';
import type { ChatListItem } from '#api/conversations.ts';
import { groupByTime, groupChatHistory } from '#conversations/chatGroups.ts';

const chat = (id: string, time_range: string) => ({ id, time_range }) as ChatListItem;

test('chats stand under their time in the order of the list, pinned ones once and first', () => {
  const chats = [
    chat('a', 'Today'),
    chat('pinned', 'Today'),
    chat('b', 'Today'),
    chat('c', 'Yesterday'),
    chat('d', 'Today'),
  ];
  const groups = groupChatHistory([chat('pinned', 'Today')], chats);
  expect(groups.map(({ key, items }) => [key, ...items.map(({ id }) => id)])).toEqual([
    ['Pinned', 'pinned'],
    ['Today', 'a', 'b'],
    ['Yesterday', 'c'],
    ['Today', 'd'],
  ]);
});

test('a group keeps its id when the one above it goes', () => {
  const rest = [chat('b', 'Yesterday'), chat('c', 'Today')];
  const idsOf = (chats: ChatListItem[]) => groupByTime(chats).map(({ id }) => id);
  const [first, ...others] = idsOf([chat('a', 'March'), ...rest]);
  expect(idsOf(rest)).toEqual(others);
  expect(new Set([first, ...others]).size).toBe(3);
});
