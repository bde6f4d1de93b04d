/*
 * Runs the path builders and both kinds of client against a faked service, and compares the
 * recorded calls and the results. `fakeService` takes the answers in the order in which the calls
 * will use them and returns the list of calls. Storage, `window` and `performance` are replaced
 * where a test needs them, and `beforeEach` takes the stubbed globals back. Several tests set
 * `tokenClient` beside `sessionClient`, since the two treat errors of the network differently.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { NETWORK_PROBLEM_MESSAGE, toErrorMessage } from '#api/errorText.ts';
import { Failure, isGone } from '#api/failure.ts';
import { fakeService, fakeStorage } from '#api/fakeService.ts';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { path, sessionClient, tokenClient, withFilter, withQuery } from '#api/request.ts';
import { Translator } from '#locales/translator.ts';

beforeEach(() => vi.unstubAllGlobals());

test.each([
  ['../people/all', '/chats/..%2Fpeople%2Fall/tags'],
  ['a b?c#d', '/chats/a%20b%3Fc%23d/tags'],
  ['问题', '/chats/%E9%97%AE%E9%A2%98/tags'],
])('the id %j stays one segment', (id, expected) => {
  expect(path`/chats/${id}/tags`()).toBe(expected);
});

// Encoding leaves dots as they are, so `..` would climb to the parent path and an empty id would
// address the whole list. The path is built inside the call, which therefore rejects before
// anything is sent.
test.each(['..', '.', ''])('the id %j reaches nothing', async (id) => {
  const calls = fakeService(null);
  await expect(tokenClient().remove('t', path`/chats/${id}`)).rejects.toSatisfy(isGone);
  expect(calls).toEqual([]);
});

// Both drop `null`; only the filter also drops the blank `query`. With no condition left the path
// comes back without a question mark.
test('queries keep empty texts, filters drop them', () => {
  const values = { page: 1, query: ' ', school: null, text: 'a+b c' };
  expect(withQuery(path`/x`, values)()).toBe('/x?page=1&query=+&text=a%2Bb+c');
  expect(withFilter(path`/x`, values)()).toBe('/x?page=1&text=a%2Bb+c');
  expect(withFilter(path`/x`, { query: '' })()).toBe('/x');
});

test('a call with the token handed over', async () => {
  const [calls, client] = [fakeService({ id: 'c1' }, null), tokenClient()];

  expect(await client.post('t1', path`/chats`, { title: 'Fractions' })).toEqual({ id: 'c1' });
  // An empty token leaves the `Authorization` header out altogether, instead of sending `Bearer`
  // with nothing behind it.
  await client.get('', path`/chats`);

  expect(calls).toMatchObject([
    {
      method: 'POST',
      url: '/chats',
      headers: { Authorization: 'Bearer t1', 'Content-Type': 'application/json' },
      body: '{"title":"Fractions"}',
    },
    { method: 'GET', headers: { 'Content-Type': 'application/json' } },
  ]);
  expect(calls[1].headers).not.toHaveProperty('Authorization');
});

// Each client makes its headers in its own way; the language is added in `send`, which both go
// through.
test('the service speaks the language that is chosen here', async () => {
  fakeStorage('localStorage', { 'tn.locale': 'en-US' });
  const calls = fakeService(null, null);
  await sessionClient().get(path`/engagement/notifications`);
  await tokenClient().get('t', path`/chats`);
  expect(calls.map(({ headers }) => headers['Accept-Language'])).toEqual(['en-US', 'en-US']);
});

test('a call with the stored token and the cookie', async () => {
  fakeStorage('localStorage', { 'tarnis.session.v1': 't2' });
  const [calls, client] = [fakeService([], []), sessionClient()];

  await client.get(path`/exams`);
  // An empty object is still a body: only `undefined` makes the client send `Accept` in place of
  // `Content-Type`.
  await client.post(path`/exams`, {});

  const shared = { credentials: 'include' };
  expect(calls).toMatchObject([
    { ...shared, headers: { Accept: 'application/json', Authorization: 'Bearer t2' } },
    { ...shared, headers: { 'Content-Type': 'application/json' }, body: '{}' },
  ]);
});

const offline = new TypeError('Failed to fetch');
/**
 * A function, because the body of a `Response` can be read only once and the table test needs the
 * answer twice.
 */
const refusal = () => Response.json({ detail: 'Wrong code' }, { status: 400 });
const empty = (status: number) => new Response(null, { status });

test.each([
  ['its own words', refusal, 400, 'Wrong code'],
  ['nothing to say', () => empty(502), 502, NETWORK_PROBLEM_MESSAGE],
  ['no JSON', () => new Response('<html>'), 0, NETWORK_PROBLEM_MESSAGE],
  ['no answer', () => offline, 0, NETWORK_PROBLEM_MESSAGE],
])('a failure with %s carries its status and one text', async (_, answer, status, message) => {
  fakeService(answer());
  await expect(tokenClient().get('t', path`/x`)).rejects.toMatchObject({ status, message });
  // Status 0 marks a failure without a refusal from the service. The session client doesn't turn
  // those into a `Failure`, so the comparison ends here.
  if (!status) return;
  fakeService(answer());
  await expect(sessionClient().get(path`/x`)).rejects.toMatchObject({ status, message });
});

// `toBe` asks for the very same error object, not a wrapped one.
test('a call with the stored token hands an error of the network on as it is', async () => {
  fakeService(offline);
  await expect(sessionClient().get(path`/x`)).rejects.toBe(offline);
});

test.each<[string, (failure: Failure) => unknown]>([
  ['a template', (failure) => `${failure}`],
  ['a stored record', (failure) => JSON.parse(JSON.stringify({ failure })).failure],
  [
    'the catalog',
    (failure) =>
      new Translator(
        async () => [],
        () => {},
      ).t(failure as never),
  ],
  ['a message', (failure) => toErrorMessage(failure)],
])('in %s a failure reads as its text alone', (_, read) => {
  expect(read(new Failure('Wrong code', 400))).toBe('Wrong code');
});

// A 204 has an empty text, which `JSON.parse` would refuse; `readJson` answers `null` before it
// gets there.
test('an empty success is null', async () => {
  fakeService(empty(204), empty(204));
  expect(await tokenClient().remove('t', path`/x`)).toBeNull();
  expect(await sessionClient().remove(path`/x`)).toBeNull();
});

test('what a leaving page sends is kept alive, unless it is too long for that', async () => {
  vi.stubGlobal('window', new EventTarget());
  // The modules are loaded afresh so that they meet the `window` stubbed above, whose events the
  // test sends. Hence the second import of `path` and `tokenClient`.
  vi.resetModules();
  const { path, tokenClient } = await import('#api/request.ts');
  const calls = fakeService(null, null, null, null);
  const client = tokenClient();

  await client.remove('t', path`/chats/c1`);
  window.dispatchEvent(new Event('pagehide'));
  await client.remove('t', path`/chats/c1`);
  // As JSON this is 22,002 characters with its quotes, above the limit of 20,000. At three bytes a
  // character it would take about 66,000 bytes, more than the 65,536 a browser keeps alive.
  await client.post('t', path`/chats/c1`, '长'.repeat(22_000));
  window.dispatchEvent(new Event('pageshow'));
  await client.remove('t', path`/chats/c1`);

  expect(calls.map((call) => call.keepalive)).toEqual([false, true, false, false]);
});

// The page of the gateway isn't JSON, so only the status is left to choose the text by. In the
// second case `display_text` wins over `detail`.
test.each([
  ['a page of a gateway', new Response('<h1>413</h1>', { status: 413 }), /^The file is too large/],
  [
    'what the service has worded',
    Response.json({ detail: 'x', display_text: 'Over 500 characters' }, { status: 413 }),
    'Over 500 characters',
  ],
])('a refusal for its size: %s', async (_, answer, text) => {
  fakeService(answer);
  const failure = await tokenClient()
    .get('t', path`/x`)
    .catch((refused) => refused);
  expect(toErrorMessage(failure)).toMatch(text);
});

test('an answer that was asked for ahead serves once, and never after a change', async () => {
  fakeStorage('localStorage', { 'tarnis.session.v1': 't2' });
  fakeService('saved', 'new');
  const client = sessionClient();
  const [exams, classes] = [path`/exams`, path`/classes`];
  // The keys are full addresses, since `send` looks an answer up by base and path together.
  const answers = Object.fromEntries(
    [exams, classes].map((target) => [PLATFORM_API_BASE + target(), Response.json('old')]),
  );
  // The authorization has to fit the stored token `t2`, which the client sends with its calls.
  vi.stubGlobal('window', { tarnisAsked: { authorization: 'Bearer t2', answers } });
  // The page has just opened.
  vi.stubGlobal('performance', { now: () => 0 });

  expect(await client.get(exams)).toBe('old');
  // The change goes to the service and makes `send` forget the answers still waiting. That is why
  // `classes`, though asked for ahead and never used, gives `new` afterwards.
  expect(await client.patch(exams, {})).toBe('saved');
  expect(await client.get(classes)).toBe('new');
});
