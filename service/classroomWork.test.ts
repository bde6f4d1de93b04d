/*
 * Drives the classroom part of the service through HTTP as a teacher, two students and a parent,
 * and looks straight into the platform's tables where an answer alone would not prove enough. One
 * service and one set of signed-in people are shared by the tests here, which run from top to
 * bottom on the same data. What a test leaves behind is therefore seen by the later ones, so
 * several of them take back what they added before they end. The flow is mostly the same: set
 * work, act as a student, then compare what each side may read.
 */
import { expect, test } from 'vitest';
import { takePlace } from './school/members.ts';
import { agree, startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const teacher = as(await signIn('teacher'));
const student = as(await signIn('student'));
const classmate = as(await signIn('renew'));
const parent = as(await signIn('parent'));
const ROOM = '/learning/classrooms/yunshan-8-3';

/**
 * Only the parts of a classroom's answer that these tests read. The type checks nothing at run
 * time; optional fields are those that depend on the task or on who asks.
 */
interface Workspace {
  tasks: {
    id: string;
    title: string;
    type: string;
    resource_id?: string;
    completed_student_count?: number;
    user_state?: { status: string };
  }[];
  members: { id: string; user_id: string; email?: string }[];
  dashboard: Record<string, unknown>;
  permissions: Record<string, boolean>;
}

test('a classroom counts what its students have done, and shows it to those who teach', async () => {
  // Somebody who has left the class since.
  const [paper] = platform.examAttempts.all({ exam_id: 'exam-pressure', status: 'submitted' });
  // A copy under a new id leaves the first attempt in place. Its owner has no part in the class,
  // so the average of 73 must not move.
  platform.examAttempts.put({ ...paper, id: 'gone', user_id: 'phone', marks: [] });
  const seen = await teacher.read<Workspace>('GET', ROOM);
  expect(seen.dashboard).toMatchObject({
    student_count: 26,
    overdue_task_count: 1,
    task_completion_rate: 0.44,
    average_exam_score: 73,
  });
  const own = await student.read<Workspace>('GET', ROOM);
  expect(own.permissions).not.toContain(true);
  // Theirs, as their list has it.
  expect(own.dashboard).toMatchObject({ overdue_task_count: 0, task_completion_rate: 0.67 });
  // The count of those who are done is part of the task for the teacher only; for a student the
  // key itself has to be absent, not merely zero.
  expect(own.tasks[0]).not.toHaveProperty('completed_student_count');
  expect(own.members.some(({ email }) => email)).toBe(false);
  for (const path of ['students', 'analytics', 'mastery', 'notifications']) {
    // The path stands in both arrays so that a failure names which of the four was answered
    // otherwise. The answer is 404, as if the path did not exist, rather than a refusal.
    expect([path, (await student.send('GET', `${ROOM}/${path}`)).status]).toEqual([path, 404]);
  }
});

test('a newcomer has missed nothing that was due before they came', async () => {
  // Without a due time a task waits for them, too.
  for (const { id, due_at, type } of platform.classroomTasks.all({ classroom_id: 'yunshan-8-3' }))
    if (!due_at || type === 'practice') platform.classroomTasks.change(id, { due_at: 1 });
  // Gathers whatever could betray a newcomer counted as late: the dashboard and the answer to a
  // reminder. The number of students is set to 0 because it rightly grows by one when somebody
  // joins, and would otherwise make the two readings differ.
  const late = async (): Promise<Workspace['dashboard']> => {
    const { dashboard, tasks } = await teacher.read<Workspace>('GET', ROOM);
    // Homework and exams can't be reminded of any more.
    const { id } = tasks.find(({ type }) => type === 'practice')!;
    const reminded = await teacher.read('POST', `${ROOM}/tasks/${id}/remind`);
    return { ...dashboard, student_count: 0, reminded };
  };
  const before = await late();
  // Two empty lists would be equal as well, so the comparison below proves something only if
  // somebody is already behind.
  expect(before.needs_attention).not.toEqual([]);
  // The same two keys serve to add the membership and to delete it again.
  const place = { class_id: 'yunshan-8-3', user_id: 'ding-yiming' };
  const actor = platform.people.get('principal')!;
  takePlace(platform, actor, { ...place, school_id: 'yunshan', role: 'student' });
  expect(await late()).toEqual(before);
  // A later test counts 26 notices for this class, so the newcomer must be gone by then.
  platform.memberships.deleteAll(place);
});

test('homework is a task, is handed in once more until it closes, and each sees their own', async () => {
  const { id } = await teacher.read<{ id: string }>('POST', `${ROOM}/assignments`, {
    title: '画受力图',
    instructions: '两个力，一支笔。',
  });
  const path = `/learning/assignments/${id}`;
  await student.read('POST', `${path}/submit`, { content: '第一次' });
  // Whoever hands in again names the text they are replacing. An empty one claims that nothing was
  // there, but '第一次' already is, so the answer is 409 and the text from elsewhere does not
  // overwrite it.
  const unseen = { content: '别处写的', replaces: '' };
  expect((await student.send('POST', `${path}/submit`, unseen)).status).toBe(409);
  await student.read('POST', `${path}/submit`, { content: '第二次', replaces: '第一次' });
  // The second text took the place of the first: one entry for the student, not two.
  expect(await teacher.read('GET', `${path}/submissions`)).toMatchObject([
    { user_name: '李子墨', content: '第二次' },
  ]);
  // The assignment and its task have ids of their own; the task points to the assignment by
  // resource_id. Reminders below need the id of the task.
  const task = (await student.read<Workspace>('GET', ROOM)).tasks.find(
    ({ resource_id }) => resource_id === id,
  );
  expect(task?.user_state).toEqual({ status: 'submitted' });
  // A classmate who has handed in nothing gets an empty list, not the work of others.
  expect(await classmate.read('GET', `${path}/submissions`)).toEqual([]);
  // Returns the bare status, since the same call is expected to succeed while the homework is open
  // and to give 409 once it is closed.
  const remind = async () =>
    (await teacher.send('POST', `${ROOM}/tasks/${task!.id}/remind`)).status;
  expect(await remind()).toBe(200);
  await teacher.read('PATCH', path, { closed: true });
  // 200,000 characters, or 600,000 bytes in UTF-8. Even so the answer is 410, the one for closed
  // homework.
  const late = { content: '三'.repeat(200_000) };
  expect((await student.send('POST', `${path}/submit`, late)).status).toBe(410);
  expect(await remind()).toBe(409);
});

// A teacher without a time zone gets +08:00. For Sydney the offset must be the one in force at the
// end of that very day: 6 April 2030 still ends at +11:00, and the clocks go back some hours
// later.
test.each([
  ['', '2030-03-05', '+08:00'],
  ['America/Los_Angeles', '2030-03-05', '-08:00'],
  // The clocks change in the night after it.
  ['Australia/Sydney', '2030-04-06', '+11:00'],
])(
  'what a teacher in "%s" sets for %s is due until that day ends there',
  async (zone, day, ahead) => {
    platform.people.change('teacher', { timezone: zone });
    // A day is sent as its midnight in UTC, in seconds. In Los Angeles that moment is still 4
    // March, 16:00, so the service has to take the day from UTC and only then find its end in the
    // teacher's zone, which is 07:59:59 UTC on 6 March.
    const form = { title: '练习', type: 'practice', due_at: Date.parse(day) / 1000 };
    const { due_at } = await teacher.read('POST', `${ROOM}/tasks`, form);
    expect(due_at).toBe(Date.parse(`${day}T23:59:59${ahead}`) / 1000);
    // The next test expects the teacher's days to end at +08:00 again.
    platform.people.change('teacher', { timezone: '' });
  },
);

test('homework is due until its day ends at school, and goes by its new name everywhere', async () => {
  // Next year keeps the due day in the future whenever the test runs.
  const year = new Date().getUTCFullYear() + 1;
  const { id, due_at } = await teacher.read<{ id: string; due_at: number }>(
    'POST',
    `${ROOM}/assignments`,
    { title: '今天交', due_at: Date.UTC(year, 1, 28) / 1000 },
  );
  expect(due_at).toBe(Date.parse(`${year}-02-28T23:59:59+08:00`) / 1000);
  // Both are midnights in UTC, in seconds. Adding eight hours first gives the date at +08:00: at
  // 20:00 UTC on 5 March it is already 04:00 on the 6th there, so today is the 6th. Yesterday's
  // date in UTC has ended at +08:00 by 16:00 UTC of that day, so it is past at any hour.
  const [yesterday, today] = [Date.now() - 86_400_000, Date.now() + 8 * 3_600_000].map(
    (at) => Math.floor(at / 86_400_000) * 86_400,
  );
  const setFor = (day: number) =>
    teacher.send('POST', `${ROOM}/tasks`, { title: '练习', type: 'practice', due_at: day });
  expect([(await setFor(yesterday)).status, (await setFor(today)).status]).toEqual([400, 200]);
  // This also decides the end of the test: homework with something handed in outlives its task.
  await classmate.read('POST', `/learning/assignments/${id}/submit`, { content: '交了' });
  const [task] = platform.classroomTasks.all({ resource_id: id });
  // The new name is given to the task alone; the assignment and the notices already sent have to
  // follow.
  await teacher.read('PATCH', `${ROOM}/tasks/${task.id}`, { title: '今晚交' });
  expect(platform.assignments.get(id)?.title).toBe('今晚交');
  const { notifications } = await classmate.read<{ notifications: { title: string }[] }>(
    'GET',
    '/learning/notifications/me',
  );
  expect(notifications.map(({ title }) => title)).toContain('今晚交');

  // Nobody is told of a task that was taken back.
  const told = () => platform.notices.count({ classroom_task_id: task.id });
  // One notice for each student, and renaming the task has not added a second round.
  expect(told()).toBe(26);
  await teacher.read('DELETE', `${ROOM}/tasks/${task.id}`);
  expect(told()).toBe(0);

  // What was handed in can still be read; homework set by mistake goes whole.
  const mistaken = await teacher.read<{ id: string }>('POST', `${ROOM}/assignments`, {
    title: '发错了',
  });
  const [wrong] = platform.classroomTasks.all({ resource_id: mistaken.id });
  await teacher.read('DELETE', `${ROOM}/tasks/${wrong.id}`);
  // The first homework has the classmate's work in it and stays; nobody touched the second, so
  // deleting its task deletes the assignment too.
  expect([id, mistaken.id].map((known) => !!platform.assignments.get(known))).toEqual([
    true,
    false,
  ]);
});

test('a notice reaches whom it is for, and is taken back everywhere', async () => {
  // The parent is named as well but has no part in the classroom, so only the student is reached.
  // With create_task the notice also becomes a task of the same title.
  const sent = await teacher.read<{ id: string }>('POST', `${ROOM}/notifications`, {
    title: '带尺子',
    content: '明天用。',
    recipient_scope: 'custom',
    recipient_user_ids: ['student', 'parent'],
    create_task: true,
  });
  // Asks the table afresh on each call, because it is used again after the notice was deleted.
  const reached = () => platform.notices.all({ classroom_notice_id: sent.id });
  expect(reached().map(({ owner }) => owner)).toEqual(['student']);
  const seenBy = async (person: typeof student) =>
    (await person.read<Workspace>('GET', ROOM)).tasks.some(({ title }) => title === '带尺子');
  expect([await seenBy(student), await seenBy(classmate)]).toEqual([true, false]);
  // What is written on the way reaches those who teach, and nobody else.
  const [task] = platform.classroomTasks.all({ resource_id: sent.id });
  await student.read('POST', `${ROOM}/tasks/${task.id}/complete`, { note: '带了两把' });
  // Searches the whole answer as text, so the note is found in whatever field it might slip out.
  const noteSeenBy = async (person: typeof student) =>
    JSON.stringify(await person.read('GET', ROOM)).includes('带了两把');
  expect(await Promise.all([teacher, student, classmate].map(noteSeenBy))).toEqual([
    true,
    true,
    false,
  ]);
  // Somebody who joins later was not among the recipients and must not find the task. They leave
  // again so that the class is as before.
  const newcomer = as(await signIn('phone'));
  const { invite_code } = platform.classrooms.get('yunshan-8-3')!;
  await newcomer.read('POST', '/learning/classrooms/join', { invite_code });
  expect(await seenBy(newcomer)).toBe(false);
  await newcomer.read('POST', `${ROOM}/leave`);
  await teacher.read('DELETE', `${ROOM}/notifications/${sent.id}`);
  expect([reached(), platform.classroomTasks.all({ resource_id: sent.id })]).toEqual([[], []]);

  const toAll = { title: '放学', content: '提前十分钟。', recipient_scope: 'all' };
  const { id } = await teacher.read<{ id: string }>('POST', `${ROOM}/notifications`, toAll);
  // A notice to all goes to the other teachers too, but not to its sender.
  const told = platform.notices.all({ classroom_notice_id: id }).map(({ owner }) => owner);
  expect([told.includes('liu'), told.includes('teacher')]).toEqual([true, false]);
  // Who clears it away has seen it.
  const [own] = platform.notices.all({ classroom_notice_id: id, owner: 'student' });
  await student.read('DELETE', `/learning/notifications/${own.id}`);
  const { items } = await teacher.read<{ items: object[] }>('GET', `${ROOM}/notifications`);
  // The deleted notice still counts in the total and now counts as read, so clearing one away does
  // not shrink the summary.
  expect(items[0]).toMatchObject({ recipient_summary: { total: told.length, read: 1 } });
});

test('an invite code works in small letters until it is replaced', async () => {
  const phone = as(await signIn('phone'));
  const { invite_code } = platform.classrooms.get('math-club')!;
  // The code is taken from the classroom once, above. After the rotation this still sends the old
  // one, which is what the last line relies on.
  const join = () =>
    phone.send('POST', '/learning/classrooms/join', { invite_code: invite_code.toLowerCase() });
  expect((await join()).status).toBe(200);
  // Without leaving first, the 404 below could not show that a former member is shut out.
  await phone.read('POST', '/learning/classrooms/math-club/leave');
  expect((await phone.send('GET', '/learning/classrooms/math-club')).status).toBe(404);
  await teacher.read('POST', '/learning/classrooms/math-club/invite-code/rotate');
  expect((await join()).status).toBe(404);
});

test('whoever guesses at the codes of classes soon waits, also with a right one in between', async () => {
  const guesser = as(await signIn('renew'));
  const { invite_code } = platform.classrooms.get('yunshan-7-2')!;
  const tried = [];
  // Five wrong codes are answered with 404. The right one after three of them works but does not
  // start the count anew: D and E are the fourth and fifth misses, and after them even the right
  // code gets 429.
  for (const code of ['A', 'B', 'C', invite_code, 'D', 'E', invite_code]) {
    const answer = await guesser.send('POST', '/learning/classrooms/join', { invite_code: code });
    tried.push(answer.status);
  }
  expect(tried).toEqual([404, 404, 404, 200, 404, 404, 429]);
});

test('a file of people is read before it changes anything', async () => {
  // The headings vary on purpose, with a space inside or a star behind, and one name holds a comma
  // within quotes. The first address has no account yet, the second belongs to a student, and the
  // third row has a telephone number but no address, which makes it an error.
  const csv_text =
    '姓 名,邮箱*,手机,角色,联系电话\n王新,wang@example.com,,学生\n"李, 子墨",student@tarnis.local,,student\n谁,,,,13800138000\n';
  const path = '/learning/classrooms/math-club/students/import';
  const preview = await teacher.read<{ job: { id: string }; rows: { status: string }[] }>(
    'POST',
    `${path}/preview`,
    { csv_text },
  );
  expect(preview.rows.map(({ status }) => status)).toEqual(['pending_invite', 'waiting', 'error']);
  const members = async () =>
    (await teacher.read<Workspace>('GET', '/learning/classrooms/math-club')).members.length;
  const before = await members();
  await teacher.read('POST', `${path}/commit`, { job_id: preview.job.id });
  // Committing only asks people. The number grows when the student agrees, not before.
  expect(await members()).toBe(before);
  agree(platform, 'student');
  expect(await members()).toBe(before + 1);
});

test('an exam whose task is taken back is found nowhere else, unless somebody has begun it', async () => {
  const principal = as(await signIn('principal'));
  const { id } = await principal.read<{ id: string }>('POST', '/learning/exams', {
    title: '发早了',
    questions: [{ question: '1 + 1 = ?', answer: '2', points: 1 }],
  });
  const path = `/learning/exams/${id}`;
  // Publishes the exam to the class, lets something happen, takes the task back and tells whether
  // the student can still open the exam. Each round removes its own task, so the same exam can be
  // published again.
  const isFoundAfter = async (before = async () => {}) => {
    await principal.read('POST', `${path}/publish/yunshan-8-3`);
    await before();
    const [task] = platform.classroomTasks.all({ resource_id: id });
    await teacher.read('DELETE', `${ROOM}/tasks/${task.id}`);
    return (await student.send('GET', path)).ok;
  };
  expect(await isFoundAfter()).toBe(false);
  // Starting an attempt is enough to keep the exam within the student's reach; nothing needs to be
  // handed in.
  const begin = async () => void (await student.read('POST', `${path}/attempts`));
  expect(await isFoundAfter(begin)).toBe(true);
});

test('parents see their own children, and nobody else does', async () => {
  expect(await parent.read('GET', '/learning/family/me/children')).toMatchObject({ count: 2 });
  const report = '/learning/family/children/student/report?days=7';
  expect(await parent.read('GET', report)).toMatchObject({
    wrongbook_item_count: 20,
    homework_submission_count: 1,
    homeroom_teacher_name: '陈雨桐',
  });
  // The teacher has this very student in class, yet the family report is not for them.
  expect((await teacher.send('GET', report)).status).toBe(404);
});
