/*
 * Checks, against mocked service calls, what saving a class sends and what a change of class
 * clears. The saving tests open a class with `edit`, change the form in `editing`, call `save` and
 * compare the arguments that reach `updateTarnisPermissionClass`. The mocks are shared by the
 * tests, so calls recorded by one are still there for the next unless they are cleared.
 */
import { expect, test, vi } from 'vitest';
import { simulateTarnisPermission } from '#api/learning/permissions.ts';
import {
  updateTarnisPermissionClass,
  upsertTarnisPermissionClassMember,
} from '#api/learning/schools.ts';
import { PermissionCheck } from '#school/permissionCheck.svelte.ts';
import { SchoolStructure } from '#school/structure.svelte.ts';
import { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

vi.mock('#api/learning/permissions.ts');
vi.mock('#api/learning/schools.ts');

test('a class that is renamed keeps the teacher whom a colleague has given it meanwhile', async () => {
  const workspace = new SchoolWorkspace();
  workspace.schoolId = 's';
  const structure = new SchoolStructure(workspace);
  structure.edit('class', { id: 'c', name: '1', campus_id: 'east', homeroom_teacher_id: 'old' });
  Object.assign(structure.editing, { name: '2', campusId: '' });
  await structure.save();
  // The emptied campus goes out as null, and the untouched teacher isn't sent at all: sending
  // 'old' would overwrite a colleague's choice.
  const changes = { name: '2', campus_id: null };
  expect(updateTarnisPermissionClass).toHaveBeenCalledWith('s', 'c', changes);
  expect(upsertTarnisPermissionClassMember).not.toHaveBeenCalled();
});

test('what somebody may do in one class is not shown for the next one', async () => {
  const workspace = new SchoolWorkspace();
  const check = new PermissionCheck(workspace);
  vi.mocked(simulateTarnisPermission).mockResolvedValue({ allowed: true });
  check.simulatedUser = 'li@example.com';
  await check.simulate();
  expect(check.simulation.value?.allowed).toBe(true);
  // The answer was there a moment ago, so its absence below comes from the change of class.
  await workspace.selectClass('c2');
  expect(check.simulation.value).toBeUndefined();
});

test('a class goes to another teacher once somebody has agreed to what the former one loses', async () => {
  vi.mocked(updateTarnisPermissionClass).mockClear();
  const workspace = new SchoolWorkspace();
  workspace.schoolId = 's';
  const structure = new SchoolStructure(workspace);
  structure.edit('class', { id: 'c', name: '1', homeroom_teacher_id: 'old' });
  structure.editing.teacherId = 'new';
  await structure.save();
  expect(updateTarnisPermissionClass).not.toHaveBeenCalled();
  // Saving alone only prepares the handover; if there were none, `?.` would skip the call and the
  // next check would fail.
  await structure.handover?.run();
  expect(updateTarnisPermissionClass).toHaveBeenCalledWith('s', 'c', {
    homeroom_teacher_id: 'new',
  });
});
