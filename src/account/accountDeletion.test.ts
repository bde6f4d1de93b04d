/*
 * Runs AccountDeletion against a mocked service and fake browser storage, and checks what is left
 * on the device afterwards. Each case queues the answers of deleteMyAccount, brings a deletion to
 * the point where it may be confirmed, and then looks at the storages and the user store. Data may
 * go only when the service reports the account as fully deleted; any other outcome must leave the
 * stored entries and the user as they were.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { goto } from '$app/navigation';
import { AccountDeletion } from '#account/accountDeletion.svelte.ts';
import { Failure } from '#api/failure.ts';
import { fakeStorage } from '#api/fakeService.ts';
import { deleteMyAccount, getMyAccountDeletionPreflight } from '#api/people.ts';
import type { SessionUser } from '#api/session.ts';
import { user } from '#app/stores.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn(async () => {}) }));
vi.mock('#api/people.ts', () => ({
  deleteMyAccount: vi.fn(),
  getMyAccountDeletionPreflight: vi.fn(),
}));

/**
 * The third key carries the id that the user store is given below; OF_BEN holds another id, so its
 * entry has to survive Anna's deletion.
 */
const OF_ANNA = { 'tarnis.session.v1': 'ticket', 'tn.theme': 'dark', 'tn.person.anna.draft': 'Hi' };
const OF_BEN = { 'tn.person.ben.unsaved-1': 'What he wrote offline' };
let local: Record<string, string>;
let tab: Record<string, string>;
const replace = vi.fn();

beforeEach(() => {
  vi.mocked(getMyAccountDeletionPreflight).mockResolvedValue({
    allowed: true,
    requires_password: true,
  });
  local = fakeStorage('localStorage', { ...OF_ANNA, ...OF_BEN });
  tab = fakeStorage('sessionStorage', { 'tn.draft': 'Hi' });
  vi.stubGlobal('document', { cookie: 'a=1; b =2' });
  vi.stubGlobal('location', { replace });
  // Set again for each test, because a successful deletion leaves the store undefined.
  user.set({ id: 'anna', role: 'user', access: {} } as SessionUser);
});

async function typed(phrase: string, password = 'Secret123') {
  const deletion = new AccountDeletion();
  await deletion.load();
  // The fields are filled in only after load has finished, as a person would do it.
  Object.assign(deletion, { phrase, password });
  return deletion;
}

test.each([
  ['delete', 'Secret123', false],
  ['DELETE ', 'Secret123', false],
  ['DELETE', '', false],
  ['DELETE', 'Secret123', true],
])('"%s" with the password "%s" may delete: %s', async (phrase, password, may) => {
  expect((await typed(phrase, password)).mayDelete).toBe(may);
});

const unanswered = new Failure('Offline');

// Two answers are queued where the first is lost, since the deletion is then asked for a second
// time.
test.each([
  ['is refused', [new Failure('Wrong password', 400)]],
  ['nobody answers', [unanswered, unanswered]],
  ['leaves something', [{ success: true, identity_revoked: false }]],
  // An ended session says nothing of the account.
  ['nobody answers before the session ends', [unanswered, new Failure('Signed out', 401)]],
])('a deletion that %s takes nothing from the device', async (_, answers) => {
  for (const answer of answers)
    vi.mocked(deleteMyAccount).mockImplementationOnce(async () => {
      if (answer instanceof Error) throw answer;
      return answer;
    });
  const deletion = await typed('DELETE');
  await deletion.confirm();
  expect(deletion).toMatchObject({ deleting: false, phrase: 'DELETE', mayDelete: true });
  expect(deletion.error).not.toBe('');
  expect({ ...local }).toEqual({ ...OF_ANNA, ...OF_BEN });
  expect(get(user)?.id).toBe('anna');
});

test('a deleted account leaves the device with what others have still to send, even when the way out is blocked', async () => {
  vi.mocked(deleteMyAccount).mockResolvedValueOnce({ success: true, identity_revoked: true });
  // With the router refusing, the way out has to end in location.replace.
  vi.mocked(goto).mockRejectedValueOnce(new Error('A new release has other files'));
  const deletion = await typed('DELETE');
  await deletion.confirm();
  expect(deletion.error).toBe('');
  expect({ ...local }).toEqual(OF_BEN);
  expect({ ...tab }).toEqual({});
  expect(get(user)).toBeUndefined();
  expect(replace).toHaveBeenCalledWith('/access');
});

test('an account that was deleted although the answer got lost is gone from the device, too', async () => {
  // The first call fails without a status, the second confirms the deletion, and that is enough to
  // clear Anna's entries.
  vi.mocked(deleteMyAccount)
    .mockRejectedValueOnce(unanswered)
    .mockResolvedValueOnce({ success: true, identity_revoked: true });
  await (await typed('DELETE')).confirm();
  expect({ ...local }).toEqual(OF_BEN);
});
