import { randomInt, randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { now, refuse, textOf, type Visit } from '../base/http.ts';
import { permitted } from '../people/access.ts';
import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomMember, ClassroomRole, Notice, Person } from '../records.ts';
import { maySchool } from './rights.ts';
import { permissionsOf } from './templates.ts';

/** The part that a place in the school class plays in the classrooms linked to it. */
const ROLES: Record<string, ClassroomRole> = {
  homeroom_teacher: 'teacher',
  assistant_teacher: 'assistant',
  student: 'student',
};
const TEACHERS: (ClassroomRole | null)[] = ['owner', 'teacher', 'assistant'];

/** Without signs that are taken for each other. */
const CODE_SIGNS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
export const newCode = () =>
  Array.from({ length: 6 }, () => CODE_SIGNS[randomInt(CODE_SIGNS.length)]).join('');

export interface Participant {
  /** By which the classroom addresses them. */
  id: string;
  user_id: string;
  role: ClassroomRole;
  group: string;
  /** When they came, 0 where nobody knows. */
  since: number;
}

/** Everybody in a classroom: its owner, who was added, and who belongs to its school class. */
export function participantsOf(platform: Platform, classroom: Classroom): Participant[] {
  const { classroomMembers, memberships } = platform;
  const { id, owner_id, school_class_id } = classroom;
  const added = new Map(
    classroomMembers.all({ classroom_id: id }).map((member) => [member.user_id, member]),
  );
  const places = school_class_id
    ? memberships.all({ class_id: school_class_id, status: 'active' })
    : [];
  const came = new Map(places.map(({ user_id, created_at = 0 }) => [user_id, created_at]));
  const roles = new Map<string, ClassroomRole | null>([
    ...places.map(({ user_id, role }) => [user_id, ROLES[role] ?? null] as const),
    ...[...added]
      .filter(([, { role }]) => role)
      .map(([user_id, { role }]) => [user_id, role] as const),
    [owner_id, 'owner'],
  ]);
  return [...roles].flatMap(([user_id, role]) => {
    const member = added.get(user_id);
    if (!role || (member?.status === 'removed' && user_id !== owner_id)) return [];
    const since = came.get(user_id) ?? member?.created_at ?? 0;
    const group = member?.group ?? '';
    return [{ id: member?.id ?? `${id}.${user_id}`, user_id, role, group, since }];
  });
}

/** The group of somebody: that of the classroom, or else the one that came with the school's list. */
export const groupOf = (
  { schoolProfiles }: Platform,
  { school_id }: Classroom,
  { user_id, group }: Participant,
) => group || textOf(schoolProfiles.find({ user_id, school_id: school_id ?? '' })?.group);

/**
 * Who comes by the code learns there; who belongs to the school class is there what they are in it. Answers false for
 * whom somebody else has removed.
 */
export function joinByCode(platform: Platform, { id: user_id }: Person, room: Classroom) {
  const { id: classroom_id, school_class_id: class_id } = room;
  if (platform.classroomMembers.find({ classroom_id, user_id })?.barred) return false;
  const place = class_id && platform.memberships.find({ class_id, user_id, status: 'active' });
  const role = place && ROLES[place.role] ? null : 'student';
  changeMember(platform, room, user_id, { role, status: 'active' });
  return true;
}

/** What `participantsOf` says of one person. Lists of classrooms ask it of each. */
export function roleIn(
  { classroomMembers, memberships }: Platform,
  { id: user_id }: Person,
  { id: classroom_id, owner_id, school_class_id: class_id }: Classroom,
): ClassroomRole | null {
  if (owner_id === user_id) return 'owner';
  const member = classroomMembers.find({ classroom_id, user_id });
  if (member?.status === 'removed') return null;
  const place = class_id && memberships.find({ class_id, user_id, status: 'active' });
  return member?.role ?? ((place && ROLES[place.role]) || null);
}

/** What somebody is in a classroom, or why they may enter it without a part in it. */
export function standingIn(platform: Platform, person: Person, room: Classroom): string {
  const role = roleIn(platform, person, room);
  if (role || person.role === 'admin') return role ?? 'system_admin';
  const { school_id, school_class_id } = room;
  const roles = placesOf(platform, person.id)
    .filter((place) => place.school_id === school_id)
    .filter(({ class_id }) => !class_id || class_id === school_class_id)
    .map((place) => place.role);
  if (roles.includes('principal')) return 'school_principal';
  return roles.includes('homeroom_teacher') ? 'homeroom_teacher' : 'school_staff';
}

/** Who teaches there, and who answers for the school. Assistants help, but don't manage. */
export const mayTeach = (platform: Platform, person: Person, classroom: Classroom) =>
  TEACHERS.includes(roleIn(platform, person, classroom)) || mayManage(platform, person, classroom);

export function mayManage(platform: Platform, person: Person, classroom: Classroom) {
  const role = roleIn(platform, person, classroom);
  const { school_id, school_class_id: class_id } = classroom;
  return (
    role === 'owner' ||
    role === 'teacher' ||
    person.role === 'admin' ||
    (!!school_id && maySchool(platform, person, 'class.manage', { school_id, class_id }))
  );
}

/** Who has a part in a classroom, and who answers for it. */
export const mayEnter = (platform: Platform, person: Person, classroom: Classroom) =>
  roleIn(platform, person, classroom) !== null || mayManage(platform, person, classroom);

/** The classroom that an address names, for those who may do this there. */
export const roomWhere = (platform: Platform, may: typeof mayTeach) => (c: Context<Visit>) =>
  permitted(c, platform.classrooms, (person, room) => may(platform, person, room));

/** New work only comes where there is still a class. */
export const whileOpen = (c: Context, room: Classroom) =>
  room.archived
    ? refuse(
        c,
        409,
        '这个课堂已经归档，不能再布置新内容。',
        'This classroom is archived and takes no new work.',
      )
    : room;

/** The classrooms that a person has a part in, the newest first. */
export function classroomsOf(platform: Platform, person: Person): Classroom[] {
  const { classrooms, classroomMembers } = platform;
  const owned = classrooms.all({ owner_id: person.id });
  const joined = classroomMembers
    .all({ user_id: person.id, status: 'active' })
    .map(({ classroom_id }) => classrooms.get(classroom_id));
  const linked = placesOf(platform, person.id).flatMap((place) => {
    const { class_id, school_id } = place;
    // Whoever manages all of them finds them here.
    if (!class_id)
      return permissionsOf(place).includes('class.manage') ? classrooms.all({ school_id }) : [];
    // Who has left one lists it no more, though they still answer for the class.
    return classrooms
      .all({ school_class_id: class_id })
      .filter((room) => roleIn(platform, person, room));
  });
  const all = person.role === 'admin' ? classrooms.all() : [...owned, ...joined, ...linked];
  const found = new Map(all.filter((room) => room !== undefined).map((room) => [room.id, room]));
  return [...found.values()]
    .filter((room) => mayManage(platform, person, room) || roleIn(platform, person, room))
    .toSorted((one, other) => other.created_at - one.created_at);
}

/** Where notices of a classroom lead. */
const TABS = ['', '?tab=tasks', '?tab=exams'];

/**
 * Takes back what leads somebody to a classroom that they are no longer in, an older invitation too; everybody, where
 * it is gone.
 */
export function forgetWay(
  { invitations, notices }: Platform,
  id: string,
  whose: Partial<Notice> = {},
) {
  for (const tab of TABS) notices.deleteAll({ ...whose, link: `/classroom/${id}${tab}` });
  if (whose.owner) invitations.deleteAll({ classroom_id: id, user_id: whose.owner });
}

/** Removes a classroom. Exams that its students have sat stay theirs to read. */
export function removeClassroom(platform: Platform, room: Classroom) {
  const { classrooms, exams, people, store } = platform;
  store.together(() => {
    forgetWay(platform, room.id);
    // From now on each exam is its owner's alone: nobody who had left the class gets its papers back.
    for (const exam of exams.all({ classroom_id: room.id })) {
      const owner = people.get(exam.owner);
      if (!owner || !mayManage(platform, owner, room))
        exams.change(exam.id, { owner: room.owner_id });
    }
    classrooms.delete(room.id);
  });
}

/**
 * Who takes over a classroom from its owner: another teacher; in a school its principal, else an administrator, who
 * also takes what others have worked in.
 */
export function heirOf(platform: Platform, room: Classroom): string | undefined {
  const { memberships, people } = platform;
  const { owner_id, school_id } = room;
  const leads = { class_id: null, role: 'principal', status: 'active' } as const;
  const others = participantsOf(platform, room).filter(({ role }) => role !== 'owner');
  const teachers = others.filter(({ role }) => role === 'teacher');
  const heads = school_id ? memberships.all({ school_id, ...leads }) : [];
  const isKept = !!school_id || others.length > 0;
  const administrators = isKept ? people.all({ role: 'admin' }).map(({ id }) => id) : [];
  return [...[...teachers, ...heads].map(({ user_id }) => user_id), ...administrators].find(
    (id) => id !== owner_id && people.get(id)?.login_enabled,
  );
}

/** Passes on the classrooms of somebody who leaves; where nobody takes them over, they go. */
export function passOnClassrooms(platform: Platform, owner_id: string) {
  for (const room of platform.classrooms.all({ owner_id })) {
    const next = heirOf(platform, room);
    if (next) platform.classrooms.change(room.id, { owner_id: next });
    else removeClassroom(platform, room);
  }
}

export const studentsOf = (platform: Platform, classroom: Classroom) =>
  participantsOf(platform, classroom).filter(({ role }) => role === 'student');

/** What its people do after a classroom was archived is nothing that it tells. */
export const endOf = ({ archived, archived_at = 0 }: Classroom) =>
  archived ? archived_at : Infinity;

/** Whether somebody teaches there now: who was in a classroom years ago is their student no more. */
export const teachesIn = (platform: Platform, teacher: Person, room: Classroom) =>
  !room.archived && mayTeach(platform, teacher, room);

export const taughtBy = (platform: Platform, teacher: Person) =>
  classroomsOf(platform, teacher).filter((room) => teachesIn(platform, teacher, room));

/** Whether somebody teaches a student, in whichever classroom. */
export const teachesStudent = (platform: Platform, teacher: Person, studentId: string) =>
  classroomsOf(platform, teacher).some(
    (room) =>
      teachesIn(platform, teacher, room) &&
      studentsOf(platform, room).some(({ user_id }) => user_id === studentId),
  );

/** Whoever belongs to the school class has a record here only where something is said of them. */
export function changeMember(
  platform: Platform,
  room: Classroom,
  user_id: string,
  changes: Partial<Pick<ClassroomMember, 'role' | 'status' | 'barred' | 'created_at'>>,
) {
  const { classroomMembers } = platform;
  const known = classroomMembers.find({ classroom_id: room.id, user_id });
  if (changes.status === 'removed') forgetWay(platform, room.id, { owner: user_id });
  classroomMembers.put({
    id: randomUUID(),
    classroom_id: room.id,
    user_id,
    role: null,
    status: 'active',
    created_at: now(),
    ...known,
    ...changes,
  });
}

/** Classrooms outlive the school classes behind them, and keep everybody who came from there: their work is here. */
export function keepParticipants(platform: Platform, rooms: Partial<Classroom>) {
  for (const room of platform.classrooms.all(rooms)) {
    for (const { user_id, role, since: created_at } of participantsOf(platform, room)) {
      if (role !== 'owner') changeMember(platform, room, user_id, { role, created_at });
    }
  }
}
