/*
 * Tests deleting all chats and pinning one against a service whose calls are replaced, covering
 * failed requests and lost answers. Storage is faked, and the signed-in user decides which stored
 * keys may go.
 */
import { expect, test, vi } from 'vitest';
import { deleteAllChats, toggleChatPinnedStatusById } from '#api/conversations.ts';
import { fakeStorage } from '#api/fakeService.ts';
import type { SessionUser } from '#api/session.ts';
import { user } from '#app/stores.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { deleteEveryChat, pinChat } from '#conversations/chatActions.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ navigating: {}, page: {} }));
vi.mock('#api/conversations.ts', { spy: true });

test('neither an answer on its way nor a closed page brings deleted chats back; others go on', async () => {
  user.set({ id: 'anna' } as SessionUser);
  const leftBehind = {
    'tn.person.anna.unsaved-old/gone': '{}',
    'tn.person.ben.unsaved-his/gone': '{}',
  };
  const kept = fakeStorage('localStorage', leftBehind);
  const [old, begunMeanwhile] = ['old', 'new'].map((id) => new ChatSession({ id }));
  old.enter();
  // A refused deletion must change nothing: the open chat is not marked deleted and both stored
  // entries remain.
  vi.mocked(deleteAllChats).mockRejectedValueOnce('Down');
  await expect(deleteEveryChat()).rejects.toBe('Down');
  expect(old.deleted).toBe(false);
  expect(kept).toEqual(leftBehind);

  // This chat is entered while the deletion is still running, so it must survive. Only anna's
  // stored entry goes; ben's stays.
  vi.mocked(deleteAllChats).mockImplementationOnce(async () => begunMeanwhile.enter());
  await deleteEveryChat();
  expect([old.deleted, begunMeanwhile.deleted]).toEqual([true, false]);
  expect(Object.keys(kept)).toEqual(['tn.person.ben.unsaved-his/gone']);
  begunMeanwhile.discard();
  vi.unstubAllGlobals();
});

test('a chat that is pinned again because the answer got lost stays pinned', async () => {
  let pinned = false;
  let tries = 0;
  vi.mocked(toggleChatPinnedStatusById).mockImplementation(async () => {
    pinned = !pinned;
    // The first call flips the state and then fails, so the chat is pinned although the caller
    // sees an error. The next toggle unpins it, and a further one is needed to end at true.
    if (!tries++) throw new TypeError('network error');
    return { id: 'a', title: '', created_at: 0, updated_at: 0, pinned };
  });
  expect([await pinChat('a', true), await pinChat('a', true)]).toEqual([false, true]);
  expect(pinned).toBe(true);
});
