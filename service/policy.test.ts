/*
 * Runs one service for all tests here and speaks to it over requests, as a visitor without an
 * account and as an administrator. The policy and the mail server are settings of that one
 * service, so what a test leaves behind meets the next. Policy changes therefore go through a
 * helper that puts the old values back, while the mail tests run in order: the first needs mail to
 * be off when it begins, and the second turns it off again.
 */
import type { AddressInfo } from 'node:net';
import { SMTPServer, type SMTPServerOptions } from 'smtp-server';
import { afterAll, expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { startService } from './testService.ts';

/**
 * Lines that the service announces end up here. Tests take the last one with `pop`, so a line that
 * is read is gone for later checks.
 */
const spoken: string[] = [];
const service = await startService({ announce: (line) => spoken.push(line) });
const visitor = service.as({ 'Accept-Language': 'en' });
const admin = service.as(await service.signIn('admin'));

/** Changes the policy for one test. */
async function withPolicy<T>(change: Json, during: () => Promise<T>) {
  // Read before the change and posted back in `finally`, so that a failed expectation doesn't
  // leave its policy to the tests that follow.
  const before = await admin.read('GET', '/identity/admin/policy');
  await admin.read('POST', '/identity/admin/policy', change);
  return during().finally(() => admin.read('POST', '/identity/admin/policy', before));
}

/** A mail server on loopback, with what arrived there. */
async function postOffice(options: SMTPServerOptions = {}) {
  const mails: { to: string; login: string; text: string }[] = [];
  let login = '';
  // Any login is accepted and remembered, because the tests check which one the service used, not
  // whether it was right.
  const server = new SMTPServer({
    logger: false,
    onAuth({ username, password }, _, callback) {
      login = `${username} ${password}`;
      callback(null, { user: username });
    },
    onData(stream, { envelope }, callback) {
      let text = '';
      stream.on('data', (part) => (text += part));
      // The mail is noted before the callback accepts it: a sender that waits for acceptance can
      // rely on finding it in `mails`.
      stream.on('end', () => {
        mails.push({ to: envelope.rcptTo[0].address, login, text });
        callback();
      });
    },
    ...options,
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  afterAll(() => new Promise<void>((resolve) => server.close(resolve)));
  return { mails, port: (server.server.address() as AddressInfo).port };
}

const mailPolicy = '/identity/admin/policy/smtp';
/**
 * `send` gives the bare response, so a refusal can be checked by its status; `read` gives the
 * parsed body.
 */
const askForCode = (email: string, purpose = 'register') =>
  visitor.send('POST', '/identity/verification/send', { email, purpose });

test('codes go through the mail server that is named, and else stay in the terminal', async () => {
  const { mails, port } = await postOffice();
  await askForCode('before@example.com');
  expect(spoken.pop()).toContain('before@example.com');

  const server = { enable_smtp: true, host: '127.0.0.1', port, sent_from: 'school@example.com' };
  const login = { username: 'school', password: 'Tree-house 9' };
  const shown = await admin.read('POST', mailPolicy, { ...server, ...login });
  // What the form shows goes back with the next save, and is still the same password.
  await admin.read('POST', mailPolicy, { ...server, ...login, password: shown.password });
  expect((await askForCode('lin@example.com')).status).toBe(200);

  const code = await service.codeFor('lin@example.com');
  // The login is still the real password although the form's own version of it was saved last.
  expect(mails).toEqual([
    { to: 'lin@example.com', login: 'school Tree-house 9', text: expect.stringContaining(code!) },
  ]);
  const stored = JSON.stringify(service.platform.settingGroups.all());
  // Neither the form's answer, the stored settings nor the terminal may show the password or the
  // address of a code that went by mail.
  for (const text of [JSON.stringify(shown), stored, spoken.join()])
    expect(text).not.toMatch(/Tree-house|lin@example/);

  // Nobody learns from the answer, or by waiting, who has an account.
  await askForCode('nobody@example.com', 'reset');
  // A reset is answered before its mail has gone out, hence the polling. `slice(1)` skips the mail
  // to lin, so exactly one may remain: that of the existing account.
  await askForCode('student@tarnis.local', 'reset');
  await expect.poll(() => mails.map(({ to }) => to).slice(1)).toEqual(['student@tarnis.local']);
});

test('a code that did not go out is told, and can be asked for again at once', async () => {
  const { port } = await postOffice({
    authOptional: true,
    // Refuses the recipient, so that the connection works but the delivery fails.
    onRcptTo: (_address, _session, callback) => callback(new Error('Mailbox is full')),
  });
  await admin.read('POST', mailPolicy, {
    enable_smtp: true,
    host: 'localhost',
    port,
    username: '',
  });
  // The second round matters: if the failed code still counted as sent, the request would fall
  // under its pause and be answered with 200 instead of 502.
  for (let time = 0; time < 2; time += 1) {
    const answer = await askForCode('full@example.com');
    expect([answer.status, (await answer.json()).detail]).toEqual([
      502,
      expect.stringContaining('was not sent'),
    ]);
    // The mail server's own reason goes to the terminal, while the person gets a general message.
    expect(spoken.pop()).toContain('Mailbox is full');
  }
  // Dots with something typed after them are refused instead of being saved as a password.
  const half = await admin.send('POST', mailPolicy, { password: '••••••••12' });
  expect(half.status).toBe(400);
  await admin.read('POST', mailPolicy, { enable_smtp: false });
});

const newcomer = (name: string) => ({ name, email: `${name}@example.com`, password: 'Passw0rd' });

test('sign-up follows the policy: closed, with its role, and so many from one network', async () => {
  const enrol = (name: string, network = '10.0.0.1') =>
    service.as({ 'X-Forwarded-For': network }).send('POST', '/identity/enrollment', newcomer(name));
  const open = { ENABLE_EMAIL_VERIFICATION_CODE: false, DEFAULT_USER_ROLE: 'pending' };
  // A closed sign-up refuses the code as well, not only the enrolment that would use it.
  await withPolicy({ ...open, ENABLE_SIGNUP: false }, async () => {
    expect((await enrol('closed')).status).toBe(403);
    expect((await askForCode('closed@example.com')).status).toBe(403);
  });
  const batch = { ENABLE_BATCH_REGISTRATION_MODE: true, BATCH_REGISTRATION_IP_LIMIT: 2 };
  await withPolicy({ ...open, ...batch }, async () => {
    const first = await enrol('one');
    expect((await first.json()).account.role).toBe('pending');
    // Both are sent at once while one of the two places is left, so counting and enrolling must
    // not come apart. Which of them wins is open, hence the sorted statuses.
    const others = await Promise.all([enrol('two'), enrol('three')]);
    expect(others.map(({ status }) => status).sort()).toEqual([200, 429]);
    expect((await enrol('four', '10.0.0.2')).status).toBe(200);
  });
});

test.each([
  [{ ENABLE_FOLDERS: false }, '/collections/', { name: 'Maths' }, 403],
  [{ FOLDER_MAX_FILE_COUNT: 1 }, '/collections/', { name: 'A', data: { files: [1, 2] } }, 400],
  [{ ENABLE_USER_STATUS: false }, '/people/user/status/update', { status_emoji: 'x' }, 403],
  [{ ENABLE_TARNIS_MOMENTS: false }, '/learning/moments/', { text: 'Hello' }, 403],
  [{ ENABLE_API_KEYS: false }, '/identity/personal-token', {}, 403],
  [{ ENABLE_SMS_AUTH: false }, '/phone-auth/session', { phone: '13800138000' }, 403],
])('%j refuses %s', async (policy, path, body, status) => {
  await withPolicy(policy, async () => {
    expect((await admin.send('POST', path, body)).status).toBe(status);
  });
  // The same request under the restored policy shows that the setting caused the refusal, and not
  // the path or the body.
  expect((await admin.send('POST', path, body)).status).not.toBe(status);
});

// 90 minutes are 90 × 60 = 5400 seconds, 60 weeks are 60 × 604,800 = 36,288,000, and -1 gives a
// sign-in without an end.
test.each([
  ['90m', 5400],
  ['60w', 36_288_000],
  ['-1', null],
])('a sign-in stays valid for %s', async (JWT_EXPIRES_IN, seconds) => {
  await withPolicy({ JWT_EXPIRES_IN }, async () => {
    const session = await visitor.read('POST', '/tarnis/control/sign-in', { person: 'teacher' });
    const end = session.valid_until as number | null;
    // Rounding to whole minutes absorbs the time that the request took: 5398.7 seconds left become
    // 90 minutes, or 5400. A null end passes through as it is.
    expect(end && Math.round((end - Date.now() / 1000) / 60) * 60).toBe(seconds);
  });
});

test.each(['10 days', '1m'])(
  'a sign-in for %s would keep everybody out',
  async (JWT_EXPIRES_IN) => {
    // Sent without `withPolicy`, as a refused change leaves nothing to put back. `1m` is written
    // like the valid `90m`, so here it is the length that is refused.
    const answer = await admin.send('POST', '/identity/admin/policy', { JWT_EXPIRES_IN });
    expect(answer.status).toBe(400);
  },
);

test('who gives themselves a new password in the list of people stays signed in here', async () => {
  const elsewhere = service.as(await service.signIn('admin'));
  const { api_key } = await admin.read<{ api_key: string }>('POST', '/identity/personal-token');
  await admin.read('POST', '/people/admin/update', { password: 'Better2026' });
  // The key and the other session end with the old password. The session that made the change has
  // to survive, also because the next test goes on with `admin`.
  expect((await service.as(api_key).send('GET', '/identity/me')).status).toBe(401);
  expect((await admin.send('GET', '/identity/me')).status).toBe(200);
  expect((await elsewhere.send('GET', '/identity/me')).status).toBe(401);
});

test('an API key opens what is left open to it, however that is written, and nothing beside it', async () => {
  const { api_key } = await admin.read<{ api_key: string }>('POST', '/identity/personal-token');
  // The list mixes a full-width comma with a plain one, has spaces around a path and ends in an
  // empty entry. That entry must not open everything, which `/people/all` checks.
  const open = { API_KEYS_ALLOWED_ENDPOINTS: '/other，/tarnis/platform/v2/conversations/ , ' };
  await withPolicy({ ...open, ENABLE_API_KEYS_ENDPOINT_RESTRICTIONS: true }, async () => {
    const statuses = ['/conversations/', '/people/all'].map(async (path) => {
      const answer = await service.as(api_key).send('GET', path);
      return answer.status;
    });
    expect(await Promise.all(statuses)).toEqual([200, 401]);
  });
});
