/*
 * Runs the client's start with a chosen address, stored token and service, and checks the stores,
 * the stored token, the navigation and the message that result. The helper start replaces
 * localStorage, fetch and location before it calls bootChain, then moves the fake clock on, by
 * default an hour, so that the time limits of the start run out without real waiting. Tests that
 * change something midway pass a shorter time or hold an answer back with a promise. askAhead is
 * not called here, so each bootChain asks anew.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { goto } from '$app/navigation';
import { fakeStorage } from '#api/fakeService.ts';
import { bootChain } from '#app/layouts/bootChain.ts';
import { config, user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';
import { pickInitialLocale } from '#locales/i18n.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
vi.mock('$app/state', () => ({ navigating: {} }));
// Stands in for the router: these three beginnings get an id outside the (app) group, every other
// path one inside it.
vi.mock('$app/paths', () => ({
  match: (path: string) => ({
    id: (/^\/(access|unavailable|community)/.test(path) ? '' : '/(app)') + path,
  }),
}));
vi.mock('#components/common/toast.ts', () => ({ toast: { error: vi.fn() } }));
// The module stays real and its calls are recorded; only pickInitialLocale is replaced, so no
// language is loaded.
vi.mock('#locales/i18n.ts', { spy: true });
vi.mocked(pickInitialLocale).mockResolvedValue();

const TOKEN = 'tarnis.session.v1';
const HOUR = 3_600_000;

const settings = { service: { ready: true } };
const person = { account: { id: 'u1', role: 'user' }, access: {}, session_ticket: 't2' };
const refusal = () => Response.json({ detail: 'Ended' }, { status: 401 });
/**
 * Never settles, so only a time limit of the start can end the wait for it.
 */
const silence = () => new Promise<never>(() => {});

type Answer = () => unknown;
interface Service {
  /** Answers in turn; the last one stays. */
  bootstrap?: Answer[];
  me?: Answer;
}

let storage: Record<string, string>;
let asked: string[];

/** Opens the client at an address and lets an hour pass, or less. */
async function start(address: string, service: Service, stored = {}, time = HOUR) {
  storage = fakeStorage('localStorage', stored);
  const bootstrap = [...(service.bootstrap ?? [() => settings])];
  vi.stubGlobal('fetch', async (url: string, { headers }: { headers: Record<string, string> }) => {
    const isConfig = url.endsWith('/bootstrap');
    // Notes each question with its Authorization header, so a test can check both the order and
    // the token used.
    asked.push(`${isConfig ? 'config' : 'user'} ${headers.Authorization ?? 'without token'}`);
    // With [refusal, settings] the first request is refused and all later ones get the settings,
    // because the last entry is not taken out.
    const answer = isConfig
      ? (bootstrap.length > 1 ? bootstrap.shift() : bootstrap[0])!()
      : (service.me ?? refusal)();
    // An answer may be a promise, which lets a test decide when the service replies. Plain values
    // become a successful JSON response.
    const body = await answer;
    return body instanceof Response ? body : Response.json(body);
  });
  const { pathname, search } = new URL(address, 'https://tarnis.test');
  vi.stubGlobal('location', { pathname, search, replace: vi.fn(), assign: vi.fn() });
  const booted = bootChain();
  await vi.advanceTimersByTimeAsync(time);
  return booted;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  fakeStorage('sessionStorage');
  // Without a service the start writes a mark into this dataset before it leaves the page.
  vi.stubGlobal('document', { documentElement: { dataset: {} } });
  asked = [];
  user.set(undefined);
  config.set(undefined);
  return () => void vi.useRealTimers();
});

// The user is asked for before the configuration, both with t1. The answer's session_ticket, t2,
// then replaces t1 in the storage.
test('a stored token brings its user, the configuration and the renewed token', async () => {
  expect(await start('/knowledge', { me: () => person }, { [TOKEN]: 't1' })).toBe(true);
  expect(asked).toEqual(['user Bearer t1', 'config Bearer t1']);
  expect(get(user)).toMatchObject({ id: 'u1', role: 'user' });
  expect(get(config)).toMatchObject({ status: true });
  expect(storage[TOKEN]).toBe('t2');
  expect(goto).not.toHaveBeenCalled();
});

// No answer for the user is given, so the service refuses with 401. That is no fault to report:
// the token goes, and no message appears.
test.each([
  ['a refused token', '/dialogue/a?x=1', { [TOKEN]: 't1' }, '%2Fdialogue%2Fa%3Fx%3D1'],
  ['no session at all', '/exam', {}, '%2Fexam'],
])('%s leads to the sign-in page and back', async (_, address, stored, redirect) => {
  expect(await start(address, {}, stored)).toBe(true);
  expect(goto).toHaveBeenCalledWith(`/access?redirect=${redirect}`, { replace: true });
  expect(storage[TOKEN]).toBeUndefined();
  expect(toast.error).not.toHaveBeenCalled();
});

test('a public page stays, signed out', async () => {
  expect(await start('/community/', {}, { [TOKEN]: 't1' })).toBe(true);
  expect(goto).not.toHaveBeenCalled();
  expect(storage[TOKEN]).toBeUndefined();
});

// The wait for the user ends after 5000 ms with an error that is not a refusal, so the token is
// kept and the person is not sent to sign in.
test('a slow service keeps its token and is told about', async () => {
  expect(await start('/exam', { me: silence }, { [TOKEN]: 't1' })).toBe(true);
  expect(goto).not.toHaveBeenCalled();
  expect(storage[TOKEN]).toBe('t1');
  expect(toast.error).toHaveBeenCalledWith('您的网速较慢，请稍后重试。');
});

test('an answer that comes too late for the start still signs its person in', async () => {
  const late = Promise.withResolvers();
  // At 5500 ms the limit of 5000 has passed and the start is over, yet its request is still open
  // and can be answered.
  await start('/exam', { me: () => late.promise }, { [TOKEN]: 't1' }, 5500);
  expect(get(user)).toBeUndefined();
  late.resolve(person);
  await vi.advanceTimersByTimeAsync(1000);
  expect(get(user)).toMatchObject({ id: 'u1' });
});

test('a token that arrives shortly after the page counts; the configuration is there before', async () => {
  // 300 ms lies within the 800 for which the start looks for a token. The callback reads the
  // variable storage when it fires, so it writes into the storage that start creates after this
  // line.
  setTimeout(() => (storage[TOKEN] = 'late'), 300);
  await start('/exam', { me: () => person });
  const visitor = ['user without token', 'config without token'];
  expect(asked).toEqual([...visitor, 'user Bearer late', 'config Bearer late']);
  expect(get(user)).toMatchObject({ id: 'u1' });
});

test('a visitor reads the right language while the start still waits for a session', async () => {
  // Not awaited, because the start is still looking for a token after 100 ms and nothing moves the
  // clock to the end of that search.
  void start('/access', { me: silence }, {}, 100);
  await vi.advanceTimersByTimeAsync(0);
  expect(pickInitialLocale).toHaveBeenCalledWith(expect.objectContaining({ status: true }));
});

test('who signs in while the start still asks stays signed in', async () => {
  const late = Promise.withResolvers();
  await start('/access', { me: () => late.promise }, {}, 1000);
  // The open question went out without a token. When its refusal arrives, the stored token is no
  // longer the one it was asked for, so the answer is dropped.
  storage[TOKEN] = 'new';
  late.resolve(refusal());
  await vi.advanceTimersByTimeAsync(1000);
  expect(storage[TOKEN]).toBe('new');
});

test('who signs in beside a page that still starts is not thrown out by it', async () => {
  const late = Promise.withResolvers();
  const other = { ...person, account: { id: 'u2', role: 'user' }, session_ticket: 'new' };
  const answers = [late.promise, other];
  // Awaiting here would block, since the start itself waits for the answer held back in late. The
  // call has already begun with t1 when the next line stores another token.
  const started = start('/exam', { me: () => answers.shift() }, { [TOKEN]: 't1' }, 1000);
  storage[TOKEN] = 'new';
  late.resolve(person);
  await started;
  expect(storage[TOKEN]).toBe('new');
  // The answer for u1 finds a foreign token in the storage, so it must not overwrite it; this page
  // lets go of its user and loads anew.
  expect(location.assign).toHaveBeenCalledWith('/');
  expect(get(user)).toBeNull();
});

// The refusal may concern the token alone, so a second request goes out as a visitor's would.
test('a configuration refused with the token is asked for without it', async () => {
  const bootstrap = [refusal, () => settings];
  expect(await start('/exam', { bootstrap, me: () => person }, { [TOKEN]: 't1' })).toBe(true);
  expect(asked.at(-1)).toBe('config without token');
  expect(get(config)).toBeDefined();
});

// The configuration never comes, and after 6000 ms the start gives up; without a token there is no
// second try. The page for this case must open itself, or it would be replaced by itself again and
// again.
test.each([
  ['/exam', false],
  ['/access', true],
  ['/unavailable', true],
])('without a service %s opens: %s', async (address, opens) => {
  expect(await start(address, { bootstrap: [silence] })).toBe(opens);
  expect(vi.mocked(location.replace).mock.calls).toEqual(opens ? [] : [['/unavailable']]);
});
