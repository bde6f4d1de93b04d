import { expect, test, vi } from 'vitest';
import {
  updateTarnisPermissionClass,
  upsertTarnisPermissionClassMember,
} from '#api/learning/schools.ts';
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
  const changes = { name: '2', campus_id: null };
  expect(updateTarnisPermissionClass).toHaveBeenCalledWith('s', 'c', changes);
  expect(upsertTarnisPermissionClassMember).not.toHaveBeenCalled();
});
