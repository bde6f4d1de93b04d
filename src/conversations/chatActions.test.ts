import { expect, test, vi } from 'vitest';
import { deleteAllChats } from '#api/conversations.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { deleteEveryChat } from '#conversations/chatActions.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ navigating: {}, page: {} }));
vi.mock('#api/conversations.ts', { spy: true });

test('an answer on its way brings no deleted chat back; chats that are still there go on', async () => {
  const [old, begunMeanwhile] = ['old', 'new'].map((id) => new ChatSession({ id }));
  old.enter();
  vi.mocked(deleteAllChats).mockRejectedValueOnce('Down');
  await expect(deleteEveryChat()).rejects.toBe('Down');
  expect(old.deleted).toBe(false);

  vi.mocked(deleteAllChats).mockImplementationOnce(async () => begunMeanwhile.enter());
  await deleteEveryChat();
  expect([old.deleted, begunMeanwhile.deleted]).toEqual([true, false]);
  begunMeanwhile.discard();
});
