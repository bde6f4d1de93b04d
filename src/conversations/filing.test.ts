/*
 * Checks two ways of sending the same chats again. A dropped file goes on with what a failure left
 * over, and starts afresh once everything has arrived. A file picked in the settings is sent as
 * equal records both times.
 */
import { expect, test, vi } from 'vitest';
import { importChats } from '#api/conversations.ts';
import { importChatsFromData } from '#conversations/filing.ts';
import { importAllChats, readChatFile } from '#settings/chatTransfer.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ navigating: {}, page: {} }));
vi.mock('#api/conversations.ts', { spy: true });
vi.mock('#components/common/toast.ts', () => ({ toast: { error: vi.fn() } }));

const chats = ['One', 'Two', 'Three'].map((title) => ({
  title,
  messages: [{ role: 'user', content: 'Why?' }],
}));
/**
 * The same for all three drops, since leftovers are kept under contents and place together.
 */
const place = { folderId: null };

test('a file that came in part brings the rest when it is dropped again, and then all of it anew', async () => {
  const arrived: unknown[] = [];
  let isLost = false;
  vi.mocked(importChats).mockImplementation(async (_token, [{ chat }]) => {
    // The second chat arrives, but its answer doesn't.
    const isKnown = arrived.some((known) => JSON.stringify(known) === JSON.stringify(chat));
    if (!isKnown) arrived.push(chat);
    if (arrived.length === 2 && !isLost) {
      isLost = true;
      throw new TypeError('network error');
    }
    return [{ id: String(arrived.length), chat, updated_at: 0 }] as never;
  });
  // One and Two are stored before the error, so Two and Three are left. The next drop sends Two
  // again, which the fake service knows, and then Three.
  expect(await importChatsFromData(chats, place)).toBe(false);
  expect(await importChatsFromData(chats, place)).toBe(true);
  expect(arrived).toMatchObject(chats.map(({ title }) => ({ title })));
  expect(await importChatsFromData(chats, place)).toBe(true);
  // Nothing was left over, so the file is converted again and its chats count as new: three and
  // three make six.
  expect(arrived).toHaveLength(6);
});

test('a file that is picked again is sent with the same words, by which the service knows it', async () => {
  // Also clears the calls of the test above, as the first two calls are read below.
  vi.mocked(importChats).mockReset().mockResolvedValue([]);
  const file = new File([JSON.stringify(chats)], 'chats.json');
  for (const _ of [1, 2]) await importAllChats(await readChatFile(file));
  const [first, second] = vi.mocked(importChats).mock.calls;
  expect(first[1]).toHaveLength(3);
  expect(second).toEqual(first);
});
