/*
 * Plays through how the school hewan takes in people, moves them and lets them go, and checks what
 * it may do at each step. Requests go through the service as a signed-in person, while the
 * platform beneath it is used to set up places and to look at what was stored. Adding somebody
 * from elsewhere leaves an invitation, which reaches them as a notice, and only their acceptance
 * gives them a place. Each test begins with the same school, so none depends on what another left
 * behind.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { mayManage, roleIn } from './school/classrooms.ts';
import { moveInvited } from './school/invitations.ts';
import { snapshotOf } from './school/rights.ts';
import { agree, startService } from './testService.ts';

// A school has power over its own people only: who they are, they say themselves.

const service = await startService();
/**
 * The same data that the service works on: what is put here counts for the next request.
 */
const { platform } = service;
const as = async (person: string) => service.as(await service.signIn(person));
const SCHOOL = '/learning/permissions/schools/hewan';
const CLASS = `${SCHOOL}/classes/hewan-7-1`;
const ROOM = '/learning/classrooms/hewan-room';
/**
 * An active place in the school itself. A null class_id tells it from a place in one of its
 * classes, which is a record of its own.
 */
const place = { school_id: 'hewan', class_id: null, status: 'active' } as const;

// The reset has to come first, since the records below are copied from people and classrooms that
// it brings back.
beforeEach(async () => {
  await service.as('').read('POST', '/tarnis/control/reset');
  const { people, memberships, schoolClasses, classrooms } = platform;
  const schoolClass = { school_id: 'hewan', grade: '', campus_id: null, grade_department_id: null };
  schoolClasses.put({ ...schoolClass, id: 'hewan-7-1', name: '七年级（1）班', status: 'active' });
  for (const [id, role] of [
    ['head', 'principal'],
    ['lead', 'staff'],
    ['colleague', 'staff'],
  ]) {
    // Copies of newcomer that differ in id, address and name, so that each can sign in under their
    // own id.
    people.put({ ...people.get('newcomer')!, id, email: `${id}@hewan.example`, name: id });
    memberships.put({ ...place, id: `${id}-place`, user_id: id, role });
  }
  // lead now holds two places, one as staff of the school and one as homeroom teacher of the
  // class.
  const led = { ...place, class_id: 'hewan-7-1', user_id: 'lead', role: 'homeroom_teacher' };
  memberships.put({ ...led, id: 'lead-class' });
  // The classroom belongs to lead and is tied to the class, so rights in it can come from either
  // side.
  classrooms.put({
    ...classrooms.get('yunshan-8-3')!,
    id: 'hewan-room',
    owner_id: 'lead',
    school_id: 'hewan',
    school_class_id: 'hewan-7-1',
    invite_code: 'HEWAN1',
  });
});

const notices = async (who: string) =>
  (await (await as(who)).read<{ notifications: Json[] }>('GET', '/learning/notifications/me'))
    .notifications;
/**
 * The ids of the invitations that somebody still has to answer. Notices without one are left out.
 */
const asked = async (who: string) =>
  (await notices(who)).flatMap(({ invitation_id }) => (invitation_id ? [`${invitation_id}`] : []));

/**
 * The address is that of an existing pupil of another school, so the import meets a known person
 * instead of opening an account.
 */
const csv_text = 'name,email\n李子墨,student@tarnis.local';
const row = { csv_text: '姓名,邮箱\n李子墨,student@tarnis.local' };
// Each row is a different way in, by single members or by lists, into school, class or classroom.
// None may be a way round the pupil's consent.
test.each([
  ['head', `${SCHOOL}/members`, { user_id: 'student', role: 'student' }],
  ['head', `${SCHOOL}/members`, { user_id: 'student', role: 'student', status: 'disabled' }],
  ['head', `${CLASS}/members`, { user_id: 'student', role: 'student' }],
  ['lead', `${CLASS}/members`, { email: 'student@tarnis.local', role: 'student' }],
  ['lead', `${CLASS}/students/import/commit`, { csv_text }],
  ['head', '/learning/education/accounts/import/commit', { school_id: 'hewan', csv_text }],
  ['lead', `${ROOM}/members`, { user_id: 'student', role: 'student' }],
  ['lead', `${ROOM}/students/import/commit`, row],
] as const)(
  '%s adds a pupil of elsewhere by %s %j, and has no right until they agree',
  async (who, path, body) => {
    const { memberships, parentBindings, people, schoolProfiles } = platform;
    const actor = await as(who);
    // Taken before the request, to show afterwards that neither places nor profiles have changed.
    const before = [
      memberships.all({ user_id: 'student' }),
      schoolProfiles.all({ user_id: 'student' }),
    ];
    // A copy, because a job_id may be added and the rows of the table are shared constants.
    const form: Json = { ...body };
    // The import into a classroom commits a job that its preview has made. The other paths take
    // the form as it is.
    if (path.startsWith(`${ROOM}/students`)) {
      const { job } = await actor.read<{ job: Json }>(
        'POST',
        `${ROOM}/students/import/preview`,
        body,
      );
      form.job_id = job.id;
    }
    await actor.read('POST', path, form);
    expect([
      memberships.all({ user_id: 'student' }),
      schoolProfiles.all({ user_id: 'student' }),
    ]).toEqual(before);

    // What a school may do with its own pupils: read their mistakes, freeze the profile, reset the
    // password, part them from a parent.
    const ways = [
      ['GET', '/corrections/teacher/students/student/wrongbook'],
      ['POST', '/learning/education/profiles/student/freeze', { school_id: 'hewan' }],
      ['POST', '/learning/education/accounts/student/reset-password', { school_id: 'hewan' }],
      ['DELETE', '/learning/education/students/student/parent/parent'],
    ] as const;
    for (const [method, way, given] of ways) {
      // The path stands beside the result, so that a failure names the request that got through.
      expect([way, (await actor.send(method, way, given)).ok]).toEqual([way, false]);
    }
    // The last of these requests would have ended this binding.
    expect(parentBindings.find({ student_user_id: 'student' })?.status).toBe('active');
    const state = await (await as('student')).read('GET', '/learning/education/ai-access');
    expect(state).toMatchObject({ profile: { school_id: 'yunshan' } });

    const [invitation] = await asked('student');
    // An invitation can be answered only by the one it is meant for. To others it doesn't seem to
    // exist.
    const stranger = await as('parent');
    expect((await stranger.send('POST', `/learning/invitations/${invitation}/accept`)).status).toBe(
      404,
    );
    const student = await as('student');
    await student.read('POST', `/learning/invitations/${invitation}/accept`);
    const room = platform.classrooms.get('hewan-room')!;
    // Agreeing leaves a place in school or class for most rows, but only a role in the room for
    // those that went to the classroom. Either one will do.
    const isThere =
      !!memberships.find({ school_id: 'hewan', user_id: 'student' }) ||
      roleIn(platform, people.get('student')!, room) === 'student';
    expect([isThere, await asked('student')]).toEqual([true, []]);
  },
);

test('the parent whom a list names is asked once the pupil has agreed, and sees nothing before', async () => {
  // The list writes the parent's address with a capital letter and the account has a small one,
  // yet they must be matched.
  const csv_text = 'name,email,parent_email\n李子墨,student@tarnis.local,Newcomer@tarnis.local';
  const { email } = platform.people.change('newcomer', { email: 'newcomer@tarnis.local' });
  await (await as('lead')).read('POST', `${CLASS}/students/import/commit`, { csv_text });
  expect(await asked('newcomer')).toEqual([]);
  agree(platform, 'student');
  const parent = await as('newcomer');
  const children = () => parent.read('GET', '/learning/family/me/children');
  // The pupil has agreed by now, but the parent hasn't, so there is still no child to see.
  expect([email, await children()]).toMatchObject(['newcomer@tarnis.local', { count: 0 }]);
  const [invitation] = await asked('newcomer');
  const answer = await parent.read('POST', `/learning/invitations/${invitation}/accept`);
  expect([answer, await children()]).toMatchObject([{ role: 'parent' }, { count: 1 }]);
});

test('a colleague has no parents by whom others read how they learn', async () => {
  const taught = {
    ...place,
    class_id: 'hewan-7-1',
    user_id: 'colleague',
    role: 'assistant_teacher',
  };
  // A pupil's parent could be invited by lead. This makes colleague a member of the same class,
  // but one who teaches there.
  platform.memberships.put({ ...taught, id: 'colleague-class' });
  const invite = async (who: string) =>
    (
      await (
        await as(who)
      ).send('POST', '/learning/education/students/colleague/parent/invite', {
        parent_email: 'parent@tarnis.local',
        relation: 'other',
      })
    ).status;
  expect([await invite('lead'), await invite('head')]).toEqual([404, 404]);
});

test('nobody from elsewhere, and no pupil, is made a homeroom teacher', async () => {
  const form = { name: '七年级（1）班', homeroom_teacher_id: 'student' };
  const appoint = async () => (await (await as('head')).send('PATCH', CLASS, form)).status;
  expect(await appoint()).toBe(409);
  // The first attempt was with somebody from elsewhere. Now the same person belongs to the school,
  // but as a pupil, which is no better.
  platform.memberships.put({ ...place, id: 'pupil', user_id: 'student', role: 'student' });
  expect(await appoint()).toBe(409);
});

test('whose place in the school is closed has no rights in its classes either', async () => {
  const head = await as('head');
  // The request closes only the place in the school, though lead is also homeroom teacher of the
  // class and owner of the room.
  const lead = { user_id: 'lead', role: 'staff', status: 'disabled' };
  await head.read('POST', `${SCHOOL}/members`, lead);
  expect((await (await as('lead')).send('GET', ROOM)).status).toBe(404);
});

test('a colleague stays what they are until they agree to be a pupil, also after declining', async () => {
  const room = platform.classrooms.get('hewan-room')!;
  const colleague = platform.people.get('colleague')!;
  const [head, lead] = [await as('head'), await as('lead')];
  await lead.read('POST', `${ROOM}/members`, { user_id: 'colleague', role: 'teacher' });
  agree(platform, 'colleague');
  const inRoom = () => roleIn(platform, colleague, room);
  // Finds only an active place in the school itself, because place has a null class_id.
  const inSchool = () => platform.memberships.find({ ...place, user_id: 'colleague' })?.role;
  expect(inRoom()).toBe('teacher');

  // Who runs a class makes no pupils of the staff.
  const pupil = { user_id: 'colleague', role: 'student' };
  expect((await lead.send('POST', `${CLASS}/members`, pupil)).status).toBe(403);
  // This and the next request each leave a question open, one for the room and one for the school.
  await lead.read('POST', `${ROOM}/members`, pupil);
  await head.read('PATCH', `${SCHOOL}/members/colleague-place`, { role: 'student' });
  const { items } = await head.read<{ items: Json[] }>('GET', `${SCHOOL}/members`);
  // The list shows the role that still holds, and beside it the one that was asked for.
  expect(items.filter(({ user_id }) => user_id === 'colleague')).toMatchObject([
    { role: 'staff', asked_role: 'student' },
  ]);
  for (const id of await asked('colleague')) {
    // Checked before each answer, so declining the first question must not change anything while
    // the second is open.
    expect([inRoom(), inSchool()]).toEqual(['teacher', 'staff']);
    await (await as('colleague')).read('POST', `/learning/invitations/${id}/decline`);
  }
  expect([inRoom(), inSchool(), await asked('colleague')]).toEqual(['teacher', 'staff', []]);

  await head.read('PATCH', `${SCHOOL}/members/colleague-place`, { role: 'student' });
  agree(platform, 'colleague');
  // Only the school has asked this time, but becoming its pupil also ends the role of teacher in
  // the room.
  expect([inRoom(), inSchool()]).toEqual([null, 'student']);
});

test('a teacher asks the pupils of others and former ones, and who runs the school moves them', async () => {
  const { memberships, people, schoolClasses, schoolProfiles } = platform;
  for (const id of ['hewan-7-2', 'hewan-7-3'])
    schoolClasses.put({ ...schoolClasses.get('hewan-7-1')!, id });
  // With this, lead teaches in hewan-7-3 as well, but has no place in hewan-7-2.
  const helps = { class_id: 'hewan-7-3', user_id: 'lead', role: 'assistant_teacher' };
  memberships.put({ ...place, ...helps, id: 'lead-second-class' });
  people.put({ ...people.get('newcomer')!, id: 'pupil', email: 'pupil@hewan.example' });
  const own = { user_id: 'pupil', school_id: 'hewan', is_issuer: true, status: 'active' };
  schoolProfiles.put({ ...own, id: 'pupil-profile' });
  const form = { user_id: 'pupil', role: 'student' };
  const addedBy = async (who: string) =>
    (await (await as(who)).read('POST', `${CLASS}/members`, form)).status;
  // A pupil without a class, or in a class where lead teaches, is added at once. A former pupil
  // and one of hewan-7-2 have to be asked.
  for (const [role, class_id, status] of [
    ['student', null, 'active'],
    ['student', 'hewan-7-3', 'active'],
    ['alumni', null, 'waiting'],
    ['student', 'hewan-7-2', 'waiting'],
  ] as const) {
    // Each case needs a fresh place, since the request of the case before may have changed it.
    memberships.deleteAll({ user_id: 'pupil' });
    memberships.put({ ...place, ...form, id: 'pupil-place', role, class_id });
    expect([role, class_id, await addedBy('lead')]).toEqual([role, class_id, status]);
  }
  // The pupil is still the one of the last row, in hewan-7-2: what only waits when lead asks is
  // done at once for the principal.
  expect(await addedBy('head')).toBe('active');
});

test('the code of a class is an agreement to the classroom and to the class behind it', async () => {
  const [head, lead, student] = [await as('head'), await as('lead'), await as('student')];
  await lead.read('POST', `${ROOM}/members`, { user_id: 'student', role: 'student' });
  // Joining by the code answers the open invitation, so none is left.
  await student.read('POST', '/learning/classrooms/join', { invite_code: 'HEWAN1' });
  expect(await asked('student')).toEqual([]);
  // No second question follows: the code has already covered the class that the room belongs to.
  await lead.read('POST', `${CLASS}/members`, { user_id: 'student', role: 'student' });
  expect(platform.memberships.find({ user_id: 'student', class_id: 'hewan-7-1' })).toBeDefined();

  // Whoever has no account yet is asked as soon as there is one.
  const { job } = await head.read<{ job: Json }>('POST', `${ROOM}/students/import/preview`, {
    csv_text: 'name,email\n新,soon@hewan.example',
  });
  await head.read('POST', `${ROOM}/students/import/commit`, { job_id: job.id });
  const { waiting } = await head.read<{ waiting: Json[] }>('GET', ROOM);
  expect(waiting).toMatchObject([{ email: 'soon@hewan.example', status: 'waiting' }]);
  // Nobody had this address when the list came in. The invitation finds its person once an account
  // takes it.
  platform.people.change('phone', { email: 'soon@hewan.example' });
  expect(await notices('phone')).toMatchObject([
    { title: expect.stringContaining('head邀请你加入') },
  ]);
  // Taken back, it asks no more.
  await head.read('PATCH', `${ROOM}/members/${waiting[0].id}`, { status: 'removed' });
  expect(await notices('phone')).toEqual([]);

  // A member of the room known only by an address, with an empty user_id. moveInvited must turn
  // this into an invitation, which names the room's owner, lead.
  const old = { id: 'old', classroom_id: 'hewan-room', email: 'soon@hewan.example', user_id: '' };
  const member = { ...old, role: 'student', status: 'active', created_at: 1 } as const;
  platform.classroomMembers.put(member);
  moveInvited(platform);
  expect(await notices('phone')).toMatchObject([
    { title: expect.stringContaining('lead邀请你加入') },
  ]);
});

test('who leaves a school takes their account along and leaves its classrooms behind', async () => {
  const [head, room] = [await as('head'), platform.classrooms.get('hewan-room')!];
  const opened = await head.read<{ user: { id: string } }>('POST', '/learning/education/accounts', {
    email: 'pupil@hewan.example',
    name: '学生',
    school_id: 'hewan',
    school_class_id: 'hewan-7-1',
  });
  const { id } = opened.user;
  const account = `/learning/education/accounts/${id}`;
  const school = { school_id: 'hewan' };
  const statusOf = async (path: string, body: Json) => (await head.send('POST', path, body)).status;
  // Leaves the class if one is given, else the school. The place is looked up with the same
  // class_id, since the two are separate records.
  const leave = (user_id: string, class_id: string | null = null) => {
    const held = platform.memberships.find({ school_id: 'hewan', class_id, user_id })!;
    return head.read('DELETE', `${class_id ? CLASS : SCHOOL}/members/${held.id}`);
  };

  // A class is not the school, which still runs the account.
  const lead = await as('lead');
  await lead.read('POST', `${ROOM}/notifications`, { title: '明天春游', content: '' });
  // The pupil was only put into the class, and still gets what is sent to its classroom.
  expect(platform.notices.count({ owner: id })).toBe(1);
  await leave(id, 'hewan-7-1');
  expect(platform.notices.count({ owner: id })).toBe(0);
  expect(await statusOf(`${account}/reset-password`, school)).toBe(200);

  // Nor does it shut them out of another one; who only went there once is theirs alone.
  const elsewhere = { ...place, id: 'elsewhere', school_id: 'yunshan', user_id: id };
  // Both calls of close write the same id, so the second replaces the pupil's place by that of a
  // former one.
  const close = (role: string) => {
    platform.memberships.put({ ...elsewhere, role });
    return statusOf(`${account}/login-status`, { ...school, enabled: false });
  };
  // Another school where they are a pupil now stands in the way of closing the login. One that
  // they have left doesn't.
  expect([await close('student'), await close('alumni')]).toEqual([409, 200]);
  await leave(id);
  // The login had just been closed by the school, and leaving it must open it again.
  expect(platform.people.get(id)?.login_enabled).toBe(true);
  await statusOf(`${SCHOOL}/members`, { user_id: id, role: 'student' });
  // Asking them back doesn't return the account to the school's hands.
  expect(await statusOf(`${account}/reset-password`, school)).toBe(403);

  await leave('lead');
  const former = platform.people.get('lead')!;
  const now = platform.classrooms.get(room.id)!;
  // The room stays with the school under another owner, and lead can't manage it any more.
  expect([now.owner_id, mayManage(platform, former, now)]).toEqual(['ye-wenqing', false]);
  expect(snapshotOf(platform, former)).toMatchObject({ schools: [], classes: [], delegations: [] });
  const back = { invite_code: 'HEWAN1' };
  // The code, which needs no invitation, must not lead back in either.
  expect((await lead.send('POST', '/learning/classrooms/join', back)).status).toBe(404);
});

test('who has to go does not come back by an older invitation', async () => {
  const [head, colleague] = [await as('head'), await as('colleague')];
  // head owns the room and sends the invitation, so it doesn't hang on lead.
  platform.classrooms.change('hewan-room', { owner_id: 'head' });
  await head.read('POST', `${ROOM}/members`, { user_id: 'colleague', role: 'student' });
  const [question] = await asked('colleague');
  expect(question).toBeDefined();
  // The null class_id picks the place in the school, whose removal has to take the open question
  // along.
  const place = platform.memberships.find({ user_id: 'colleague', class_id: null })!;
  await head.read('DELETE', `${SCHOOL}/members/${place.id}`);
  expect(await asked('colleague')).toEqual([]);
  expect((await colleague.send('GET', ROOM)).status).toBe(404);
});

test.each([
  ['a class has another homeroom teacher', 'lead', 'colleague'],
  ['a principal is one of the staff', 'head', 'lead'],
])('once %s, the classroom that they had made is in other hands', async (_, former, next) => {
  platform.classrooms.change('hewan-room', { owner_id: former });
  const [admin, owner] = [await as('admin'), await as(former)];
  // The class gets colleague as homeroom teacher, or head becomes one of the staff and the room
  // falls to lead, who has the class behind it.
  await (former === 'lead'
    ? admin.read('PATCH', CLASS, { name: '七年级（1）班', homeroom_teacher_id: next })
    : admin.read('PATCH', `${SCHOOL}/members/head-place`, { role: 'staff' }));
  expect(platform.classrooms.get('hewan-room')?.owner_id).toBe(next);
  const back = { invite_code: 'HEWAN1' };
  const join = await owner.send('POST', '/learning/classrooms/join', back);
  // Neither the code nor the old ownership opens the room to whoever made it.
  expect([join.status, (await owner.send('GET', ROOM)).status]).toEqual([404, 404]);
});
