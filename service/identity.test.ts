/*
 * Checks who gets into the service, what each role may reach, and what happens to accounts when
 * their password, name or address changes. Each test sends requests as a visitor or as a signed-in
 * person and judges by status and content; some prepare or inspect the stored data directly
 * through the platform. Codes that would go out by mail or phone are fetched from the test
 * service, after the request that sends them. One service serves all tests, so accounts such as
 * the student's carry changes from one test into the next.
 */
import { expect, test, vi } from 'vitest';
import { newPerson } from './people/accounts.ts';
import { startService } from './testService.ts';

const service = await startService();
/**
 * An empty ticket stands for somebody without a session.
 */
const visitor = service.as('');

test('a password and a picture code open a session, for header and cookie alike', async () => {
  // Capitals and a blank at the end are there on purpose: the address must be recognised all the
  // same.
  const login = { email: 'Student@Tarnis.local ', password: 'Tarnis2026' };
  const captcha = await service.captcha();
  // The raw response is needed here, because the cookie stands in a header and not in the content.
  const response = await visitor.send('POST', '/identity/session', { ...login, ...captcha });
  const { session_ticket, account } = await response.json();
  // Only the part before the first semicolon is name and value; the attributes behind it are never
  // sent back by a browser.
  const cookie = response.headers.get('set-cookie')!.split(';')[0];
  expect(account).toMatchObject({ id: 'student', role: 'user', identity_kind: 'email' });

  // A string is used as the ticket, an object as headers. Both ways must lead to the same session,
  // shown by the same ticket in the answer.
  for (const who of [session_ticket, { cookie }]) {
    const me = await service.as(who).read('GET', '/identity/me');
    expect(me).toMatchObject({ session_ticket, account: { id: 'student' } });
  }

  // A picture code serves once.
  const again = await visitor.send('POST', '/identity/session', { ...login, ...captcha });
  // Address and password are still right, so the refusal can only come from the used picture code.
  expect(again.status).toBe(400);

  // The cookie is valid, as a browser might attach it to a request that another site has started.
  const foreign = { cookie, 'sec-fetch-site': 'cross-site' };
  // Browsers say from which site only over TLS or on this machine.
  for (const from of [foreign, { cookie, origin: 'http://wiki.school.lan' }]) {
    // The status is not looked at here; the next request shows that neither attempt has ended the
    // session.
    await service.as(from).send('DELETE', '/identity/session');
  }
  expect((await service.as({ cookie }).send('GET', '/identity/me')).status).toBe(200);
  // With a foreign origin even reading is refused, as if there were no cookie at all.
  const script = { ...foreign, origin: 'https://localhost' };
  expect((await service.as(script).send('GET', '/identity/me')).status).toBe(401);
  // From the service's own address the cookie is accepted, and the session ends. The ticket then
  // fails as well, since it belongs to the same session.
  await service.as({ cookie, origin: service.address }).send('DELETE', '/identity/session');
  expect((await service.as(session_ticket).send('GET', '/identity/me')).status).toBe(401);
});

// Without a session the answer is 401, with one that lacks the right it is 403. An account that
// still waits can see itself but no chats. Administrators cannot delete themselves, which gives
// 409, and an unknown path gives 404 even to them.
test.each([
  ['', 'GET', '/conversations/', 401],
  ['waiting', 'GET', '/identity/me', 200],
  ['waiting', 'GET', '/conversations/', 403],
  ['student', 'GET', '/people/all', 403],
  ['student', 'POST', '/people/teacher/update', 403],
  ['student', 'POST', '/runtime-settings/banners', 403],
  ['student', 'GET', '/tarnis/inference/cloud/config', 403],
  ['student', 'GET', '/utilities/db/download', 403],
  ['student', 'GET', '/jobs/config', 403],
  ['teacher', 'GET', '/insights/users', 403],
  ['admin', 'GET', '/people/all', 200],
  ['admin', 'DELETE', '/people/admin', 409],
  ['admin', 'GET', '/no/such/thing', 404],
])('%s: %s %s gives %i', async (person, method, path, status) => {
  // For the empty name nobody is signed in, and the empty string is passed on as the ticket.
  const token = person && (await service.signIn(person));
  // No content is sent, not even with POST, so a 403 must come before any complaint about missing
  // fields.
  const response = await service.as(token).send(method, path);
  expect(response.status).toBe(status);
  // Whatever the reason, a refusal has to explain itself in the same field, so that callers can
  // rely on it.
  if (!response.ok) expect(await response.json()).toHaveProperty('detail');
});

test('nobody reaches the chat of somebody else', async () => {
  const [student, teacher] = [await service.signIn('student'), await service.signIn('teacher')];
  // The id is that of a real chat, so the 404 below does not come from a wrong id. It also keeps
  // from the teacher that the chat exists.
  const [chat] = await service.as(student).read<{ id: string }[]>('GET', '/conversations/');
  for (const [method, path] of [
    ['GET', ''],
    ['POST', ''],
    ['DELETE', ''],
    ['POST', '/share'],
  ]) {
    const response = await service.as(teacher).send(method, `/conversations/${chat.id}${path}`);
    expect(response.status).toBe(404);
  }
});

test('registering takes the code that went to the address', async () => {
  const form = { email: 'lin@example.com', name: '林晓', password: 'Passw0rd' };
  await visitor.read('POST', '/identity/verification/send', { email: form.email });
  const code = await service.codeFor(form.email);
  // The parameter hides the real code of the same name, so that a wrong one can be tried with an
  // otherwise equal form.
  const register = (code?: string) =>
    visitor.send('POST', '/identity/verification/register', { ...form, code });

  // The wrong attempt comes first and must not use up the right code, which still has to work
  // afterwards.
  expect((await register('nonsense')).status).toBe(400);
  const answer = await (await register(code)).json();
  expect(answer).toMatchObject({
    account: { display_name: '林晓', role: 'user' },
    result: { created_account: true },
  });
  // Now that the address has an account, no further code for registering is sent to it.
  const taken = await visitor.send('POST', '/identity/verification/send', { email: form.email });
  expect(taken.status).toBe(409);
});

test('a new password ends every other session', async () => {
  // Two sessions of the same person; the password is changed in the first.
  const [here, elsewhere] = [await service.signIn('renew'), await service.signIn('renew')];
  const profiles = async () =>
    (await service.as(here).read<{ profiles: object[] }>('GET', '/learning/education/me')).profiles;
  expect(await profiles()).toMatchObject([{ force_password_change: true }]);

  const change = { password: 'Tarnis2026', new_password: 'Better2026' };
  await service.as(here).read('POST', '/identity/password', change);
  // Reading this through the first session also shows that it has survived the change, while the
  // other gets 401 below.
  expect(await profiles()).toMatchObject([{ force_password_change: false }]);
  expect((await service.as(elsewhere).send('GET', '/identity/me')).status).toBe(401);
});

test('who comes by a code to a password that the school has made up needs none of it, for a while', async () => {
  const phone = '13900139003';
  const { people, sessions } = service.platform;
  // The phone number lets the student sign in by a code, and the flag marks the password as one
  // they still have to replace.
  people.change('student', { phone, must_change_password: true });
  await visitor.read('POST', '/phone-auth/send', { phone, ...(await service.captcha()) });
  const login = { phone, code: await service.codeFor(phone) };
  const { session_ticket } = await visitor.read('POST', '/phone-auth/session', login);
  const me = service.as(String(session_ticket));
  // This tells the page whether it must ask for the old password. It is always checked together
  // with a real change, so that the two cannot disagree.
  const needsNone = async () => (await me.read('GET', '/learning/education/me')).knows_no_password;
  // The old password is left out, so this succeeds only as long as none is needed.
  const change = async () =>
    (await me.send('POST', '/identity/password', { new_password: 'Better2026' })).status;
  // The entries are evaluated from left to right, so the state is read before the change that ends
  // it.
  expect([await needsNone(), await change()]).toEqual([true, 200]);

  // The password is now the student's own, so the same request without the old one is refused,
  // although the session is the same.
  expect([await needsNone(), await change()]).toEqual([false, 400]);
  // The flag is set again so that the age of the session is the only thing left that can lead to a
  // refusal.
  people.change('student', { must_change_password: true });
  // The student can have other sessions that were opened by password; only the one opened by code
  // matters here.
  const [{ id, created_at }] = sessions.all({ owner: 'student' }).filter(({ by_code }) => by_code);
  // Times are stored in seconds, so this makes the session one hour older without any waiting.
  sessions.change(id, { created_at: created_at - 3600 });
  expect([await needsNone(), await change()]).toEqual([false, 400]);
});

test('each device in use says so, however many there are', async () => {
  const devices = [await service.signIn('student'), await service.signIn('student')];
  // Only the date is faked and set ten minutes ahead; timers stay real, because the requests to
  // the service depend on them.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
  // Each device has to send a request of its own at the new time, since the list below is fetched
  // by the first one only.
  for (const device of devices) await service.as(device).read('GET', '/identity/me');
  const list = await service
    .as(devices[0])
    .read<{ last_active_at: number }[]>('GET', '/people/me/devices');
  // Has to be read before the real clock returns, or it would lie ten minutes behind the times
  // just stored.
  const now = Math.floor(Date.now() / 1000);
  vi.useRealTimers();
  // Sessions left from earlier tests were last used some 600 seconds before and drop out at the
  // limit of 60, which leaves exactly these two.
  expect(list.filter(({ last_active_at }) => now - last_active_at < 60)).toHaveLength(2);
});

test('a phone account that binds a known address moves there with its chats', async () => {
  const phone = '13900139000';
  const send = { phone, purpose: 'login', ...(await service.captcha()) };
  await visitor.read('POST', '/phone-auth/send', send);
  // The code was sent to the bare number; with the country code and a blank it must be taken for
  // the same phone.
  const login = { phone: `+86 ${phone}`, code: await service.codeFor(phone) };
  const session = await visitor.read('POST', '/phone-auth/session', login);
  expect(session).toMatchObject({
    account: { identity_kind: 'phone' },
    result: { created_account: true },
  });

  const me = service.as(String(session.session_ticket));
  // The new account gets a chat, a note and a setting, one of each kind that has to come along.
  await me.read('POST', '/conversations/new', { chat: { title: '从手机带来' } });
  await me.read('POST', '/library/create', { name: '手机上的笔记' });
  await me.read('POST', '/people/user/settings/update', { ui: { textScale: 1.2 } });
  const email = 'parent@tarnis.local';
  await me.read('POST', '/phone-auth/bind-email/send', { email });
  const code = await service.codeFor(email);
  await me.read('POST', '/phone-auth/send-current-code');
  // Two codes are needed: the one sent to the address shows that it belongs to this person, and
  // this one that the phone account does.
  const own = { current_code: await service.codeFor(phone) };
  const bound = await me.read('POST', '/phone-auth/bind-email', { email, code, ...own });
  // The account with the address is the one that stays, so the id is now parent. Of the phone
  // number 13900139000 the first three and last four figures are shown, with four stars between
  // them.
  expect(bound).toMatchObject({
    account: { id: 'parent' },
    result: { merged_account: true, phone_masked: '139****9000' },
  });

  // The binding answers with a new ticket, which belongs to the account that stays.
  const parent = service.as(String(bound.session_ticket));
  const chats = await parent.read<{ title: string }[]>('GET', '/conversations/');
  expect(chats.map(({ title }) => title)).toContain('从手机带来');
  expect(JSON.stringify(await parent.read('GET', '/library/'))).toContain('手机上的笔记');
  expect(await parent.read('GET', '/people/user/settings')).toMatchObject({
    ui: { textScale: 1.2 },
  });
});

test('who was in one place with both accounts can leave it once they are one', async () => {
  const { classroomMembers, parentBindings, people, schoolProfiles } = service.platform;
  const email = 'twice@tarnis.local';
  // Two accounts of one person: this one has only a phone, the next only an address, and the phone
  // account is to be merged into the other.
  const phone = people.put(newPerson({ name: '王小雨', phone: '13900139001' }));
  // Nobody has activated the other one.
  const known = people.put(newPerson({ name: '王小雨', email, role: 'pending' }));
  // The person has turned this off in the account that disappears; the choice must still hold in
  // the one that stays.
  people.change(phone.id, { collects_mistakes: false });
  const child = { parent_user_id: 'parent', relation: 'mother', created_at: 1 };
  const room = { classroom_id: 'math-club', created_at: 1 };
  // Both accounts get the same classroom and the same parent. A merge that only changed the owner
  // would leave two entries for one person in each place.
  for (const { id } of [phone, known]) {
    classroomMembers.put({ ...room, id, user_id: id, role: 'student', status: 'active' });
    parentBindings.put({ ...child, id, student_user_id: id, status: 'active' });
  }
  // A school opened only one of them.
  const profile = { id: 'opened', school_id: 'yunshan', status: 'active' };
  // This right belongs to the account with the address alone, and the merge must take it away,
  // although the profile itself stays.
  schoolProfiles.put({ ...profile, user_id: known.id, is_issuer: true });
  // With one of them they teach there.
  classroomMembers.change(phone.id, { role: 'teacher' });

  const me = service.as(await service.signIn(phone.id));
  await me.read('POST', '/phone-auth/bind-email/send', { email });
  const code = await service.codeFor(email);
  await me.read('POST', '/phone-auth/send-current-code');
  const own = { current_code: await service.codeFor(phone.phone) };
  const bound = await me.read('POST', '/phone-auth/bind-email', { email, code, ...own });
  const both = service.as(String(bound.session_ticket));
  // The address account was still pending; it takes over the role of the active one, and the
  // choice not to collect mistakes.
  expect(people.get(known.id)).toMatchObject({ role: 'user', collects_mistakes: false });
  const ROOM = '/learning/classrooms/math-club';
  // One account was a student in the room and the other a teacher. The single membership that
  // remains is that of the teacher.
  expect(await both.read('GET', ROOM)).toMatchObject({ current_user_role: 'teacher' });
  expect(schoolProfiles.get('opened')).toMatchObject({ user_id: known.id, is_issuer: false });
  // Leaving once must be enough. A second membership left over from the merge would still open the
  // room, and the next request would not get 404.
  await both.read('POST', `${ROOM}/leave`);
  expect((await both.send('GET', ROOM)).status).toBe(404);
  // The parent is still bound to the child, but by one entry instead of two.
  expect(parentBindings.all({ parent_user_id: 'parent', student_user_id: known.id })).toHaveLength(
    1,
  );
});

test('a person has one name, wherever it was changed last, and each name its picture', async () => {
  const [student, admin] = [
    service.as(await service.signIn('student')),
    service.as(await service.signIn('admin')),
  ];
  // Three different requests change the same name; the keys say from where, and appear in the
  // result when one of them fails.
  const rename = {
    'on a phone': () => student.read('PUT', '/people/me', { nickname: '子墨' }),
    'on a desk': () => student.read('POST', '/identity/profile', { name: '李墨' }),
    'by an administrator': () => admin.read('POST', '/people/student/update', { name: '李子墨' }),
  };
  const shown: Record<string, unknown> = {};
  const pictures = new Set();
  // The changes run one after the other, and the name is read back after each, always by the same
  // request.
  for (const [where, change] of Object.entries(rename)) {
    await change();
    const { nickname, profile_image_url } = await student.read('GET', '/people/me');
    shown[where] = nickname;
    // A set keeps equal addresses once, so it reaches three only if each new name also gives the
    // picture a new address.
    pictures.add(profile_image_url);
  }
  expect(shown).toEqual({
    'on a phone': '子墨',
    'on a desk': '李墨',
    'by an administrator': '李子墨',
  });
  // Pages keep what they have loaded from an address.
  expect(pictures.size).toBe(3);
});

test('a photo is kept until its person takes it away', async () => {
  const student = service.as(await service.signIn('student'));
  // Asks for the size of the stored picture itself; null means that there is none.
  const stored = () => service.platform.contents.sizeOf('picture:student');
  const save = (profile: object) => student.send('POST', '/identity/profile', profile);
  // The data behind the comma has eight characters, two of them padding, which makes 4 bytes. That
  // is the size expected below.
  await save({ profile_image_url: 'data:image/png;base64,iVBORw==' });
  // What the service gives out is an address, not the data that was sent. Sending it back with a
  // new name must leave the picture as it is.
  const { profile_image_url } = await student.read('GET', '/people/me');
  await save({ name: '李子墨', profile_image_url });
  // One request asks for the picture to be removed and has a field that is far too long. It is
  // refused as a whole, so the picture must not be gone.
  expect((await save({ profile_image_url: '', gender: '?'.repeat(5000) })).status).toBe(413);
  expect(stored()).toBe(4);
  // Choosing the default picture is the way to take the own one away.
  await save({ profile_image_url: '/static/tarnis-default-avatar.svg' });
  expect(stored()).toBeNull();
});

test('a phone shortens no bio that was written on the desk', async () => {
  const student = service.as(await service.signIn('student'));
  // Five characters repeated 30 times make 150, far more than the 60 that a phone may otherwise
  // save.
  const bio = '一直在学。'.repeat(30);
  await student.read('POST', '/identity/profile', { bio });
  const save = async (text: string) =>
    (await student.read('PUT', '/people/me', { bio: text })).bio as string;
  // The last character is replaced, so this is a real change of the same length. As the stored bio
  // has 150 characters, all 150 are kept.
  expect(await save(`${bio.slice(0, -1)}！`)).toHaveLength(bio.length);
  expect(await save('短')).toBe('短');
  // The order matters: the bio stored by now is a single character, so nothing long is left to
  // protect, and the same 150 characters are cut to 60.
  expect(await save(bio)).toHaveLength(60);
});
