import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { dayBegins, today } from './hours.ts';
import { maySchool } from './rights.ts';

/** What a school can hand to a teacher. */
export const POWERS = [
  'create_student',
  'reset_student_password',
  'freeze_student',
  'set_time_rule',
  'view_student_statistics',
  'transfer_student',
] as const;
export type Power = (typeof POWERS)[number];

export const delegationsOf = ({ delegations }: Platform, { id }: Person) =>
  delegations
    .all({ delegatee_user_id: id, status: 'active' })
    .filter(({ expires_at }) => !expires_at || expires_at > now());

interface Scope {
  school_id: string;
  /** The classes that it is about; none for the whole school. */
  class_ids?: string[];
}

/** What has been handed to somebody that lets them do this. */
const handed = (platform: Platform, person: Person, power: Power, scope: Scope) =>
  delegationsOf(platform, person).filter(
    ({ school_id, class_id, permissions }) =>
      school_id === scope.school_id &&
      permissions.includes(power) &&
      (!class_id || scope.class_ids?.includes(class_id)),
  );

/** Whether somebody may do this: because they run the school, or because it was handed to them. */
export const hasPower = (platform: Platform, person: Person, power: Power, scope: Scope): boolean =>
  maySchool(platform, person, 'school.member.manage', { school_id: scope.school_id }) ||
  handed(platform, person, power, scope).some(
    (delegation) => power !== 'create_student' || !isUsedUp(platform, person, delegation),
  );

/** Whether somebody may open accounts, but no more of them this month. */
export const hasOpenedEnough = (platform: Platform, person: Person, scope: Scope) =>
  handed(platform, person, 'create_student', scope).length > 0 &&
  !hasPower(platform, person, 'create_student', scope);

function isUsedUp(
  { schoolLogs }: Platform,
  { id }: Person,
  { school_id, max_users_monthly }: { school_id: string; max_users_monthly: number | null },
) {
  if (!max_users_monthly) return false;
  const [year, month] = today().split('-').map(Number);
  const begins = dayBegins(year, month - 1);
  const made = schoolLogs
    .all({ actor_id: id, school_id })
    .filter(({ action, created_at }) => action === 'account.create' && created_at >= begins);
  return made.length >= max_users_monthly;
}
