import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import { isStaff } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, Membership, Person, SchoolClass } from '../records.ts';
import { forgetWay, heirOf, mayEnter, mayManage, newCode } from './classrooms.ts';
import { log } from './logs.ts';

// Who belongs to which school and class. These places are the only record of it.

export type Place = Pick<Membership, 'school_id' | 'class_id' | 'user_id' | 'role'>;

/** Gives a person a place, or the one they have another role. Who is in a class is in its school. */
export function takePlace(
  platform: Platform,
  actor: Person,
  place: Place,
  status: Membership['status'] = 'active',
): Membership {
  const { memberships, schoolProfiles } = platform;
  const { school_id, class_id, user_id, role } = place;
  const held = memberships.all({ user_id, school_id });
  const known = held.find((other) => other.class_id === class_id);
  if (known?.role === role && known.status === status) return known;
  return platform.store.together(() => {
    const general = held.find((other) => !other.class_id);
    // Who comes into a class is no former pupil any more.
    const stays = general && general.role !== 'alumni';
    if (class_id && (!stays || (status === 'active' && general.status !== 'active'))) {
      const inSchool = stays ? general.role : role === 'student' ? 'student' : 'staff';
      takePlace(platform, actor, { school_id, class_id: null, user_id, role: inSchool }, status);
    }
    const works = isStaff(role) && status === 'active';
    const led = known ? roomsLedBy(platform, known) : [];
    if (known && isStaff(known.role) && !works) endWork(platform, known);
    const action = known ? 'member.update' : 'member.add';
    log(platform, actor, action, { school_id, class_id, subject: { id: user_id } });
    const created_at = known ? known.created_at : now();
    const id = known?.id ?? randomUUID();
    const taken = memberships.put({ id, ...place, status, created_at });
    if (role === 'alumni') {
      // Who has left school learns in none of its classes.
      for (const learnt of held.filter(isPupil)) endPlace(platform, actor, learnt);
      leaveRooms(platform, taken);
      forgetWays(platform, taken);
    }
    passOn(platform, led, user_id);
    if (known?.role === 'alumni') {
      const graduated = schoolProfiles.find({ user_id, school_id, status: 'graduated' });
      if (graduated) schoolProfiles.change(graduated.id, { status: 'active' });
    }
    releaseFormer(platform, user_id);
    return taken;
  });
}

const isPupil = ({ class_id, role }: Membership) => !!class_id && role === 'student';

/**
 * All who leave pass here. Whoever leaves a school leaves its classes and classrooms too, and gives back what it had
 * handed to them; their account is their own from then on.
 */
export function endPlace(platform: Platform, actor: Person, place: Membership) {
  const { invitations, memberships, store } = platform;
  const { school_id, class_id, user_id } = place;
  store.together(() => {
    const ended = class_id ? [place] : memberships.all({ school_id, user_id });
    const led = roomsLedBy(platform, place);
    endWork(platform, place);
    memberships.delete(ended.map(({ id }) => id));
    leaveRooms(platform, place);
    passOn(platform, led, user_id);
    forgetWays(platform, place);
    if (class_id) invitations.deleteAll({ class_id, user_id });
    else {
      invitations.deleteAll({ school_id, user_id });
      releaseAccount(platform, place);
      platform.schoolProfiles.deleteAll({ school_id, user_id });
    }
    log(platform, actor, 'member.remove', { school_id, class_id, subject: { id: user_id } });
  });
}

/** What somebody may do as one of the staff ends with that: in the whole school, or in the class of the place. */
function endWork(platform: Platform, place: Membership) {
  const { delegations, memberships } = platform;
  const { school_id, class_id, user_id } = place;
  const isOver = (other: { class_id: string | null }) => !class_id || other.class_id === class_id;
  for (const handed of delegations.all({ delegatee_user_id: user_id, school_id, status: 'active' }))
    if (isOver(handed)) delegations.change(handed.id, { status: 'revoked' });
  leaveRooms(platform, place, (role) => !!role && isStaff(role));
  if (class_id) return;
  const led = memberships.all({ school_id, user_id }).filter((held) => held.class_id);
  memberships.delete(led.filter(({ role }) => isStaff(role)).map(({ id }) => id));
}

/** The classrooms of a school, or of one class, that somebody runs. */
function roomsLedBy(platform: Platform, place: Membership) {
  const person = platform.people.get(place.user_id)!;
  return roomsOf(platform, place).filter((room) => mayManage(platform, person, room));
}

/**
 * The work in the classrooms of a school stays there: whom nothing but having made one still binds to it hands it to
 * another, and doesn't come back by the code that they have read.
 */
function passOn(platform: Platform, led: Classroom[], user_id: string) {
  const { classrooms, people } = platform;
  for (const room of led) {
    if (mayManage(platform, people.get(user_id)!, { ...room, owner_id: '' })) continue;
    const owner_id = room.owner_id === user_id ? heirOf(platform, room) : room.owner_id;
    classrooms.change(room.id, { ...(owner_id && { owner_id }), invite_code: newCode() });
  }
}

const roomsOf = ({ classrooms }: Platform, { school_id, class_id }: Membership) =>
  classrooms.all(class_id ? { school_class_id: class_id } : { school_id });

/** What somebody was added as to the classrooms of a school, or of one class. */
function partsIn(platform: Platform, place: Membership) {
  const rooms = new Set(roomsOf(platform, place).map(({ id }) => id));
  return platform.classroomMembers
    .all({ user_id: place.user_id })
    .filter(({ classroom_id }) => rooms.has(classroom_id));
}

/** They are no longer among those who were added there. */
function leaveRooms(platform: Platform, place: Membership, goes = (_role: string | null) => true) {
  const added = partsIn(platform, place).filter(({ role }) => goes(role));
  platform.classroomMembers.delete(added.map(({ id }) => id));
}

/** Nothing leads them to classrooms that are closed to them now. */
function forgetWays(platform: Platform, place: Membership) {
  const person = platform.people.get(place.user_id)!;
  for (const room of roomsOf(platform, place))
    if (!mayEnter(platform, person, room)) forgetWay(platform, room.id, { owner: person.id });
}

/** A former pupil who has gone on to another school takes their account along, and the one they left has no say. */
function releaseFormer(platform: Platform, user_id: string) {
  const places = platform.memberships.all({ user_id });
  const now = places.filter(({ role, status }) => role !== 'alumni' && status === 'active');
  for (const left of places) {
    if (left.role !== 'alumni' || left.moved_on) continue;
    if (!now.some(({ school_id }) => school_id !== left.school_id)) continue;
    platform.memberships.change(left.id, { moved_on: true });
    releaseAccount(platform, left);
  }
}

/** The school has no power over the account any more. What it has closed, nobody else would open. */
function releaseAccount({ people, schoolProfiles }: Platform, { school_id, user_id }: Membership) {
  for (const { id } of schoolProfiles.all({ school_id, user_id, is_issuer: true }))
    schoolProfiles.change(id, { is_issuer: false });
  if (people.get(user_id)?.closed_by_school === school_id)
    people.change(user_id, { login_enabled: true, closed_by_school: null });
}

/** The first homeroom teacher of each class; their places alone say who that is. */
export const homeroomTeachersIn = (places: Membership[]) =>
  new Map(
    places
      .filter(({ role, status }) => role === 'homeroom_teacher' && status === 'active')
      .toReversed()
      .map(({ class_id, user_id }) => [class_id, user_id]),
  );

/** Another homeroom teacher, or none: whoever was it before has no rights in the class any more. */
export function appointHomeroomTeacher(
  platform: Platform,
  actor: Person,
  { id: class_id, school_id }: SchoolClass,
  next: string | null,
) {
  const leading = platform.memberships.all({ class_id, role: 'homeroom_teacher' });
  if ((homeroomTeachersIn(leading).get(class_id) ?? null) === next) return;
  // Who comes takes over the classrooms of who goes.
  if (next) {
    const place = { school_id, class_id, user_id: next, role: 'homeroom_teacher' };
    takePlace(platform, actor, place);
  }
  for (const former of leading) {
    if (former.user_id === next) continue;
    // A colleague who taught there before goes on doing so.
    const taught = partsIn(platform, former);
    endPlace(platform, actor, former);
    for (const part of taught) platform.classroomMembers.put(part);
  }
}

/** Whoever may sign in again has their places in the school again. */
export function resumePlaces({ memberships }: Platform, user_id: string, school_id: string) {
  for (const { id } of memberships.all({ user_id, school_id, status: 'disabled' })) {
    memberships.change(id, { status: 'active' });
  }
}

/** In earlier releases graduates stayed pupils, in their classes, and their accounts with the school. */
export function moveGraduates(platform: Platform) {
  const { memberships, schoolProfiles, store } = platform;
  store.together(() => {
    for (const { user_id, school_id } of schoolProfiles.all({ status: 'graduated' })) {
      const held = memberships.all({ user_id, school_id });
      const general = held.find(({ class_id, role }) => !class_id && role === 'student');
      if (!general) continue;
      memberships.change(general.id, { role: 'alumni' });
      memberships.delete(held.filter(isPupil).map(({ id }) => id));
      leaveRooms(platform, general);
    }
    for (const { user_id } of memberships.all({ role: 'alumni' })) releaseFormer(platform, user_id);
  });
}
