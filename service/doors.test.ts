import { request } from 'node:http';
import { afterEach, expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { startService } from './testService.ts';

// Who is not let in: whoever guesses, comes under a foreign name, or stays after the session has ended.

const service = await startService({ hosts: ['school.example'] });
const visitor = service.as('');
afterEach(() => vi.useRealTimers());

const signIn = async (email: string, password: string, headers = {}) =>
  service
    .as(headers)
    .send('POST', '/identity/session', { email, password, ...(await service.captcha()) });

test('a reset code bears a few guesses, by whatever way they come, and says nothing of accounts', async () => {
  const [known, unknown] = ['principal@tarnis.local', 'nobody@tarnis.local'];
  const reset = (email: string, code: unknown) =>
    visitor.send('POST', '/identity/verification/reset-password', {
      email,
      code,
      new_password: 'Stolen2026',
    });
  const answers = async (email: string) => {
    const ask = () =>
      visitor.read('POST', '/identity/verification/send', { email, purpose: 'reset' });
    const seen: unknown[] = [await ask(), { ...(await ask()), cooldown_seconds: 'less' }];
    for (let guess = 0; guess < 12; guess += 1) seen.push((await reset(email, `${guess}`)).status);
    return seen;
  };
  const seen = await answers(known);
  expect(seen).toContain(429);
  expect(await answers(unknown)).toEqual(seen);

  const code = await service.codeFor(known);
  expect((await reset(known, code)).status).toBe(429);
  const captcha = { captcha_token: `${known} reset`, captcha_code: code };
  const login = { email: 'teacher@tarnis.local', password: 'Tarnis2026', ...captcha };
  expect((await visitor.send('POST', '/identity/session', login)).status).toBe(400);
});

test('wrong passwords earn a pause, which neither lasts nor keeps out whoever has been here', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const [email, password] = ['student@tarnis.local', 'Tarnis2026'];
  const cookie = (await signIn(email, password)).headers
    .getSetCookie()
    .map((line) => line.split(';')[0])
    .join('; ');

  const wrong = await Promise.all(Array.from({ length: 20 }, () => signIn(email, 'Guess2026')));
  expect(wrong.map(({ status }) => status)).toContain(429);
  expect((await signIn(email, password)).status).toBe(429);
  expect((await signIn(email, password, { cookie })).status).toBe(200);
  expect((await signIn('parent@tarnis.local', password)).status).toBe(200);

  // Who finds the mark on a shared computer gets no more guesses by writing it in other ways.
  const rewritten = Array.from({ length: 12 }, (_, times) =>
    signIn(email, 'Guess2026', { cookie: cookie + '.'.repeat(times) }),
  );
  expect((await Promise.all(rewritten)).map(({ status }) => status)).toContain(429);

  vi.setSystemTime(Date.now() + 60_000);
  expect((await signIn(email, password)).status).toBe(200);
});

test('cookies keep to TLS where the web server in front is believed', async () => {
  const cookies = async () => {
    const headers = { 'X-Forwarded-Proto': 'https' };
    const answer = await signIn('teacher@tarnis.local', 'Tarnis2026', headers);
    return answer.headers.getSetCookie().map((cookie) => cookie.includes('Secure'));
  };
  expect(await cookies()).toEqual([false, false]);
  service.platform.options.proxy = true;
  expect(await cookies()).toEqual([true, true]);
});

test.each([
  ['localhost:80', [200, 200]],
  ['school.example', [200, 200]],
  ['evil.example:4180', [421, 403]],
  ['localhost.evil.example', [421, 403]],
])('under the name %s pages and sockets get %j', async (host, statuses) => {
  const ask = (path: string) =>
    new Promise((resolve, reject) => {
      const call = request(service.address + path, { headers: { host } }, (response) =>
        resolve(response.resume().statusCode),
      );
      call.on('error', reject).end();
    });
  const socket = ask('/tarnis/realtime/?EIO=4&transport=polling');
  expect(await Promise.all([ask('/tarnis/system/v1/bootstrap'), socket])).toEqual(statuses);
});

test('the connection of a session closes when the session ends by itself', async () => {
  const token = await service.signIn('student');
  const socket = await service.connect(token);
  const gone = new Promise((resolve) => socket.once('disconnect', resolve));
  const expires_at = Math.floor(Date.now() / 1000) + 1;
  await visitor.read('POST', '/tarnis/control/session', { token, expires_at });
  expect(await gone).toBe('io server disconnect');
});

test('people are found by what one knows of them, and show no address that one did not know', async () => {
  const { memberships } = service.platform;
  for (const place of memberships.all({ user_id: 'newcomer' })) memberships.delete(place.id);
  const found = async (who: string, query: string) => {
    const { users } = await service
      .as(await service.signIn(who))
      .read<{ users: Json[] }>('GET', `/people/search?query=${query}`);
    return users.map(({ name, email }) => `${name} ${email}`);
  };
  const cases = [
    // Digit by digit, or letter by letter, the search tells nothing.
    ['student', '138', []],
    ['student', 'principal@', []],
    ['student', '13800138000', ['孙浩然 phone@phone.tarnis.local']],
    // A school knows its own people by name, and whoever answers for them also by address.
    ['student', '陈雨桐', ['陈雨桐 t***@tarnis.local']],
    ['teacher', 'student@', ['李子墨 student@tarnis.local']],
    ['principal', '陈雨桐', ['陈雨桐 teacher@tarnis.local']],
    // Whoever has just signed up belongs to none.
    ['newcomer', '子墨', []],
    ['newcomer', '', ['Emma Zhao new@tarnis.local']],
    ['newcomer', 'student@tarnis.local', ['李子墨 student@tarnis.local']],
    ['admin', 'Zhao', ['Emma Zhao new@tarnis.local']],
  ] as const;
  for (const [who, query, people] of cases)
    expect([who, query, await found(who, query)]).toEqual([who, query, people]);

  const card = async (who: string) =>
    (await service.as(await service.signIn(who)).read('GET', '/people/student')).email;
  expect(await Promise.all(['newcomer', 'teacher', 'student'].map(card))).toEqual([
    's***@tarnis.local',
    'student@tarnis.local',
    'student@tarnis.local',
  ]);
});
