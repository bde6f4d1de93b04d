/*
 * Checks who belongs to a classroom, in what role, and what that lets them read, both by calling
 * the school functions directly and through HTTP. A classroom can be linked to a class of the
 * school, so its people come from two sources, the class and the classroom's own member records,
 * and many cases here are about the two disagreeing. The tests share one platform and run in
 * order. Deleting the school class is not undone, which is why that test stands near the end.
 */
import { expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { dateArchives } from './school/classroomLogs.ts';
import {
  mayManage,
  participantsOf,
  roleIn,
  studentsOf,
  teachesStudent,
} from './school/classrooms.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const room = platform.classrooms.get('yunshan-8-3')!;
const person = (id: string) => platform.people.get(id)!;

test('a linked classroom has the pupils and staff of its class, and whoever was added', () => {
  expect(studentsOf(platform, room)).toHaveLength(26);
  // A parent of a pupil has no role in the classroom itself, hence null.
  expect(
    ['teacher', 'liu', 'zheng', 'xu', 'student', 'parent'].map((id) =>
      roleIn(platform, person(id), room),
    ),
  ).toEqual(['owner', 'teacher', 'assistant', 'observer', 'student', null]);
  // An observer is staff but may not manage, while the principal and the admin may by their place
  // in the school.
  expect(
    ['teacher', 'liu', 'xu', 'principal', 'admin', 'student', 'parent'].map((id) =>
      mayManage(platform, person(id), room),
    ),
  ).toEqual([true, true, false, true, true, false, false]);

  // The id of a participant is that of their member record, which is how the record can be fetched
  // here.
  const { id } = participantsOf(platform, room).find(({ user_id }) => user_id === 'student')!;
  const member = platform.classroomMembers.get(id)!;
  // The record is kept and only marked as removed. It outweighs the list of the school class, on
  // which the student still stands, so the role becomes null.
  platform.classroomMembers.put({ ...member, status: 'removed' });
  expect(roleIn(platform, person('student'), room)).toBeNull();
  expect(teachesStudent(platform, person('teacher'), 'student')).toBe(false);
  platform.classroomMembers.put(member);
  expect(teachesStudent(platform, person('teacher'), 'student')).toBe(true);
  // Their mistakes of later years are nobody's business who taught them once.
  platform.classrooms.change(room.id, { archived: true });
  expect(teachesStudent(platform, person('teacher'), 'student')).toBe(false);
  platform.classrooms.change(room.id, { archived: false });
});

test('an archived classroom tells nothing of what its students have done since', async () => {
  const teacher = as(await signIn('teacher'));
  const path = `/learning/classrooms/${room.id}`;
  // The student's row as the teacher reads it; the test compares two readings of it, before and
  // after later activity.
  const rowOf = async () =>
    (await teacher.read<{ students: Json[] }>('GET', `${path}/students`)).students.find(
      ({ user_id }) => user_id === 'student',
    );
  await teacher.read('PATCH', path, { archived: true });
  const before = await rowOf();
  // An earlier release did not write the time down.
  platform.classrooms.change(room.id, { archived_at: undefined });
  // Gives the archived classroom a time again. What is dated after it must stay out of the row, so
  // the mistakes below are made one second later.
  dateArchives(platform);
  const { archived_at = 0 } = platform.classrooms.get(room.id)!;
  const [mistake] = platform.mistakes.all({ owner: 'student' });
  const later = { created_at: archived_at + 1, data: { knowledge_points: ['Later'] } };
  // Fifty mistakes on a single point would surely push it among the weak points if they were
  // counted.
  for (let number = 0; number < 50; number++)
    platform.mistakes.put({ ...mistake, ...later, id: `later-${number}` });
  platform.people.change('student', { last_active_at: archived_at + 1 });
  // Puts the clock a minute after the archiving, so that the later mistakes already lie in the
  // past and are not left out merely as future ones. Only Date is replaced: with false timers as
  // well, the requests could hang.
  vi.useFakeTimers({ toFake: ['Date'], now: (archived_at + 60) * 1000 });
  expect(await rowOf()).toEqual(before);
  vi.useRealTimers();
  await teacher.read('PATCH', path, { archived: false });
  // Arrays must match in length here, so there are exactly three weak points. Had the row been
  // empty, the two equal readings would have proved little.
  expect(before).toMatchObject({ weak_points: [{}, {}, {}] });
});

test('everybody lists their own classrooms, and only who manages one reads its code', async () => {
  const listOf = async (who: string) =>
    as(await signIn(who)).read<{ id: string; invite_code?: string }[]>(
      'GET',
      '/learning/classrooms',
    );
  expect(await listOf('parent')).toEqual([]);
  // One check for two things: the student has a single classroom, and it comes without a code.
  expect((await listOf('student')).map(({ invite_code }) => invite_code)).toEqual([undefined]);
  expect((await listOf('teacher')).find(({ id }) => id === room.id)?.invite_code).toBe('K7M4QX');
  // Who manages the classrooms of a whole school finds those, too, in which they have no part.
  const other = { ...room, id: 'other', owner_id: 'wu', school_class_id: 'yunshan-9-1' };
  platform.classrooms.put(other);
  const finders = ['principal', 'zheng', 'liu'].map(async (who) =>
    (await listOf(who)).some(({ id }) => id === other.id),
  );
  expect(await Promise.all(finders)).toEqual([true, true, false]);
  platform.classrooms.delete(other.id);
});

test('a homeroom teacher who leaves a classroom and comes back by its code teaches there again', async () => {
  const [principal, teacher] = [as(await signIn('principal')), as(await signIn('teacher'))];
  const meta = { school_class_id: 'yunshan-8-3' };
  // Made by the principal but linked to the class of this teacher, who is in it as a teacher from
  // the start.
  const made = await principal.read<Json>('POST', '/learning/classrooms', { name: 'Other', meta });
  const lists = async () =>
    (await teacher.read<Json[]>('GET', '/learning/classrooms')).some(({ id }) => id === made.id);
  const roleNow = async () =>
    (await teacher.read<Json>('GET', `/learning/classrooms/${made.id}`)).current_user_role;
  expect([await lists(), await roleNow()]).toEqual([true, 'teacher']);
  await teacher.read('POST', `/learning/classrooms/${made.id}/leave`);
  // Leaving takes the classroom off the list, yet the teacher still leads the school class and can
  // open it as homeroom_teacher. The code brings back both the place in the list and the role.
  expect([await lists(), await roleNow()]).toEqual([false, 'homeroom_teacher']);
  await teacher.read('POST', '/learning/classrooms/join', { invite_code: made.invite_code });
  expect([await lists(), await roleNow()]).toEqual([true, 'teacher']);
  await principal.read('DELETE', `/learning/classrooms/${made.id}`);
});

test('a colleague who has led a class for a while, or by a slip, goes on teaching in it', async () => {
  const principal = as(await signIn('principal'));
  // Fetches the room anew each time, since an appointment may change it, and sorts so that the
  // order of people does not matter.
  const roles = () =>
    participantsOf(platform, platform.classrooms.get(room.id)!)
      .filter(({ user_id }) => ['teacher', 'liu'].includes(user_id))
      .map(({ user_id, role }) => `${user_id} ${role}`)
      .toSorted();
  const appoint = (homeroom_teacher_id: string) =>
    principal.read('PATCH', '/learning/permissions/schools/yunshan/classes/yunshan-8-3', {
      homeroom_teacher_id,
    });
  expect(roles()).toEqual(['liu teacher', 'teacher owner']);
  await appoint('liu');
  // While liu leads the class, the former homeroom teacher has no part in the room at all.
  expect(roles()).toEqual(['liu owner']);
  await appoint('teacher');
  // Back to the start: liu is a teacher again and did not drop out on losing the lead.
  expect(roles()).toEqual(['liu teacher', 'teacher owner']);
});

test('of a student the teachers read what their own school keeps, and who is a parent now', async () => {
  const { parentBindings, schoolProfiles } = platform;
  const rowOf = async () => {
    const path = '/learning/classrooms/yunshan-8-3/students';
    const { students } = await as(await signIn('teacher')).read<{ students: Json[] }>('GET', path);
    return students.find(({ user_id }) => user_id === 'student');
  };
  const [binding] = parentBindings.all({ student_user_id: 'student' });
  schoolProfiles.deleteAll({ user_id: 'student' });
  // The profile of the other school is stored first, so a lookup that ignores the school would be
  // likely to return it. The group repeats the school's id and so tells which profile a value came
  // from.
  for (const [school_id, student_no] of [
    ['hewan', 'of another school'],
    ['yunshan', '8'],
  ]) {
    const profile = { user_id: 'student', is_issuer: false, status: 'active' };
    schoolProfiles.put({ ...profile, id: school_id, school_id, student_no, group: school_id });
  }
  expect(await rowOf()).toMatchObject({ student_no: '8', parent_email: 'parent@tarnis.local' });
  // Where the classroom names no group, that of the school's list counts.
  const { id } = platform.classroomMembers.find({ classroom_id: room.id, user_id: 'student' })!;
  // With an empty group on the member record, the one from the profile of this classroom's school
  // shows through.
  platform.classroomMembers.change(id, { group: '' });
  expect(await rowOf()).toMatchObject({ group: 'yunshan' });
  // A revoked binding stays in the table but no longer gives the teachers the parent's address.
  parentBindings.change(binding.id, { status: 'revoked' });
  expect(await rowOf()).toMatchObject({ parent_email: '' });
});

test('a classroom keeps its people and their work when its school class is deleted', async () => {
  const [principal, student] = [as(await signIn('principal')), as(await signIn('student'))];
  // Taken before the class is deleted. People and roles are compared as sorted text, because they
  // may come back in another order once the class no longer supplies them.
  const before = participantsOf(platform, room).map(({ user_id, role }) => `${user_id} ${role}`);
  const exams = await student.read('GET', '/learning/exams/');
  const CLASS = '/learning/permissions/schools/yunshan/classes/yunshan-8-3';
  await principal.read('DELETE', CLASS);
  const after = participantsOf(platform, platform.classrooms.get(room.id)!);
  expect(after.map(({ user_id, role }) => `${user_id} ${role}`).toSorted()).toEqual(
    before.toSorted(),
  );
  expect(await student.read('GET', '/learning/exams/')).toEqual(exams);
});

test('a list that is too long says where it was cut', async () => {
  // One more than the limit of 2000. The heading is not counted, so p0 to p1999 are valid, and the
  // last row read carries the error that names the limit.
  const rows = Array.from({ length: 2001 }, (_, index) => `p${index}@hewan.example`);
  const { job, rows: read } = await as(await signIn('teacher')).read<{
    job: object;
    rows: object[];
  }>('POST', '/learning/classrooms/yunshan-8-3/students/import/preview', {
    csv_text: `email\n${rows.join('\n')}`,
  });
  expect(job).toMatchObject({ valid_count: 2000, error_count: 1 });
  expect(read.at(-1)).toMatchObject({ message: expect.stringContaining('2000 人') });
});
