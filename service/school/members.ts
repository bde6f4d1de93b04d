import { randomUUID } from 'node:crypto';
import { isStaff } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Membership, Person, SchoolClass } from '../records.ts';
import { log } from './logs.ts';

// Who belongs to which school and class. These places are the only record of it.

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
    if (class_id && (!general || (status === 'active' && general.status !== 'active'))) {
      const inSchool = general?.role ?? (role === 'student' ? 'student' : 'staff');
      takePlace(platform, actor, { school_id, class_id: null, user_id, role: inSchool }, status);
    }
    if (!class_id && !isStaff(role)) endDelegations(platform, { school_id, user_id });
    const action = known ? 'member.update' : 'member.add';
    log(platform, actor, action, { school_id, class_id, subject: { id: user_id } });
    return memberships.put({ id: known?.id ?? randomUUID(), ...place, status });
  });
}

/** Whoever leaves a school leaves its classes too, and gives back what it had handed to them. */
export function endPlace(platform: Platform, actor: Person, place: Membership) {
  const { memberships, store } = platform;
  const { school_id, class_id, user_id } = place;
  store.together(() => {
    const ended = class_id ? [place] : memberships.all({ school_id, user_id });
    memberships.delete(ended.map(({ id }) => id));
    if (!class_id) endDelegations(platform, { school_id, user_id });
    log(platform, actor, 'member.remove', { school_id, class_id, subject: { id: user_id } });
  });
}

function endDelegations(
  { delegations }: Platform,
  { school_id, user_id }: Pick<Membership, 'school_id' | 'user_id'>,
) {
  for (const { id } of delegations.all({ delegatee_user_id: user_id, school_id, status: 'active' }))
    delegations.change(id, { status: 'revoked' });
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
  for (const former of leading) if (former.user_id !== next) endPlace(platform, actor, former);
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
