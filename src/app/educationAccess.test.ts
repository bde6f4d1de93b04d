/*
 * Covers both halves of the module. The table hands rights and a role straight to
 * getTarnisEducationAccess and compares the flags that come out true. The last test goes through
 * the stores, with the request mocked, to see when rights are loaded and whose they are.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { getMyTarnisPermissions } from '#api/learning/permissions.ts';
import type { SessionUser } from '#api/session.ts';
import {
  educationAccess,
  getTarnisEducationAccess,
  loadPermissions,
  type EducationAccess,
} from '#app/educationAccess.ts';
import { user } from '#app/stores.ts';

vi.mock('#api/learning/permissions.ts', () => ({ getMyTarnisPermissions: vi.fn() }));

const named = { id: '1', name: 'One' };
const schoolWhere = (role: string) => [{ school: named, membership: { role }, permissions: [] }];
const classes = [{ school: named, class: named, membership: { role: 'student' }, permissions: [] }];

/**
 * What an administrator and a principal both get. The blank at the end of the first piece keeps
 * the joined names apart.
 */
const leading = 'hasTeachingManagement canCreateClassroom canManageTeachingContent '.concat(
  'canSeeTeachingCreationNav canManageAccounts canUseEducationConsole teaches',
);
/**
 * Both flags follow from any one scope, or from being an administrator.
 */
const learning = 'hasEducationScope canUseSchoolLearning';

// Each row holds a name, the two arguments and the flags expected, parted by blanks. Roles are
// compared with their case: "Principal" leads nothing, yet still teaches, as it is neither student
// nor alumni. In the last row the inner object has no global_role or is_super_admin, so its
// classes don't count, while the console grant beside it does.
test.each<[string, Parameters<typeof getTarnisEducationAccess>, string]>([
  ['nobody', [null, null], ''],
  ['an administrator without rights', [null, { role: 'admin' }], `isAdmin ${learning} ${leading}`],
  ['another spelling', [{ global_role: 'Admin' }, { role: 'user' }], ''],
  [
    'a principal, written with blanks',
    [{ schools: schoolWhere(' principal ') }, null],
    `isPrincipal hasSchoolScope ${learning} ${leading}`,
  ],
  [
    'a Principal',
    [{ schools: schoolWhere('Principal') }, null],
    `hasSchoolScope teaches ${learning}`,
  ],
  ['a pupil', [{ classes }, { role: 'user' }], `hasClassScope ${learning}`],
  [
    'a deputy',
    [{ delegations: [{ school_id: 's', permissions: [] }] }, null],
    `hasDelegationScope teaches ${learning}`,
  ],
  [
    'a wrapped answer',
    [{ permission_snapshot: { is_super_admin: false, classes } }, null],
    `hasClassScope ${learning}`,
  ],
  [
    'a wrapper that holds no rights but grants the console',
    [{ permission_snapshot: { classes }, console_access: { can_use_console: true } }, null],
    'canUseEducationConsole',
  ],
])('%s may see just that', (_, [permissions, person], expected) => {
  const access = getTarnisEducationAccess(permissions, person);
  // Collects every true flag, so one too many fails the test as well as one missing.
  const granted = (Object.keys(access) as (keyof EducationAccess)[]).filter((key) => access[key]);
  expect(granted.toSorted()).toEqual(expected.split(' ').filter(Boolean).toSorted());
});

test('the rights are loaded once for each person, and a late answer is not the next one’s', async () => {
  const sees = () => get(educationAccess).canUseSchoolLearning;
  // Held open by hand, so that the first person's answer can arrive after the second has signed
  // in.
  const first = Promise.withResolvers<object>();
  vi.mocked(getMyTarnisPermissions).mockReturnValueOnce(first.promise);
  user.set({ id: 'u1', role: 'user' } as SessionUser);
  const loads = [loadPermissions(), loadPermissions()];

  vi.mocked(getMyTarnisPermissions).mockRejectedValueOnce('Offline');
  user.set({ id: 'u2', role: 'user' } as SessionUser);
  // The failure is swallowed, so this resolves and leaves the second person without rights.
  await loadPermissions();
  first.resolve({ classes });
  await Promise.all(loads);
  // The late answer is stored under u1, and the permissions store gives null for anybody else.
  expect(sees()).toBe(false);
  // One request for both calls of u1, and the failed one of u2.
  expect(getMyTarnisPermissions).toHaveBeenCalledTimes(2);

  vi.mocked(getMyTarnisPermissions).mockResolvedValue({ classes });
  await loadPermissions();
  await loadPermissions();
  expect(sees()).toBe(true);
  // The failure let u2 ask again; after the success the second call sends nothing.
  expect(getMyTarnisPermissions).toHaveBeenCalledTimes(3);
});
