/*
 * Drives the end of a session with a faked clock, storage, location and service. Each test sets a
 * user with a given expiry or role, queues the service's answers, runs one of the checks and then
 * looks at the store, the storage and the address. The last tests cover a sign-in that overtakes a
 * slower answer, and a page that returns from the browser's cache.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeService, fakeStorage } from '#api/fakeService.ts';
import type { SessionUser } from '#api/session.ts';
import { persistSessionToken } from '#api/sessionToken.ts';
import { followToken, onSessionEnd } from '#app/endSession.ts';
import { checkSessionExpiry, followRights } from '#app/layouts/sessionExpiry.ts';
import { user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';

// Offers nothing but the error message: a test whose code reaches for another kind of toast fails
// here.
vi.mock('#components/common/toast.ts', () => ({ toast: { error: vi.fn() } }));

const TOKEN = 'tarnis.session.v1';
const now = 1_800_000_000;
const BACK = expect.stringContaining('/access?redirect=%2Fexam');
const refused = (status: number) => Response.json({ detail: 'Ended' }, { status });

let stored: { local: Record<string, string>; session: Record<string, string> };

beforeEach(() => {
  // The clock counts milliseconds, while the expiry of a session is in seconds.
  vi.useFakeTimers({ now: now * 1000 });
  vi.stubGlobal('location', { pathname: '/exam', search: '', assign: vi.fn() });
  stored = {
    local: fakeStorage('localStorage', { [TOKEN]: 't1', 'tn.theme': 'dark' }),
    session: fakeStorage('sessionStorage', { 'tn.pagecache.edu': '{}', 'tn.draft': 'Hi' }),
  };
  // Vitest runs a function returned from here after the test, which gives the real clock back.
  return () => void vi.useRealTimers();
});

const expiresIn = (seconds: number) =>
  user.set({ id: 'u1', expires_at: now + seconds } as SessionUser);

// Each row holds the seconds left, the service's answer and where the page must go. Sixty is the
// limit itself: the check goes on waiting only while now is less than the expiry minus 60. A
// refusal with 401 or 403 counts as an end as well.
test.each([
  ['a minute before its end', 60, { signed_out: true }, BACK],
  [
    'and goes where the service says',
    60,
    { redirect_url: 'https://id.test/bye' },
    'https://id.test/bye',
  ],
  ['after the device has slept past it', -3600, refused(401), BACK],
  ['and when the account was closed', 0, refused(403), BACK],
])('the session ends %s', async (_, seconds, answer, next) => {
  const forget = vi.fn();
  const withdraw = onSessionEnd(forget);
  fakeService(answer);
  expiresIn(seconds);
  await checkSessionExpiry();
  withdraw();

  expect(location.assign).toHaveBeenCalledWith(next);
  expect(get(user)).toBeNull();
  expect(forget).toHaveBeenCalledOnce();
  // The token goes, but the theme belongs to the device and stays. The tab's storage is emptied,
  // drafts included.
  expect(stored.local).toEqual({ 'tn.theme': 'dark' });
  expect(stored.session).toEqual({});
});

test('a session with more than a minute left goes on', async () => {
  const calls = fakeService();
  // One second above the limit: now is still less than now + 61 - 60, so nothing is asked.
  expiresIn(61);
  await checkSessionExpiry();
  expect(calls).toEqual([]);
});

test('a sign-out that fails leaves all as it was, tries again and is told once', async () => {
  // One answer for each attempt, a server error and then a broken connection. Neither proves that
  // the session is over.
  const calls = fakeService(refused(500), new TypeError('Failed to fetch'));
  expiresIn(60);
  await checkSessionExpiry();
  await checkSessionExpiry();

  expect(calls).toHaveLength(2);
  // The mark that a failure has been told lives in the module and isn't reset, so another test of
  // a failing sign-out in this file would see no message.
  expect(toast.error).toHaveBeenCalledOnce();
  expect(get(user)?.id).toBe('u1');
  expect(stored.local[TOKEN]).toBe('t1');
  expect(location.assign).not.toHaveBeenCalled();
});

test('what an administrator has changed is followed, and nothing else stirs the page', async () => {
  const known = { id: 'u1', role: 'admin', access: {} } as SessionUser;
  user.set(known);
  const answer = (role: string, access = {}) => ({ account: { id: 'u1', role }, access });
  const conversation = { share_threads: false };
  // Answers in order: the same rights, another role, then the same role with other access.
  fakeService(answer('admin'), answer('user'), answer('user', { conversation }));
  await followRights();
  // Identity matters here: setting an equal copy would still wake every subscriber of the store.
  expect(get(user)).toBe(known);
  await followRights();
  expect(get(user)?.role).toBe('user');
  await followRights();
  expect(get(user)?.access).toEqual({ conversation });
});

test('whoever signs in while the page learns of a session beside it stays who they are', async () => {
  vi.stubGlobal('document', {});
  user.set(null);
  // Every request except the one for the account waits for this promise, which leaves time for
  // somebody else to sign in.
  const { promise, resolve } = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', (url: string) =>
    url.endsWith('/me') ? Response.json({ account: { id: 'u1' }, access: {} }) : promise,
  );
  const followed = followToken();
  // Also lets pending promises run, so that the first account is being looked up before the second
  // person arrives.
  await vi.advanceTimersByTimeAsync(100);
  await persistSessionToken('t2');
  user.set({ id: 'u2' } as SessionUser);
  resolve(Response.json({}));
  await followed;
  expect(get(user)?.id).toBe('u2');
});

test('a page that Back brings again as its person left it begins anew', async () => {
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  const reload = vi.fn();
  // Possible because location is a plain stub, made anew before each test.
  Object.assign(location, { reload });
  fakeService({ signed_out: true });
  expiresIn(0);
  await checkSessionExpiry();
  page.dispatchEvent(new Event('pageshow'));
  expect(reload).not.toHaveBeenCalled();
  // The browser sets persisted when it restores a page from its back/forward cache. The plain
  // event above stands for an ordinary load, which must not reload.
  page.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
  expect(reload).toHaveBeenCalled();
});
