/*
 * Checks who may do what in schools, classes and accounts, by sending requests to a running
 * service and comparing status codes, bodies and stored records. One service is started for all
 * tests here and four people sign in before the first, so what a test leaves behind is still there
 * for the next. Some tests therefore put memberships back, and the later ones about lists and logs
 * have to hold beside the records of earlier ones. Where a request can't show enough, the tests
 * read or write the platform directly.
 */
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { snapshotOf } from './school/rights.ts';
import { startService } from './testService.ts';

const service = await startService();
const { platform } = service;
const as = async (person: string) => service.as(await service.signIn(person));
const [admin, principal, teacher, student] = [
  await as('admin'),
  await as('principal'),
  await as('teacher'),
  await as('student'),
];
const SCHOOLS = '/learning/permissions/schools';
const school = `${SCHOOLS}/yunshan`;
const inClass = `${school}/classes/yunshan-8-3`;
/**
 * Takes the request while it is still a promise, so that a refusal can be compared as a plain
 * number. The tests use send where the status matters and read where the body does.
 */
const statusOf = async (call: Promise<Response>) => (await call).status;

// A row holds the person, the action, what is added to the question, whether it is allowed, and
// the key of the explanation that has to say so. The key matters as much as the result:
// 'class.manage' fails by class_role in a class the teacher doesn't lead, but by class_scope when
// no class is named.
test.each([
  ['principal', 'school.member.manage', {}, true, 'school_role'],
  ['principal', 'school.view', { school_id: 'hewan' }, false, 'school_role'],
  ['teacher', 'class.manage', { class_id: 'yunshan-8-3' }, true, 'class_role'],
  ['teacher', 'class.manage', { class_id: 'yunshan-8-1' }, false, 'class_role'],
  ['teacher', 'class.manage', {}, false, 'class_scope'],
  ['student', 'class.view', { class_id: 'yunshan-8-1' }, false, 'class_role'],
  ['student', 'student.report.view', { student_user_id: 'student' }, true, 'student_self'],
  [
    'teacher',
    'student.report.view',
    { class_id: 'yunshan-8-3', student_user_id: 'student' },
    true,
    'class_role',
  ],
  [
    'teacher',
    'student.report.view',
    { class_id: 'yunshan-8-3', student_user_id: 'parent' },
    false,
    'class_role',
  ],
  [
    'parent',
    'student.report.view',
    { student_user_id: 'student@tarnis.local' },
    true,
    'parent_binding',
  ],
  ['parent', 'student.report.export', { student_user_id: 'student' }, false, 'student_self'],
  ['waiting', 'personal.chat.use', {}, false, 'account'],
  ['admin', 'school.manage', {}, true, 'system_admin'],
])('%s, %s, %j: %s by %s', async (user_id, action, scope, allowed, key) => {
  // The scope is spread last, so a row may replace the school: the second one asks about hewan
  // instead of yunshan.
  const question = { user_id, action, school_id: 'yunshan', ...scope };
  const answer = await admin.read('POST', '/learning/permissions/simulate', question);
  const status = allowed ? 'pass' : 'fail';
  // arrayContaining lets other explanations stand beside these in any order. The named one and the
  // final decision must both carry the expected status.
  expect(answer).toMatchObject({
    allowed,
    explanations: expect.arrayContaining([
      expect.objectContaining({ key, status }),
      { key: 'final_decision', status },
    ]),
  });
});

// The principal's own school takes the class form from its leader alone, yet even the leader may
// not delete the school. Listing is different: a student gets an empty list and no refusal.
test('a school is run by those who lead it, and by nobody of another one', async () => {
  const form = { name: '九年级（9）班' };
  expect(await statusOf(student.send('POST', `${school}/classes`, form))).toBe(403);
  expect(await statusOf(principal.send('POST', `${SCHOOLS}/hewan/classes`, form))).toBe(403);
  expect(await statusOf(principal.send('DELETE', school))).toBe(403);
  expect(await student.read('GET', SCHOOLS)).toMatchObject({ groups: [] });
  expect(await principal.read('GET', SCHOOLS)).toMatchObject({
    groups: [{ school: { id: 'yunshan' } }],
  });
  // A class of one school can't be reached by the address of another.
  expect(await statusOf(admin.send('DELETE', `${SCHOOLS}/hewan/classes/yunshan-8-3`))).toBe(404);
  // Nor does a homeroom teacher appoint others.
  const member = { user_id: 'parent', role: 'homeroom_teacher' };
  expect(await statusOf(teacher.send('POST', `${inClass}/members`, member))).toBe(403);
});

test('the only principal does not give up the school by a slip of the hand', async () => {
  // The null class_id picks the place in the school itself, as one person may also have places in
  // classes.
  const place = platform.memberships.find({ user_id: 'principal', class_id: null })!;
  const own = `${school}/members/${place.id}`;
  // Adding somebody who is already a member is another way to change their place, so it needs the
  // same guard as PATCH.
  const take = (form: Json) =>
    principal.send('POST', `${school}/members`, { user_id: 'principal', ...form });
  // Four ways to lose the last principal: a lower role by PATCH, a lower role by adding again, the
  // same role but disabled, and removal. They run one after the other, and each has to be refused
  // for the next to start from the same state.
  const tries = async () => [
    await statusOf(principal.send('PATCH', own, { role: 'staff' })),
    await statusOf(take({ role: 'staff' })),
    await statusOf(take({ role: 'principal', status: 'disabled' })),
    await statusOf(principal.send('DELETE', own)),
  ];
  expect(await tries()).toEqual([409, 409, 409, 409]);
  // The copy keeps the role and the school, so there are now two principals, and the change that
  // was refused before goes through.
  const second = { ...place, id: 'second', user_id: 'wu' };
  platform.memberships.put(second);
  expect(await statusOf(principal.send('PATCH', own, { role: 'campus_director' }))).toBe(200);
  // Writes back the record found at the start, since later tests act as the principal, and takes
  // the second one away again.
  platform.memberships.put(place);
  platform.memberships.delete(second.id);
});

test('a school is found by the name of anybody in it', async () => {
  // The names are Chinese, so they have to be encoded before they can stand in an address.
  const find = (query: string) =>
    admin.read<{ groups: { school: Json }[] }>(
      'GET',
      `${SCHOOLS}?query=${encodeURIComponent(query)}`,
    );
  const { groups } = await find('李子墨');
  expect(groups.map((group) => group.school.id)).toEqual(['yunshan']);
  // A name that nobody has gives an empty list, not an error.
  expect((await find('没有这个人')).groups).toEqual([]);
});

// Follows one account through its life: made by the principal, used with its first password,
// refused as a duplicate, disabled, and given another address. Each step needs the user id or the
// session of an earlier one.
test('a new account signs in with the password that is shown once, and has to choose its own', async () => {
  const email = 'new.pupil@tarnis.local';
  const form = { email, name: '新同学', school_id: 'yunshan', school_class_id: 'yunshan-8-3' };
  const answer = await principal.read<{ initial_password: string; user: { id: string } }>(
    'POST',
    '/learning/education/accounts',
    form,
  );
  const { initial_password: password, user } = answer;
  // Goes through the real login with a captcha instead of signIn, because it is the returned
  // password that has to be proved.
  const login = { email, password, ...(await service.captcha()) };
  const session = await service
    .as('')
    .read<{ session_ticket: string }>('POST', '/identity/session', login);
  const state = await service.as(session.session_ticket).read('GET', '/learning/education/me');
  expect(state).toMatchObject({
    profiles: [{ school_class_id: 'yunshan-8-3', force_password_change: true }],
  });
  // The same form without a key counts as a second account for a taken address, unlike the
  // repeated request with a key in the next test.
  expect(await statusOf(principal.send('POST', '/learning/education/accounts', form))).toBe(409);

  const path = `/learning/education/accounts/${user.id}/login-status`;
  await principal.read('POST', path, { school_id: 'yunshan', enabled: false });
  // The session was opened before the account was disabled. The 401 shows that disabling also ends
  // sessions that are already open, not just new logins.
  const me = service.as(session.session_ticket);
  expect(await statusOf(me.send('GET', '/identity/me'))).toBe(401);

  // A slip in the address is put right where the school looks after its students.
  const put = (login_account: string) =>
    statusOf(
      principal.send('POST', '/learning/education/profiles', {
        school_id: 'yunshan',
        user_id: user.id,
        login_account,
      }),
    );
  // The first address belongs to another student and is refused, the second is free. The order
  // matters: the stored address compared below must be the one from the second call.
  const answers = [await put('student@tarnis.local'), await put('right.pupil@tarnis.local')];
  expect([...answers, platform.people.get(user.id)?.email]).toEqual([
    409,
    200,
    'right.pupil@tarnis.local',
  ]);
});

// The key in the form marks a repeated request. As long as the person has not used the account,
// asking again returns the same user with a password; afterwards it is a conflict.
test('an account whose answer got lost is asked for again, until its person has been there', async () => {
  const path = '/learning/education/accounts';
  const form = { email: 'lost@tarnis.local', name: '新同学', school_id: 'yunshan', key: 'k1' };
  const first = await principal.read<{ user: { id: string } }>('POST', path, form);
  const again = await principal.read<Json>('POST', path, form);
  expect(again).toEqual({ user: first.user, initial_password: expect.any(String) });
  // One request in the person's own name is enough to count as having been there.
  await (await as(first.user.id)).read('GET', '/identity/me');
  expect(await statusOf(principal.send('POST', path, form))).toBe(409);
});

test('nobody takes over an account by adding its person to their school', async () => {
  // Both people have accounts that this school did not make, so a place in the school must not
  // give its principal power over their address, password or login.
  for (const user_id of ['admin', 'phone']) {
    await principal.read('POST', `${school}/members`, { user_id, role: 'student' });
    const [school_id, login_account] = ['yunshan', 'mine@tarnis.local'];
    const place = {
      school_id,
      class_id: null,
      user_id,
      role: 'student',
      status: 'active',
    } as const;
    // The place is stored as active directly, so that the refusals below can't be put down to a
    // membership that is not yet in force.
    platform.memberships.put({ id: user_id, ...place });
    const profile = { school_id, user_id, login_account };
    const saved = principal.send('POST', '/learning/education/profiles', profile);
    expect(await statusOf(saved)).toBe(403);
    const account = `/learning/education/accounts/${user_id}`;
    const form = { school_id: 'yunshan', enabled: false };
    expect(await statusOf(principal.send('POST', `${account}/reset-password`, form))).toBe(403);
    expect(await statusOf(principal.send('POST', `${account}/login-status`, form))).toBe(403);
    // The record was stored under the user's id, so that id removes it.
    platform.memberships.delete(user_id);
  }
});

test('an account that is enabled again has its places again', async () => {
  const path = '/learning/education/accounts/yin-shuhang/login-status';
  await principal.read('POST', path, { school_id: 'yunshan', enabled: true });
  // The question names the class but no school.
  const question = { user_id: 'yin-shuhang', class_id: 'yunshan-9-1', action: 'class.view' };
  const answer = await admin.read('POST', '/learning/permissions/simulate', question);
  expect(answer.allowed).toBe(true);
});

test('the schools come without their students, who are read school by school and class by class', async () => {
  const { groups } = await principal.read<{ groups: { members: Json[] }[] }>('GET', SCHOOLS);
  // A set of roles is enough here, as the test asks which roles occur and not how often.
  const rolesIn = (members: Json[]) => new Set(members.map(({ role }) => role));
  expect(rolesIn(groups[0].members)).not.toContain('student');
  // The same two rules are tried on the school and on the class: the principal finds students
  // among the members, and a student may not read the list at all.
  for (const circle of [school, inClass]) {
    const { items } = await principal.read<{ items: Json[] }>('GET', `${circle}/members`);
    expect(rolesIn(items)).toContain('student');
    expect(await statusOf(student.send('GET', `${circle}/members`))).toBe(403);
  }
});

test('who leaves a school keeps no right in its classes', async () => {
  const { groups } = await admin.read<{ groups: { members: Json[] }[] }>('GET', SCHOOLS);
  // The test of the only principal also gives wu a place for a while. It has to remove that
  // record, or this search could find it instead of wu's own.
  const place = groups[0].members.find(({ user_id }) => user_id === 'wu');
  const delegation = { school_id: 'yunshan', delegatee_email: 'wu@tarnis.local' };
  const permissions = ['create_student'];
  await admin.read('POST', '/learning/education/delegations', { ...delegation, permissions });
  const wu = platform.people.get('wu')!;
  // Makes sure that the delegation exists first; otherwise the empty list at the end would prove
  // nothing.
  expect(snapshotOf(platform, wu).delegations).toHaveLength(1);
  // Just the place in the school is deleted. That the classes and delegations are empty afterwards
  // shows that they go with it.
  await admin.read('DELETE', `${school}/members/${String(place?.id)}`);
  expect(snapshotOf(platform, wu)).toMatchObject({ schools: [], classes: [], delegations: [] });
});

// The homeroom teacher can be set in two ways, on the class or by adding a member with that role,
// and both must give the same answer in the list of schools. Read anew after each step, the leader
// goes from xu to nobody, to he, and back to xu.
test('a class has the homeroom teacher that its members say, and another one in their place', async () => {
  const path = `${school}/classes/yunshan-8-1`;
  const leader = async () => {
    const { groups } = await principal.read<{ groups: { classes: Json[] }[] }>('GET', SCHOOLS);
    return groups[0].classes.find(({ id }) => id === 'yunshan-8-1')?.homeroom_teacher_id;
  };
  expect(await leader()).toBe('xu');
  const appoint = (homeroom_teacher_id: string | null) =>
    principal.read('PATCH', path, { homeroom_teacher_id });
  await appoint(null);
  expect(await leader()).toBeNull();
  await principal.read('POST', `${path}/members`, { user_id: 'he', role: 'homeroom_teacher' });
  expect(await leader()).toBe('he');
  await appoint('xu');
  expect(await leader()).toBe('xu');
  // Whoever is replaced loses the place in the class altogether and doesn't stay on with another
  // role.
  expect(platform.memberships.find({ class_id: 'yunshan-8-1', user_id: 'he' })).toBeUndefined();
});

const LIST = `\uFEFFStudent No,Name,E-mail,Phone,School Class ID,Parent E-mail
1,高明远,gao@tarnis.local,13900000121,yunshan-8-1,ma@tarnis.local
2,石语,shi＠tarnis.local,,,
3,周安东,GAO@tarnis.local,,,
4,"Xu, Martin",xu.martin@tarnis.local,,,
5,童一鸣,tong@tarnis.local,,八年级1班,
6,陶子,tao@tarnis.local,1.39E+10,,
,,,,,
7,Chen, Grace,chen@tarnis.local,,,
8,李子墨,student@tarnis.local,,,`;

test('a list brings in every row that is right, and says what is wrong with each other one', async () => {
  const before = platform.people.count();
  // Preview and commit get the same text, so that the two answers can be compared.
  const read = (step: string) =>
    principal.read<{ rows: Json[] }>('POST', `${inClass}/students/import/${step}`, {
      csv_text: LIST,
    });
  const preview = await read('preview');
  // The preview must not have stored anybody.
  expect(platform.people.count()).toBe(before);
  // 2 new, 1 known and 5 wrong make 8 of the 9 lines below the titles; the blank one is in no
  // count.
  expect(preview).toMatchObject({ created_count: 2, updated_count: 1, error_count: 5 });
  const mistakes = preview.rows.filter(({ status }) => status === 'error');
  expect(mistakes.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^第 3 行：.*半角/),
    expect.stringMatching(/^第 4 行：.*第 2 行重复/),
    expect.stringMatching(/^第 6 行：.*yunshan-8-1/),
    expect.stringMatching(/^第 7 行：手机号不完整/),
    expect.stringMatching(/^第 9 行：.*7 格，应为 6 格/),
  ]);

  // The commit goes through although five rows are wrong: those are left out and the right ones
  // stored.
  await read('commit');
  const person = platform.people.find({ email: 'gao@tarnis.local' })!;
  expect(person).toMatchObject({ password: null, phone: '13900000121' });
  // The list was sent to yunshan-8-3, but the class in the row decides where the student goes.
  expect(platform.memberships.find({ class_id: 'yunshan-8-1', user_id: person.id })).toBeDefined();
  // The two new students are known now, so with the old one they make 3 updates and no creation.
  expect(await read('preview')).toMatchObject({ created_count: 0, updated_count: 3 });
});

// Own and other are the last digits of the numbers in two columns that share one title. Two
// different numbers leave the phone empty, equal ones count once, and an empty second column
// doesn't matter.
test.each([
  ['of two numbers on a list one is the family’s, and nobody signs in with it', '1', '2', ''],
  ['a number in a merged cell is one', '3', '3', '13900000133'],
  ['a merged title may have an empty column below it', '4', '', '13900000134'],
])('%s', async (_, own, other, phone) => {
  const email = `merged-${own}@pupils.local`;
  // '3' becomes 13900000133, while an empty end stays an empty cell instead of turning into a
  // number that is one digit short.
  const numbers = [own, other].map((end) => end && `1390000013${end}`);
  const csv_text = `姓名,邮箱,手机号,手机号\n甲,${email},${numbers.join(',')}`;
  await principal.read('POST', `${inClass}/students/import/commit`, { csv_text });
  expect(platform.people.find({ email })).toMatchObject({ name: '甲', phone });
});

test('a student is found by the whole address among many that end alike', async () => {
  // Gives 311@ down to 11@, which all contain the address that is searched for, as does merged-1@
  // from the test before. The wanted one is imported last, behind the others.
  const emails = Array.from({ length: 31 }, (_, place) => `${31 - place}1@pupils.local`);
  const csv_text = ['name,email', ...[...emails, '1@pupils.local'].map((to) => `生,${to}`)].join(
    '\n',
  );
  await principal.read('POST', `${inClass}/students/import/commit`, { csv_text });
  const { users } = await principal.read<{ users: Json[] }>(
    'GET',
    '/people/search?page=1&query=1@pupils.local',
  );
  // An array has to match in length too, so the whole address must leave exactly one person.
  expect(users).toMatchObject([{ email: '1@pupils.local' }]);
});

test('every change is on record, under the name of who made it', async () => {
  const campus = await principal.read('POST', `${school}/campuses`, { name: '南校区' });
  await principal.read('DELETE', `${school}/campuses/${String(campus.id)}`);
  const logs = '/learning/permissions/audit-logs?school_id=yunshan';
  const { items } = await principal.read<{ items: Json[] }>('GET', logs);
  // Earlier tests have filled the log, so just the two newest entries are compared, the removal
  // before the adding. The removal still has to show the name of a campus that is gone.
  expect(items.slice(0, 2)).toMatchObject(
    ['删除校区', '添加校区'].map((action) => ({
      action,
      actor_name: '周明德',
      resource_name: '南校区',
    })),
  );
  expect(await statusOf(teacher.send('GET', logs))).toBe(403);
});
