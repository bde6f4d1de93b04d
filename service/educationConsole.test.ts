/*
 * Tests what a school's office does in its console: hours, blocked words, freezing, delegated
 * rights, moves between classes, graduation and imported lists. Most steps go through HTTP calls
 * as the principal and are then checked through the eyes of a student, teacher or parent;
 * `platform` is read or written directly for states that no call here produces. The service and
 * its data are shared by all tests, which run in order. That is why several of them unfreeze a
 * student or revoke a delegation at the end, and new people get addresses of their own.
 */
import { expect, it } from 'vitest';
import type { Json } from './base/http.ts';
import { openingOf } from './school/hours.ts';
import { moveGraduates } from './school/members.ts';
import { without } from './school/safety.ts';
import { agree, startService } from './testService.ts';

const service = await startService();
const { platform } = service;
const ROOT = '/learning/education';
const school_id = 'yunshan';
const principal = service.as(await service.signIn('principal'));
const student = service.as(await service.signIn('student'));
/** How a call ends. Its answer is read: the service waits for that when it closes. */
async function statusOf(call: Promise<Response>) {
  const response = await call;
  await response.text();
  return response.status;
}
/**
 * Asks the model as the student and keeps just the status: 200 for an answer, 403 where a word or
 * a freeze stands in the way.
 */
const ask = (text: string) =>
  statusOf(
    student.send('POST', '/tarnis/inference/runtime/chat/completions', {
      model: 'Tarnis-Standard-v1',
      messages: [{ role: 'user', content: text }],
    }),
  );

/**
 * Days count from Monday as 1, so 3 is the Wednesday on which most of the cases take place. A
 * `class_id` of null makes the rule one for the whole school.
 */
const rule = (class_id: string | null, days: number[], start: string, end: string) => ({
  class_id,
  timezone: 'Asia/Shanghai',
  schedule: { weekly: [{ days, time_ranges: [{ start, end }] }] },
});
const school = rule(null, [1, 2, 3, 4, 5], '08:00', '21:00');
/**
 * At 01:00Z it is 09:00 in Shanghai, within the school's hours. The class's own rule replaces
 * them, so the class has to wait until 12:00.
 */
const noon = rule('c', [3], '12:00', '13:00');
/**
 * The last minute belongs to the range: 15:59:30Z is 23:59:30 in Shanghai and still open.
 */
const always = rule('c', [1, 2, 3, 4, 5, 6, 7], '00:00', '23:59');
/**
 * 06:30Z is 07:30 in Paris, half an hour too early. By the clock of Shanghai it would be 14:30 and
 * open.
 */
const paris = { ...school, timezone: 'Europe/Paris' };
const holiday = { class_id: null, exception_date: '2026-12-24', type: 'closed' } as const;
/**
 * For the same date an opening outweighs a closure, whereupon the usual hours apply again.
 */
const open = { ...holiday, type: 'open' } as const;

// 2026-12-23 is a Wednesday.
it.each([
  ['no rule', '2026-12-23T18:00Z', [], [], 'open'],
  ['a holiday without a rule', '2026-12-24T04:00Z', [], [holiday], '2026-12-25 00:00'],
  ['within the hours', '2026-12-23T01:00Z', [school], [], 'open'],
  ['on a holiday that is none after all', '2026-12-24T04:00Z', [school], [holiday, open], 'open'],
  ['at night, before a holiday', '2026-12-23T14:00Z', [school], [holiday], '2026-12-25 08:00'],
  ["at the class's own hours alone", '2026-12-23T01:00Z', [school, noon], [], '2026-12-23 12:00'],
  ["in the day's last minute", '2026-12-23T15:59:30Z', [always], [], 'open'],
  ['by the clock of another place', '2026-12-23T06:30Z', [paris], [], '2026-12-23 08:00'],
])('%s', (_, at, rules, exceptions, expected) => {
  // Take the night before the holiday: 14:00Z is 22:00 in Shanghai, past the end at 21:00. The
  // 24th is closed, so the next opening is the 25th at 08:00.
  const { isOpen, next } = openingOf({ rules, exceptions }, Date.parse(at));
  expect(isOpen ? 'open' : `${next?.date} ${next?.time}`).toBe(expected);
});

it('a pattern that never ends holds nobody up', () => {
  // The nested repetition in the pattern can split forty letters in a vast number of ways, and the
  // "!" makes each of them fail. A plain backtracking match would not end in reasonable time.
  const text = `${'a'.repeat(40)}!`;
  // The text comes back unchanged, since the pattern does not fit it. What counts is that the call
  // returns at all.
  expect(without({ word: '(a+)+$', match_type: 'regex' }, [text], '*')).toEqual([text]);
  // Without a regex the plus signs stand for themselves, and upper and lower case are alike.
  expect(without({ word: 'C++', match_type: 'contains' }, ['学 c++ 吗'], '*')).toEqual(['学 * 吗']);
});

it('a student hears why a question is not answered, and the school hears of it', async () => {
  await principal.read('POST', `${ROOT}/sensitive-words`, {
    school_id,
    word: '代写作文',
    action: 'block',
  });
  // Whoever tries the words alerts nobody, and finds the trial in the record.
  const openAlerts = () => platform.safetyAlerts.count({ school_id, status: 'open' });
  // Counted beforehand, because the shared data may already hold alerts and entries; the trial
  // must add one entry and no alert.
  const [alerts, entries] = [openAlerts(), platform.auditEntries.count({ school_id })];
  const trial = { school_id, student_user_id: 'student', content: '代写作文' };
  await principal.read('POST', `${ROOT}/chat-audit/check`, trial);
  expect([openAlerts(), platform.auditEntries.count({ school_id })]).toEqual([alerts, entries + 1]);
  expect(await ask('帮我代写作文')).toBe(403);
  expect(await ask('你好')).toBe(200);
  const { items } = await principal.read<{ items: { id: string; title: string }[] }>(
    'GET',
    `${ROOT}/alerts?school_id=${school_id}&status=open&limit=50&offset=500`,
  );
  const alert = items.find(({ title }) => title === '代写作文')!;
  expect(alert).toMatchObject({ student_user_id: 'student', student_name: '李子墨' });
  await principal.read('POST', `${ROOT}/alerts/${alert.id}/handle`, {});

  const reason = '先自己练';
  const profile = () =>
    principal.read('GET', `${ROOT}/profiles?school_id=${school_id}&query=李子墨`);
  // Earlier releases had another name for it.
  const { id } = platform.schoolProfiles.find({ user_id: 'student', school_id })!;
  // Written straight into the store to get an old value that the freeze call below would not
  // write. It must be shown as it stands.
  platform.schoolProfiles.change(id, { reason: '原因' });
  expect(await profile()).toMatchObject({ items: [{ status_reason: '原因' }] });
  await principal.read('POST', `${ROOT}/profiles/student/freeze`, { school_id, reason });
  expect(await profile()).toMatchObject({ items: [{ status: 'frozen', status_reason: reason }] });
  expect(await student.read('GET', `${ROOT}/ai-access`)).toMatchObject({
    allowed: false,
    reason: 'manual_freeze',
  });
  // The question that passed before is refused now, so the freeze is the reason and not a word in
  // it.
  expect(await ask('你好')).toBe(403);
  await principal.read('POST', `${ROOT}/profiles/student/unfreeze`, { school_id });
  // The tests below need this student unfrozen again.
  expect(await ask('你好')).toBe(200);
});

it('a teacher does what was delegated, and nothing else', async () => {
  const teacher = service.as(await service.signIn('teacher'));
  const place = { school_id, school_class_id: 'yunshan-8-3' };
  // The order matters. With one new account allowed a month, the first one uses up the allowance
  // and the second is refused although its class is right. The third names no class and so falls
  // outside the delegation; the last two need rights that were not handed over.
  const attempts: [string, object][] = [
    [`${ROOT}/profiles/student/freeze`, { school_id }],
    [`${ROOT}/accounts`, { ...place, name: '甲', email: 'first@example.com' }],
    [`${ROOT}/accounts`, { ...place, name: '乙', email: 'second@example.com' }],
    [`${ROOT}/accounts`, { school_id, name: '丙', email: 'elsewhere@example.com' }],
    [`${ROOT}/profiles/student/graduate`, { school_id }],
    [`${ROOT}/sensitive-words`, { school_id, word: 'x' }],
  ];
  const tryAll = async () => {
    const results = [];
    for (const [path, body] of attempts)
      results.push(await statusOf(teacher.send('POST', path, body)));
    return results;
  };
  const lists = `?school_id=${school_id}`;
  // Shows that the teacher role alone allows none of this, so any later success comes from the
  // delegation.
  expect(await tryAll()).toEqual([403, 403, 403, 403, 403, 403]);

  // Next year, so that the delegation has not expired whenever the test runs.
  const year = new Date().getFullYear() + 1;
  const { id, expires_at } = await principal.read<Json>('POST', `${ROOT}/delegations`, {
    school_id,
    class_id: 'yunshan-8-3',
    delegatee_email: 'teacher@tarnis.local',
    permissions: ['freeze_student', 'create_student'],
    max_users_monthly: 1,
    expires_at: Date.UTC(year, 1, 28) / 1000,
  });
  // Months count from 0 in `Date.UTC`, so 1 is February. Midnight UTC on the 28th comes back as
  // the last second of that day in the +08:00 zone: the day named is included.
  expect(expires_at).toBe(Date.parse(`${year}-02-28T23:59:59+08:00`) / 1000);
  expect(await tryAll()).toEqual([200, 200, 403, 403, 403, 403]);
  // The console needs the class to choose from; what students wrote was not handed over.
  expect(await teacher.read('GET', `${ROOT}/organization/tree`)).toMatchObject({
    groups: [{ school: { id: school_id }, classes: [{ id: 'yunshan-8-3' }] }],
  });
  // An empty list, not a refusal: the teacher may ask but finds nothing.
  expect(await teacher.read('GET', `${ROOT}/chat-audit/logs${lists}`)).toMatchObject({ items: [] });

  // The attempts were real ones and have frozen the student.
  await principal.read('POST', `${ROOT}/profiles/student/unfreeze`, { school_id });
  await principal.read('POST', `${ROOT}/delegations/${id}/revoke`, {});
  expect(await tryAll()).toEqual([403, 403, 403, 403, 403, 403]);
});

it('a teacher who may move the students of one class finds the others to move them to', async () => {
  const teacher = service.as(await service.signIn('teacher'));
  const { id } = await principal.read<Json>('POST', `${ROOT}/delegations`, {
    school_id,
    class_id: 'yunshan-8-3',
    delegatee_email: 'teacher@tarnis.local',
    permissions: ['transfer_student'],
  });
  const tree = await teacher.read<{ groups: { classes: { id: string }[] }[] }>(
    'GET',
    `${ROOT}/organization/tree`,
  );
  // The delegation covers yunshan-8-3, yet yunshan-8-1 has to be in the tree, or there would be
  // nothing to choose as the goal of a move.
  expect(tree.groups[0].classes.map((one) => one.id)).toContain('yunshan-8-1');
  const move = (user_id: string, school_class_id: string) =>
    statusOf(teacher.send('POST', `${ROOT}/profiles`, { school_id, user_id, school_class_id }));
  expect(await move('bai-lu', 'yunshan-8-1')).toBe(200);
  // The right to move students out of the class is no right to fetch others into it.
  expect(await move('wei-shuran', 'yunshan-8-3')).toBe(403);
  // Left in force, the delegation would give the teacher more rights in the tests below.
  await principal.read('POST', `${ROOT}/delegations/${id}/revoke`, {});
});

it('who is on the list of a new class is shown there, while the class of last year still stands', async () => {
  const csv_text = 'name,email\n李子墨,student@tarnis.local';
  const next = '/learning/permissions/schools/yunshan/classes/yunshan-7-2';
  // Puts the student on the new class's list without taking them out of yunshan-8-3, so they are
  // in both for now.
  await principal.read('POST', `${next}/students/import/commit`, { csv_text });
  const parent = service.as(await service.signIn('parent'));
  // The school's list and the parent's report are read together, because both have to settle on
  // the same class.
  const shown = async () => [
    await principal.read('GET', `${ROOT}/profiles?school_id=${school_id}&query=李子墨`),
    await parent.read('GET', '/learning/family/children/student/report'),
  ];
  const leads = { class_id: 'yunshan-7-2', role: 'homeroom_teacher' };
  // Looks up who leads the new class instead of naming them, so the test follows the seeded data.
  const teacher = platform.people.get(platform.memberships.find(leads)!.user_id)!;
  expect(await shown()).toMatchObject([
    { items: [{ school_class_id: 'yunshan-7-2' }] },
    { homeroom_teacher_name: teacher.name },
  ]);
  // Moved back, they are in that class alone.
  const school_class_id = 'yunshan-8-3';
  await principal.read('POST', `${ROOT}/profiles`, {
    school_id,
    user_id: 'student',
    school_class_id,
  });
  expect(await shown()).toMatchObject([
    { items: [{ school_class_id }] },
    { homeroom_teacher_name: '陈雨桐' },
  ]);
});

it('who graduates is in no class any more, until the school takes it back', async () => {
  const [teacher, pupil] = await Promise.all(
    ['teacher', 'cui-ziang'].map(async (who) => service.as(await service.signIn(who))),
  );
  const { classroomMembers, classrooms, memberships, schoolProfiles } = platform;
  // Three views of one person: why the AI is open or closed to them, their roles at all schools,
  // and whether the teacher still gets at their mistakes. The roles are sorted, as the order of
  // the rows does not matter.
  const state = async () => {
    const { reason } = await pupil.read('GET', `${ROOT}/ai-access`);
    const mistakes = teacher.send('GET', '/corrections/teacher/students/cui-ziang/wrongbook');
    const places = memberships.all({ user_id: 'cui-ziang' }).map(({ role }) => role);
    return [reason, places.toSorted(), await statusOf(mistakes)];
  };
  const step = (name: string) =>
    principal.read('POST', `${ROOT}/profiles/cui-ziang/${name}`, { school_id });
  // The teacher's other classroom, which they came to by its code.
  const room = classrooms.get('yunshan-8-3')!;
  // This classroom belongs to no school class, so graduation would miss it if it looked only at
  // the class of the school.
  classrooms.put({ ...room, id: 'club', school_class_id: null, invite_code: 'CLUB22' });
  await pupil.read('POST', '/learning/classrooms/join', { invite_code: 'CLUB22' });
  expect(await state()).toEqual(['education_scope_ok', ['student', 'student'], 200]);
  await step('graduate');
  // Both student entries give way to a single "alumni", and the teacher loses access.
  expect(await state()).toEqual(['graduated', ['alumni'], 404]);
  expect(classroomMembers.count({ user_id: 'cui-ziang' })).toBe(0);
  // The next school decides for itself.
  const next = { id: 'next', user_id: 'cui-ziang', school_id: 'hewan', class_id: null };
  memberships.put({ ...next, role: 'student', status: 'active' });
  // The new school's entry opens the AI again, while the old school still counts them as alumni
  // and its teacher stays shut out.
  expect(await state()).toEqual(['education_scope_ok', ['alumni', 'student'], 404]);
  memberships.delete('next');
  await step('freeze');
  await step('unfreeze');
  // Unfreezing brings them back to the school but into no class: one student role instead of two,
  // and still 404 for the teacher.
  expect(await state()).toEqual(['education_scope_ok', ['student'], 404]);

  // An earlier release left graduates in their class.
  const place = { id: 'old', user_id: 'cui-ziang', school_id, class_id: 'yunshan-8-3' };
  // Builds the old state by hand: a class entry beside a profile that says "graduated".
  // `moveGraduates` has to bring this to the same result as the graduate call above.
  memberships.put({ ...place, role: 'student', status: 'active' });
  const { id } = schoolProfiles.find({ user_id: 'cui-ziang', school_id })!;
  schoolProfiles.change(id, { status: 'graduated' });
  moveGraduates(platform);
  expect(await state()).toEqual(['graduated', ['alumni'], 404]);
  // Whoever takes them into a class again has them as a pupil.
  await principal.read('POST', `${ROOT}/profiles`, {
    school_id,
    user_id: 'cui-ziang',
    school_class_id: 'yunshan-8-3',
  });
  // The second student role is the place in the class, and with it the teacher's access is back.
  expect(await state()).toEqual(['education_scope_ok', ['student', 'student'], 200]);
});

it('a list for the whole school puts nobody into a class', async () => {
  // The quotes keep the comma inside the name. The second row has neither address nor number and
  // must fail without holding up the first.
  const body = {
    school_id,
    csv_text: 'name,email,phone\n"Li, Wei",li-wei@example.com,\nNobody,,',
  };
  // The heading is not counted as a row, and rows with errors come first in the answer.
  expect(await principal.read('POST', `${ROOT}/accounts/import/commit`, body)).toMatchObject({
    summary: { row_count: 2, created_count: 1, error_count: 1 },
    items: [
      { name: 'Nobody', status: 'error' },
      { name: 'Li, Wei', status: 'created' },
    ],
  });
  const { items } = await principal.read<{ items: object[] }>(
    'GET',
    `${ROOT}/profiles?school_id=${school_id}&query=li-wei`,
  );
  expect(items).toMatchObject([{ user: { name: 'Li, Wei' }, school_class_id: null }]);
});

it('a list of the office names classes, and has the number of the family, which nobody signs in with', async () => {
  const known = platform.schoolClasses.get('yunshan-8-1')!;
  // Two classes of the same name make that name ambiguous. The row that uses it fails, and its
  // error lists both ids to choose from.
  for (const id of ['first', 'second'])
    platform.schoolClasses.put({ ...known, id, name: '九年级（8）班' });
  const send = (csv_text: string) =>
    principal.send('POST', `${ROOT}/accounts/import/commit`, { school_id, csv_text });
  // The list has a title above the headings, spaces and a star within them, and two columns for
  // notes. Classes are given by name or by id, and the last number is in the short form that
  // spreadsheets make of long ones.
  const answer = await send(`学生花名册,,,,,
姓 名,邮 箱*,班级,联系电话,备注,备注
吕安,lv.an@example.com,八年级（1）班,13900004001,住校,花生过敏
吕宁,lv.ning@example.com,yunshan-8-1,13900004001,,
吕远,lv.yuan@example.com,九年级（8）班,1.39E+10,,`);
  expect(await answer.json()).toMatchObject({
    summary: { created_count: 2, error_count: 1 },
    items: [{ errors: [expect.stringContaining('first、second')] }, {}, {}],
  });
  const { id: user_id, phone } = platform.people.find({ email: 'lv.an@example.com' })!;
  // Both siblings bring the same number, so it cannot be how one of them signs in. It is not
  // stored as their own.
  expect(phone).toBeFalsy();
  expect(platform.memberships.find({ user_id, class_id: known.id })).toBeDefined();
  // The two note columns are joined by a space.
  expect(platform.schoolProfiles.find({ user_id })).toMatchObject({ note: '住校 花生过敏' });

  // Without a column for the address no row could get an account, so the whole list is refused and
  // the answer names what it lacks.
  const unnamed = await send('姓名,联系电话\n吕安,13900004001');
  expect([unnamed.status, await unnamed.json()]).toMatchObject([
    400,
    { detail: expect.stringContaining('email') },
  ]);
});

it('a list asks the parents that it names, says who has no account, and brings back no ended link', async () => {
  const csv_text = [
    'name,email,parent_email',
    '安,an@example.com,parent@tarnis.local',
    '宁,ning@example.com,nobody@example.com',
  ].join('\n');
  const parent = service.as(await service.signIn('parent'));
  const childrenOf = async () =>
    (await parent.read<{ children: Json[] }>('GET', '/learning/family/me/children')).children;
  // The parent has children already, perhaps, so the test compares with this number instead of a
  // fixed one.
  const before = (await childrenOf()).length;
  const commit = () =>
    principal.read('POST', `${ROOT}/accounts/import/commit`, { school_id, csv_text });
  expect(await commit()).toMatchObject({
    summary: { created_count: 2, error_count: 0 },
    items: [{ name: '宁', errors: [expect.stringContaining('nobody@')] }, { errors: [] }],
  });
  // The same list again must neither link the child nor ask the parent twice; the count of notices
  // below proves the latter after three runs.
  await commit();
  // The address may be a mistyped one.
  expect(await childrenOf()).toHaveLength(before);
  // The link takes effect only when the parent agrees.
  agree(platform, 'parent');
  await commit();
  expect((await childrenOf()).slice(before)).toMatchObject([{ name: '安' }]);
  expect(platform.notices.count({ owner: 'parent', category: 'child' })).toBe(1);

  const { id } = platform.people.find({ email: 'an@example.com' })!;
  const parents = `/learning/education/students/${id}/parent`;
  await principal.read('DELETE', `${parents}/parent`);
  // The school has ended the link, and an old list that still names the parent must not renew it,
  // even if the parent then agrees to whatever is open.
  await commit();
  const form = { parent_email: 'parent@tarnis.local' };
  // Inviting the parent again without a relation is refused. The same form with a relation passes
  // below, and the child is back once the parent agrees.
  expect((await principal.send('POST', `${parents}/invite`, form)).status).toBe(409);
  agree(platform, 'parent');
  expect(await childrenOf()).toHaveLength(before);
  await principal.read('POST', `${parents}/invite`, { ...form, relation: 'mother' });
  agree(platform, 'parent');
  expect(await childrenOf()).toHaveLength(before + 1);
});
