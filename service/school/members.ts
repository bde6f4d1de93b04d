import { randomUUID } from 'node:crypto';
import type { Platform } from '../platform.ts';
import type { Membership, Person, SchoolClass } from '../records.ts';
import { log } from './logs.ts';

type Place = Pick<Membership, 'school_id' | 'class_id' | 'user_id' | 'role'>;

/** Gives a person a place, or the one they have another role. Who is in a class is in its school. */
export function takePlace(
  platform: Platform,
  actor: Person,
  place: Place,
  status: Membership['status'] = 'active',
): Membership {
  const { memberships } = platform;
  const { school_id, class_id, user_id, role } = place;
  const held = memberships.all({ user_id, school_id });
  const known = held.find((other) => other.class_id === class_id);
  if (known?.role === role && known.status === status) return known;
  return platform.store.together(() => {
    const general = held.find((other) => !other.class_id);
    if (class_id && general?.status !== 'active') {
      const inSchool = general?.role ?? (role === 'student' ? 'student' : 'staff');
      takePlace(platform, actor, { school_id, class_id: null, user_id, role: inSchool });
    }
    if (known && class_id && role !== 'homeroom_teacher') leaveClassLead(platform, known);
    const action = known ? 'member.update' : 'member.add';
    log(platform, actor, action, { school_id, class_id, subject: { id: user_id } });
    return memberships.put({ id: known?.id ?? randomUUID(), ...place, status });
  });
}

/** Whoever leaves a school leaves its classes too. */
export function endPlace(platform: Platform, actor: Person, place: Membership) {
  const { memberships, store } = platform;
  const { school_id, class_id, user_id } = place;
  store.together(() => {
    const ended = class_id ? [place] : memberships.all({ school_id, user_id });
    for (const each of ended) {
      leaveClassLead(platform, each);
      memberships.delete(each.id);
    }
    log(platform, actor, 'member.remove', { school_id, class_id, subject: { id: user_id } });
  });
}

function leaveClassLead({ schoolClasses }: Platform, { class_id, user_id }: Membership) {
  const led = class_id && schoolClasses.get(class_id);
  if (led && led.homeroom_teacher_id === user_id) {
    schoolClasses.change(led.id, { homeroom_teacher_id: null });
  }
}

/** Another homeroom teacher, or none: whoever was it before has no rights in the class any more. */
export function appointHomeroomTeacher(
  platform: Platform,
  actor: Person,
  { id: class_id, school_id, homeroom_teacher_id: before }: SchoolClass,
  next: string | null,
) {
  if (before === next) return;
  const former = before && platform.memberships.find({ class_id, user_id: before });
  if (former && former.role === 'homeroom_teacher') endPlace(platform, actor, former);
  platform.schoolClasses.change(class_id, { homeroom_teacher_id: next });
  if (next) {
    const place = { school_id, class_id, user_id: next, role: 'homeroom_teacher' };
    takePlace(platform, actor, place);
  }
}

/** Whoever may sign in again has their places in the school again. */
export function resumePlaces({ memberships }: Platform, user_id: string, school_id: string) {
  for (const { id } of memberships.all({ user_id, school_id, status: 'disabled' })) {
    memberships.change(id, { status: 'active' });
  }
}
