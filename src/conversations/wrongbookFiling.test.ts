/*
 * Asks twice at the same moment for one chat to be filed and checks that it is moved at most once
 * and that the person is told exactly once. The API and toast modules stay real but spied on, so a
 * case only has to set the answers for the wrongbook, the chat and the move.
 */
import { expect, test, vi } from 'vitest';
import {
  getChatById,
  updateChatFolderIdById,
  type ChatListItem,
  type ConversationRow,
} from '#api/conversations.ts';
import { getOrCreateDefaultWrongbook } from '#api/wrongbook.ts';
import { toast } from '#components/common/toast.ts';
import { addToWrongbook } from '#conversations/wrongbookFiling.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ navigating: {} }));
vi.mock('#api/conversations.ts', { spy: true });
vi.mock('#api/wrongbook.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

// A move dispatches its event on `window`, which a bare `EventTarget` can take without a DOM.
vi.stubGlobal('window', new EventTarget());
const row = (folder_id: string | null) =>
  ({ id: 'c', title: 'C', folder_id, updated_at: 1 }) as ConversationRow & ChatListItem;

test.each([
  ['is filed once', null, 1, 'Added to wrongbook: Algebra'],
  ['that lies there stays', 'f', 0, 'This chat is already in the wrongbook'],
])('a chat %s, however often it is asked for', async (_, from, moves, told) => {
  const [moving, telling] = [vi.mocked(updateChatFolderIdById), vi.mocked(toast.success)];
  moving.mockClear().mockResolvedValue(row('f'));
  telling.mockClear();
  vi.mocked(getOrCreateDefaultWrongbook).mockResolvedValue({
    id: 'w',
    name: 'Algebra',
    folder_id: 'f',
  });
  vi.mocked(getChatById).mockResolvedValue(row(from));
  // The second call starts while the first still waits for its answers, so it must find the chat
  // already marked as running.
  await Promise.all([addToWrongbook('c'), addToWrongbook('c')]);
  expect(moving).toHaveBeenCalledTimes(moves);
  expect(telling).toHaveBeenCalledExactlyOnceWith(told);
});
