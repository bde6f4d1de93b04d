import { derived, get, writable } from 'svelte/store';
import {
  getMyTarnisPermissions,
  type PermissionAnswer,
  type PermissionSnapshot,
  type SchoolGrant,
} from '#api/learning/permissions.ts';
import type { SessionUser } from '#api/session.ts';
import { user } from '#app/stores.ts';
import { loadOnce } from '#base/loadOnce.ts';

/** What school and role let a person see. The service checks every right itself. */
export interface EducationAccess {
  isAdmin: boolean;
  isPrincipal: boolean;
  hasSchoolScope: boolean;
  hasClassScope: boolean;
  hasDelegationScope: boolean;
  hasEducationScope: boolean;
  hasTeachingManagement: boolean;
  canManageAccounts: boolean;
  canUseEducationConsole: boolean;
  canCreateClassroom: boolean;
  canUseSchoolLearning: boolean;
  /** Has students, and isn't only one. */
  teaches: boolean;
  canManageTeachingContent: boolean;
  canSeeTeachingCreationNav: boolean;
}

/** The rights bare, or wrapped in an answer that adds what the service has worked out. */
type Permissions = (PermissionSnapshot & PermissionAnswer) | null | undefined;
type Person = Pick<SessionUser, 'role'> | null | undefined;

export function getTarnisEducationAccess(permissions: Permissions, person: Person) {
  const snapshot = snapshotIn(permissions);
  const granted = permissions?.console_access;

  const isAdmin =
    person?.role === 'admin' ||
    snapshot.is_super_admin === true ||
    snapshot.global_role === 'admin';
  const schools = snapshot.schools ?? [];
  const isPrincipal = schools.some(({ membership }) => membership?.role?.trim() === 'principal');
  const leads = isAdmin || isPrincipal;
  const places = [...schools, ...(snapshot.classes ?? [])];
  const hasSchoolScope = schools.length > 0;
  const hasClassScope = Boolean(snapshot.classes?.length);
  const hasDelegationScope = Boolean(snapshot.delegations?.length);
  const hasEducationScope = isAdmin || hasSchoolScope || hasClassScope || hasDelegationScope;

  return {
    isAdmin,
    isPrincipal,
    hasSchoolScope,
    hasClassScope,
    hasDelegationScope,
    hasEducationScope,
    hasTeachingManagement: leads,
    canManageAccounts: leads || granted?.can_manage_accounts === true,
    canUseEducationConsole: leads || granted?.can_use_console === true,
    canCreateClassroom: leads,
    canUseSchoolLearning: hasEducationScope,
    teaches: leads || hasDelegationScope || places.some(isStaff),
    canManageTeachingContent: leads,
    canSeeTeachingCreationNav: leads,
  } satisfies EducationAccess;
}

export const canUseEducationConsole = (permissions: Permissions, person: Person) =>
  getTarnisEducationAccess(permissions, person).canUseEducationConsole;

const isStaff = ({ membership }: Pick<SchoolGrant, 'membership'>) =>
  !['student', 'alumni'].includes(membership?.role);

function snapshotIn(permissions: Permissions): PermissionSnapshot {
  const inner = permissions?.permission_snapshot;
  const isSnapshot = inner && (inner.global_role || 'is_super_admin' in inner);
  return (isSnapshot ? inner : permissions) ?? {};
}

// The signed-in person's own

const held = writable<{ userId: string; permissions: Permissions }>();
let asked: { userId: string; load: () => Promise<void> } | undefined;

/**
 * Loads the person's rights, once; the sidebar does it for every page. After a failure, of which
 * nothing is said, the next call tries again. Pages that depend on them may wait for it.
 */
export async function loadPermissions() {
  const userId = get(user)?.id;
  if (!userId) return;
  if (asked?.userId !== userId) {
    const load = async () => held.set({ userId, permissions: await getMyTarnisPermissions() });
    asked = { userId, load: loadOnce(load) };
  }
  await asked.load().catch(() => {});
}

/** They have changed on this page, as when somebody agrees to join a school. */
export function renewPermissions() {
  asked = undefined;
  return loadPermissions();
}

/** null until they are loaded, and for good when they can't be. */
export const permissions = derived([held, user], ([$held, $user]) =>
  $held && $held.userId === $user?.id ? $held.permissions : null,
);

/** Until the rights are loaded, the person's role alone decides. */
export const educationAccess = derived([permissions, user], ([$permissions, $user]) =>
  getTarnisEducationAccess($permissions, $user),
);
