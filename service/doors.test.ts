/*
 * Starts a real service and checks over HTTP and sockets who is turned away: guessers, foreign
 * hosts and origins, and sessions or keys that have ended. Most tests share the one `service`, so
 * its changes to options, people and memberships carry over to the tests further down, while the
 * test of the published password starts its own. The longer attempts are functions that return the
 * statuses they met, and one table compares each list as a whole. Within an attempt the order of
 * calls matters, because each step builds on what the one before it left behind.
 */
import { request } from 'node:http';
import { afterEach, expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { hashPassword, isPassword } from './base/passwords.ts';
import { newPerson } from './people/accounts.ts';
import { takePlace } from './school/members.ts';
import { whyNotForOthers } from './seeds/people.ts';
import { startService } from './testService.ts';

// Who is not let in: whoever guesses, comes under a foreign name, or stays after the session has ended.

const service = await startService({
  hosts: ['school.example'],
  origins: ['https://client.example'],
});
const visitor = service.as('');
// Runs after a failed test too, so a frozen clock cannot leak into the tests that follow.
afterEach(() => vi.useRealTimers());

/**
 * Each attempt brings a fresh captcha, so a refusal comes from the password or from the pause.
 * `headers` lets a test add a cookie or pose as a proxy.
 */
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
  // Asks twice for a code and then guesses twelve times. The whole list of answers must be equal
  // for an address with an account and for one without, or the difference would tell which
  // accounts exist.
  const answers = async (email: string) => {
    const ask = () =>
      visitor.read('POST', '/identity/verification/send', { email, purpose: 'reset' });
    // The wait that is left depends on the moment the second request arrives, so a fixed word
    // replaces it before the lists are compared.
    const seen: unknown[] = [await ask(), { ...(await ask()), cooldown_seconds: 'less' }];
    // Sent one after another, so that the answer turns to 429 at the same place in both lists.
    for (let guess = 0; guess < 12; guess += 1) seen.push((await reset(email, `${guess}`)).status);
    return seen;
  };
  const seen = await answers(known);
  expect(seen).toContain(429);
  expect(await answers(unknown)).toEqual(seen);

  // After the twelve guesses even the right code is refused. Without this, a guesser could go on
  // until one fits.
  const code = await service.codeFor(known);
  expect((await reset(known, code)).status).toBe(429);
  // The same code is now tried as the answer to a sign-in captcha, which would be another way of
  // testing guesses. The teacher's password is right, so the captcha is what has to fail here.
  const captcha = { captcha_token: `${known} reset`, captcha_code: code };
  const login = { email: 'teacher@tarnis.local', password: 'Tarnis2026', ...captcha };
  expect((await visitor.send('POST', '/identity/session', login)).status).toBe(400);
});

test('wrong passwords earn a pause, which neither lasts nor keeps out whoever has been here', async () => {
  // Only `Date` is faked. With the timers faked too, requests that wait for a timeout or a delay
  // would hang.
  vi.useFakeTimers({ toFake: ['Date'] });
  const [email, password] = ['student@tarnis.local', 'Tarnis2026'];
  // Keeps the "name=value" part of each Set-Cookie line and joins them as a browser would send
  // them back in one Cookie header.
  const cookie = (await signIn(email, password)).headers
    .getSetCookie()
    .map((line) => line.split(';')[0])
    .join('; ');

  // The guesses overlap on purpose: counting has to hold for attempts that run at the same time.
  // Which of them meets the pause is open, hence `toContain`.
  const wrong = await Promise.all(Array.from({ length: 20 }, () => signIn(email, 'Guess2026')));
  expect(wrong.map(({ status }) => status)).toContain(429);
  // During the pause the right password does not help a stranger. The cookie of an earlier sign-in
  // does, and another account is not touched, so nobody can lock the owner out by guessing.
  expect((await signIn(email, password)).status).toBe(429);
  expect((await signIn(email, password, { cookie })).status).toBe(200);
  expect((await signIn('parent@tarnis.local', password)).status).toBe(200);

  // Who finds the mark on a shared computer gets no more guesses by writing it in other ways.
  const rewritten = Array.from({ length: 12 }, (_, times) =>
    signIn(email, 'Guess2026', { cookie: cookie + '.'.repeat(times) }),
  );
  // Each request carries the cookie with another number of dots, from none to eleven. If each
  // spelling had its own count, none would reach the limit.
  expect((await Promise.all(rewritten)).map(({ status }) => status)).toContain(429);

  // Moves the faked clock on by a minute, after which the right password works again without the
  // cookie.
  vi.setSystemTime(Date.now() + 60_000);
  expect((await signIn(email, password)).status).toBe(200);
});

test('cookies keep to TLS where the web server in front is believed', async () => {
  const cookies = async () => {
    const headers = { 'X-Forwarded-Proto': 'https' };
    const answer = await signIn('teacher@tarnis.local', 'Tarnis2026', headers);
    return answer.headers.getSetCookie().map((cookie) => cookie.includes('Secure'));
  };
  // The header alone changes nothing: anybody can send it, so it counts only once the `proxy`
  // option is on. Each sign-in sets two cookies, hence two flags.
  expect(await cookies()).toEqual([false, false]);
  // The option stays on for the rest of the tests that use this service.
  service.platform.options.proxy = true;
  expect(await cookies()).toEqual([true, true]);
});

// The first status is that of an ordinary call, the second that of the socket path. A port does
// not matter, and "localhost.evil.example" shows that a name which merely begins like an allowed
// one is still foreign.
test.each([
  ['localhost:80', [200, 200]],
  ['school.example', [200, 200]],
  ['evil.example:4180', [421, 403]],
  ['localhost.evil.example', [421, 403]],
])('under the name %s pages and sockets get %j', async (host, statuses) => {
  // Uses `node:http` because the Host header has to be chosen freely, and the fetch standard does
  // not leave that to the caller.
  const ask = (path: string) =>
    new Promise((resolve, reject) => {
      // `resume` discards the body so that the connection can finish, and returns the response for
      // its status.
      const call = request(service.address + path, { headers: { host } }, (response) =>
        resolve(response.resume().statusCode),
      );
      call.on('error', reject).end();
    });
  const socket = ask('/tarnis/realtime/?EIO=4&transport=polling');
  expect(await Promise.all([ask('/tarnis/system/v1/bootstrap'), socket])).toEqual(statuses);
});

const BOOTSTRAP = '/tarnis/system/v1/bootstrap';
// The string "null" is what browsers send as the origin of a page without one of its own, such as
// a sandboxed frame.
test.each([
  ['https://client.example', BOOTSTRAP, true],
  ['https://localhost', BOOTSTRAP, true],
  ['capacitor://localhost', '/identity/me', true],
  ['capacitor://localhost', '/tarnis/realtime/?EIO=4&transport=polling', true],
  ['https://evil.example', BOOTSTRAP, false],
  ['https://evil.example', '/tarnis/realtime/?EIO=4&transport=polling', false],
  ['null', BOOTSTRAP, false],
])('a page of %s may read %s: %s', async (origin, path, may) => {
  const asks = { origin, 'access-control-request-headers': 'authorization,idempotency-key' };
  // A plain call, the preflight for a PATCH, and a visit from the service's own pages, which
  // carries no Origin.
  const answers = await Promise.all([
    service.as({ origin }).send('GET', path),
    service.as({ ...asks, 'access-control-request-method': 'PATCH' }).send('OPTIONS', path),
    service.as({ 'sec-fetch-site': 'same-origin' }).send('GET', path),
  ]);
  const allowed = (answer: Response) => answer.headers.get('access-control-allow-origin');
  // An allowed origin is echoed by name, in the preflight as well. The third answer names none in
  // either case, since nobody asked.
  expect(answers.map(allowed)).toEqual(may ? [origin, origin, null] : [null, null, null]);
  // What a browser keeps of a visit at home is no answer to a page that comes from elsewhere.
  for (const { headers } of answers) expect(headers.get('vary')).toContain('Origin');
});

test('where others reach the service, the published password gives way to the one that was set', async () => {
  const { platform, signIn: enter, as } = await startService({ hosts: ['school.example'] });
  const password = await hashPassword('TheirOwn2026');
  // The teacher now has a password of their own, while the admin still has the published one,
  // which is enough for `whyNotForOthers` to object.
  platform.people.change('teacher', { password });
  const admin = await enter('admin');
  expect(await whyNotForOthers(platform)).toContain('TARNIS_DEMO_PASSWORD');

  platform.options.demoPassword = 'Another2026';
  // With the option set, this call also replaces the published password where it is still in use.
  // The next lines show it: the admin's opens with the new word, the teacher's own is left as it
  // was.
  expect(await whyNotForOthers(platform)).toBeUndefined();
  const passwords = ['admin', 'teacher'].map((id) => platform.people.get(id)?.password);
  const opens = ['Another2026', 'TheirOwn2026'].map((word, at) => isPassword(word, passwords[at]));
  expect(await Promise.all(opens)).toEqual([true, true]);
  // The admin's session was opened under the old password and must end with it.
  expect((await as(admin).send('GET', '/identity/me')).status).toBe(401);
});

test('the connection of a session closes when the session ends by itself', async () => {
  const token = await service.signIn('student');
  const socket = await service.connect(token);
  // Listens before the end of the session is set, or the event could pass unheard.
  const gone = new Promise((resolve) => socket.once('disconnect', resolve));
  // Whole seconds, so the end lies at most one second ahead: at 1000.7 it becomes 1001, which is
  // 0.3 seconds away.
  const expires_at = Math.floor(Date.now() / 1000) + 1;
  await visitor.read('POST', '/tarnis/control/session', { token, expires_at });
  // Socket.IO gives this reason when the server closes the connection itself, as opposed to a lost
  // network.
  expect(await gone).toBe('io server disconnect');
});

/** All by which one signs in, with a new address or number and the code that went there. */
const CHANGES: [call: string, target: string, form: (target: string, code: string) => Json][] = [
  ['POST /phone-auth/bind-email', 'new@example.com', (email, code) => ({ email, code })],
  ['POST /people/me/email/bind', 'new@example.com', (email, code) => ({ email, code })],
  [
    'POST /phone-auth/change-email',
    'new@example.com',
    (new_email, new_email_code) => ({ new_email, new_email_code }),
  ],
  ['POST /phone-auth/bind-phone', '13900139005', (new_phone, code) => ({ new_phone, code })],
  ['POST /people/me/phone/bind', '13900139005', (phone, code) => ({ phone, code })],
  ['POST /identity/password', '', () => ({ new_password: 'Another2026' })],
  ['PUT /people/me/password', '', () => ({ new_password: 'Another2026' })],
];

/**
 * Tries each change for two kinds of owner, one with a password and one who has a phone number
 * alone. Each of them tries without proof, with a wrong one and with the right one, which makes 7
 * × 2 × 3 = 42 statuses.
 */
async function openSession() {
  const { codes, people } = service.platform;
  const password = await hashPassword('Tarnis2026');
  const answers = [];
  for (const [call, target, form] of CHANGES) {
    for (const login of [{ email: 'own@example.com', password }, { phone: '13900139004' }]) {
      const owner = people.put(newPerson(login));
      const session = service.as(await service.signIn(owner.id));
      const [method, path] = call.split(' ');
      // The code for the new address is a real one, so the first two tries can fail only for want
      // of the owner's own proof.
      const change = form(target, codes.issue(target, 'bind').code);
      const { code } = codes.issue(owner.phone, 'current');
      // The calls name the proof differently, so it goes out under both names and one body fits
      // them all.
      const proof = owner.password
        ? { password: 'Tarnis2026', old_password: 'Tarnis2026' }
        : { current_code: code, current_email_code: code };
      const wrong = { password: 'Guess2026', old_password: 'Guess2026', current_code: '' };
      // The right proof comes last because it succeeds and changes the account.
      for (const given of [{}, wrong, proof])
        answers.push((await session.send(method, path, { ...change, ...given })).status);
      // The next round uses the same address and number again, so the owner and the codes have to
      // go first.
      people.delete(owner.id);
      codes.clear();
    }
  }
  return answers;
}

async function deletionWithoutPassword() {
  const { people, sessions } = service.platform;
  const owner = people.put(newPerson({ phone: '13900139006' }));
  const leave = async (key: string) =>
    (await service.as(key).send('POST', '/people/me/deletion', { confirmation: 'DELETE' })).status;
  const left = await service.signIn(owner.id);
  // Sets the start of the session back to 1970, which makes it one that has been open for long.
  for (const { id } of sessions.all({ owner: owner.id })) sessions.change(id, { created_at: 0 });
  // The entries run from left to right: the old session is refused while the account still exists,
  // then a fresh sign-in may delete it.
  return [await leave(left), await leave(await service.signIn(owner.id))];
}

async function copiedKey() {
  const session = service.as(await service.signIn('teacher'));
  const { api_key } = await session.read('POST', '/identity/personal-token');
  const change = { password: 'Tarnis2026', new_password: 'Another2026' };
  // This really changes the teacher's password on the shared service. The later attempts are not
  // disturbed, since they open sessions by id.
  const answer = await session.read('POST', '/identity/password', change);
  return [answer, (await service.as(String(api_key)).send('GET', '/identity/me')).status];
}

async function formerSchool() {
  const principal = service.as(await service.signIn('principal'));
  const pupil = { user_id: 'cui-ziang', school_id: 'yunshan' };
  const { memberships, people } = service.platform;
  const ACCOUNT = '/learning/education/accounts/cui-ziang';
  const PARENTS = '/learning/education/students/cui-ziang/parent';
  const calls: [string, string, Json?][] = [
    ['POST', `${ACCOUNT}/reset-password`, pupil],
    ['GET', PARENTS],
    ['POST', `${ACCOUNT}/login-status`, { ...pupil, enabled: false }],
  ];
  const tryAll = async () => {
    const answers = [];
    for (const call of calls) answers.push((await principal.send(...call)).status);
    return answers;
  };
  const PROFILE = '/learning/education/profiles/cui-ziang';
  await principal.read('POST', `${PROFILE}/graduate`, pupil);
  const before = await tryAll();
  // The last of the calls has switched the account off, so it is switched on again before the
  // other school takes over.
  await principal.read('POST', `${ACCOUNT}/login-status`, { ...pupil, enabled: true });
  const admin = people.get('admin')!;
  const next = { ...pupil, school_id: 'hewan', class_id: null, role: 'student' };
  takePlace(service.platform, admin, next);
  const after = await tryAll();
  // Nor are they taken back unasked.
  after.push((await principal.send('POST', `${PROFILE}/unfreeze`, pupil)).status);
  const member = { user_id: pupil.user_id, role: 'student' };
  await principal.read('POST', '/learning/permissions/schools/yunshan/members', member);
  // Adding them as a student by hand leaves the old school's entry at "alumni", as long as they
  // belong to the other school.
  return [before, after, memberships.find({ ...pupil, class_id: null })?.role];
}

async function oldCode() {
  const teacher = service.as(await service.signIn('teacher'));
  const pupil = service.as(await service.signIn('newcomer'));
  const ROOM = '/learning/classrooms/math-club';
  const join = async () => {
    // Reads the code anew each time, so a refusal is about the person and not about a code that
    // has changed meanwhile.
    const form = { invite_code: service.platform.classrooms.get('math-club')!.invite_code };
    return (await pupil.send('POST', '/learning/classrooms/join', form)).status;
  };
  const answers = [await join()];
  await pupil.read('POST', `${ROOM}/leave`);
  answers.push(await join());
  const { members } = await teacher.read<{ members: Json[] }>('GET', ROOM);
  // The path takes the id of the membership, which is not that of the user.
  const { id } = members.find(({ user_id }) => user_id === 'newcomer')!;
  await teacher.read('PATCH', `${ROOM}/members/${String(id)}`, { status: 'removed' });
  answers.push(await join());
  await teacher.read('POST', `${ROOM}/members`, { user_id: 'newcomer', role: 'student' });
  return [...answers, await join()];
}

// `CHANGES` is doubled because each change is tried for two owners; each pair of change and owner
// yields 400, 400, 200.
test.each([
  [
    'an open session changes nothing that one signs in with, unless its owner says so',
    openSession,
    [...CHANGES, ...CHANGES].flatMap(() => [400, 400, 200]),
  ],
  [
    'where there is no password, a session that was left open deletes nobody',
    deletionWithoutPassword,
    [403, 200],
  ],
  ['a copied API key ends with the password', copiedKey, [{ key_ended: true }, 401]],
  [
    'a school lets go of whom another has taken in',
    formerSchool,
    [[200, 200, 200], [403, 404, 403, 409], 'alumni'],
  ],
  [
    'who was removed from a class comes back by its teacher, not by its code',
    oldCode,
    [200, 200, 403, 200],
  ],
])('%s', async (_, attempt, answers) => expect(await attempt()).toEqual(answers));

test('people are found by what one knows of them, and show no address that one did not know', async () => {
  const { memberships } = service.platform;
  // Earlier tests may have given the newcomer a place, and the cases below need somebody who
  // belongs nowhere.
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
  // Who asked and for what is part of the comparison, so that a failure shows which case it was.
  for (const [who, query, people] of cases)
    expect([who, query, await found(who, query)]).toEqual([who, query, people]);

  const card = async (who: string) =>
    (await service.as(await service.signIn(who)).read('GET', '/people/student')).email;
  // A stranger sees the address masked; the student's teacher and the student see it whole.
  expect(await Promise.all(['newcomer', 'teacher', 'student'].map(card))).toEqual([
    's***@tarnis.local',
    'student@tarnis.local',
    'student@tarnis.local',
  ]);
});
