/*
 * Renders the import form in a browser and follows one typed list through a change of school, an
 * unmount and a commit. The text belongs to the school id, so it has to come back with that id and
 * be gone once the import has succeeded.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { commitTarnisPermissionStudentImport } from '#api/learning/schools.ts';
import { IMPORT_HEADER, SchoolMembers } from '#school/members.svelte.ts';
import { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';
import StudentImport from '#school/tabs/StudentImport.svelte';

vi.mock('#api/learning/permissions.ts');
vi.mock('#api/learning/schools.ts');

test('a list waits for the school that it was typed for, until it is in', async () => {
  const open = (schoolId: string) => {
    const workspace = new SchoolWorkspace();
    Object.assign(workspace, { schoolId, classId: 'c' });
    const members = new SchoolMembers(workspace);
    return { workspace, members, screen: render(StudentImport, { workspace, members }) };
  };
  const { workspace, screen } = open('first');
  const list = (await screen).getByRole('textbox');
  await list.fill(`${IMPORT_HEADER}\nLi,li@a.cn`);
  workspace.schoolId = 'second';
  await expect.element(list).toHaveValue(`${IMPORT_HEADER}\n`);
  workspace.schoolId = 'first';
  await expect.element(list).toHaveValue(`${IMPORT_HEADER}\nLi,li@a.cn`);
  await (await screen).unmount();

  // The workspace and the members are new here, so the list must have been kept outside both and
  // outside the component.
  const again = open('first');
  // The locator searches the page again at each use and so finds the new text box.
  await expect.element(list).toHaveValue(`${IMPORT_HEADER}\nLi,li@a.cn`);
  vi.mocked(commitTarnisPermissionStudentImport).mockResolvedValueOnce({ created_count: 1 });
  await again.members.commitImport();
  await (await again.screen).unmount();

  open('first');
  await expect.element(list).toHaveValue(`${IMPORT_HEADER}\n`);
});
