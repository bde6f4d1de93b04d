import type { Context } from 'hono';
import { refuse, type Visit } from '../base/http.ts';
import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Membership, Person } from '../records.ts';
import { permissionsOf } from './templates.ts';

/** What an action is about: a school, a class in it, a student. */
export interface Scope {
  school_id?: string | null;
  class_id?: string | null;
  student_id?: string | null;
}

export interface Step {
  key: string;
  status: 'pass' | 'fail' | 'info';
  detail?: { school_role?: string; class_role?: string };
}

/** Whether a person may do something, with each reason for and against it. */
export function decide(platform: Platform, person: Person, action: string, scope: Scope) {
  const reasons = reasonsFor(platform, person, action, scope);
  const allowed =
    reasons.some(({ holds }) => holds) && !reasons.some(({ forbids, holds }) => forbids && !holds);
  const explanations = reasons.map(({ key, holds, detail }): Step => {
    // Where another reason suffices, a missing one speaks against nothing.
    const status = holds ? 'pass' : allowed ? 'info' : 'fail';
    return { key, status, detail };
  });
  return { allowed, explanations };
}

interface Reason extends Omit<Step, 'status'> {
  holds: boolean;
  /** Without it nothing else helps. */
  forbids?: boolean;
}

function reasonsFor(platform: Platform, person: Person, action: string, scope: Scope): Reason[] {
  const { login_enabled, role, id } = person;
  if (!login_enabled || role === 'pending') {
    return [{ key: 'account', holds: false, forbids: true }];
  }
  if (role === 'admin') return [{ key: 'system_admin', holds: true }];

  const { class_id, student_id } = scope;
  if (action.startsWith('personal.')) {
    return [{ key: 'personal_owner', holds: !student_id || student_id === id }];
  }

  const school_id = class_id ? platform.schoolClasses.get(class_id)?.school_id : scope.school_id;
  const places = placesOf(platform, id);
  /** A right over students reaches those who have a place there themselves. */
  const reaches = (place: Partial<Membership>) =>
    !student_id || platform.memberships.find({ ...place, user_id: student_id, status: 'active' });
  const roleIn = (place: Membership | undefined, there: Partial<Membership>) => ({
    holds: !!place && permissionsOf(place).includes(action) && !!reaches(there),
    role: place?.role,
  });

  const reasons: Reason[] = [];
  if (action.startsWith('student.') && student_id) {
    reasons.push({ key: 'student_self', holds: student_id === id });
    const binding = { parent_user_id: id, student_user_id: student_id, status: 'active' } as const;
    if (action === 'student.report.view' && platform.parentBindings.find(binding)) {
      reasons.push({ key: 'parent_binding', holds: true });
    }
  }
  if (school_id) {
    const place = best(places.filter((held) => !held.class_id && held.school_id === school_id));
    const { holds, role: school_role } = roleIn(place, { school_id });
    reasons.push({ key: 'school_role', holds, detail: { school_role } });
  } else {
    reasons.push({ key: 'school_scope', holds: false });
  }
  if (action.startsWith('school.')) return reasons;
  if (class_id) {
    const place = places.find((held) => held.class_id === class_id);
    const { holds, role: class_role } = roleIn(place, { class_id });
    reasons.push({ key: 'class_role', holds, detail: { class_role } });
  } else {
    reasons.push({ key: 'class_scope', holds: false });
  }
  return reasons;
}

/** Whoever has several places in one school uses the one that allows most. */
const best = (places: Membership[]) =>
  places.toSorted((one, other) => permissionsOf(other).length - permissionsOf(one).length).at(0);

/** Whose school or class it is decides: a right in a school holds in all its classes. */
export const maySchool = (platform: Platform, person: Person, action: string, scope: Scope) =>
  decide(platform, person, action, scope).allowed;

/** A person's rights in all schools, as the client asks for them when it starts. */
export function snapshotOf(platform: Platform, { id, role }: Person) {
  const { schools, schoolClasses, campuses } = platform;
  const places = placesOf(platform, id).flatMap((place) => {
    const school = schools.get(place.school_id);
    const grant = { membership: { role: place.role }, permissions: permissionsOf(place) };
    return school
      ? [{ place, grant: { school: { id: school.id, name: school.name }, ...grant } }]
      : [];
  });
  return {
    global_role: role,
    is_super_admin: role === 'admin',
    schools: places.filter(({ place }) => !place.class_id).map(({ grant }) => grant),
    classes: places.flatMap(({ place, grant }) => {
      const found = place.class_id && schoolClasses.get(place.class_id);
      if (!found) return [];
      const { id: classId, name, grade, campus_id } = found;
      const campus = campus_id ? campuses.get(campus_id) : undefined;
      return [
        {
          ...grant,
          class: { id: classId, name, grade, campus_id },
          campus: campus ? { id: campus.id, name: campus.name } : null,
        },
      ];
    }),
    delegations: platform.delegations
      .all({ delegatee_user_id: id, status: 'active' })
      .filter(({ expires_at }) => !expires_at || expires_at * 1000 > Date.now()),
  };
}

/** Refuses whoever lacks a right in a school or class. */
export function requireRight(
  c: Context<Visit>,
  platform: Platform,
  action: string,
  scope: Scope,
): void {
  if (maySchool(platform, c.var.person, action, scope)) return;
  refuse(
    c,
    403,
    '你在这里没有这项权限，请联系学校的校长。',
    'You may not do this here. Ask the principal of the school.',
  );
}
