/*
 * Saves a status through a mocked service call and looks at the user store afterwards: a good
 * answer changes the two status fields alone, an empty one rejects and changes nothing.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { updateUserStatus } from '#api/people.ts';
import type { SessionUser } from '#api/session.ts';
import { saveOwnStatus } from '#app/layouts/ownStatus.ts';
import { user } from '#app/stores.ts';

vi.mock('#api/people.ts', () => ({ updateUserStatus: vi.fn() }));

const me = { id: 'u1', role: 'admin', expires_at: 9, access: { capabilities: {} } } as SessionUser;
type Answer = Awaited<ReturnType<typeof updateUserStatus>>;

test('a new status changes nothing else in the session’s record', async () => {
  user.set(me);
  const status = { status_emoji: 'books', status_message: 'Reading' };
  // The role differs from the stored one on purpose: merging the whole answer would turn admin
  // into pending.
  vi.mocked(updateUserStatus).mockResolvedValue({ id: 'u1', role: 'pending', ...status } as Answer);
  await saveOwnStatus('books', ' Reading ');
  expect(updateUserStatus).toHaveBeenCalledWith('', status);
  expect(get(user)).toEqual({ ...me, ...status });
});

test('an answer without an account is a failure', async () => {
  user.set(me);
  vi.mocked(updateUserStatus).mockResolvedValue(null);
  await expect(saveOwnStatus('', '')).rejects.toThrow();
  // Compares identity, so even an equal copy would fail.
  expect(get(user)).toBe(me);
});
