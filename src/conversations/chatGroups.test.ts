/*
 * Groups small lists under a fixed clock and checks the headings, the order and the ids that come
 * out.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ChatListItem } from '#api/conversations.ts';
import { groupByTime, groupChatHistory } from '#conversations/chatGroups.ts';

beforeAll(() => vi.useFakeTimers({ now: new Date(2026, 5, 20, 12) }));
afterAll(() => void vi.useRealTimers());

const TIMES = {
  Today: new Date(2026, 5, 20, 8),
  Yesterday: new Date(2026, 5, 19, 8),
  March: new Date(2026, 2, 1),
};
/**
 * `time_range` says 'Today' even for older chats, so the groups can only come out right from
 * `updated_at`, which counts seconds.
 */
const chat = (id: string, time: keyof typeof TIMES) =>
  ({ id, time_range: 'Today', updated_at: TIMES[time].getTime() / 1000 }) as ChatListItem;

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
  // The number in an id counts earlier groups with the same heading: 'Yesterday 0' and 'Today 0'
  // stay so without March, where positions would have moved up by one.
  expect(idsOf(rest)).toEqual(others);
  expect(new Set([first, ...others]).size).toBe(3);
});
