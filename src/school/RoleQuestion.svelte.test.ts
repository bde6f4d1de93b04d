/*
 * Checks in three places that a single arrow key on a focused list, which changes its value at
 * once, doesn't save a change with consequences. Each `open…` function fills the mocked API,
 * renders its component and returns the mock that a save would call. One shared test then goes
 * through declining and agreeing.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { getClassroom, updateClassroomMember } from '#api/learning/classrooms.ts';
import {
  listTarnisPermissionSchoolMembers,
  listTarnisPermissionSchools,
  updateTarnisPermissionSchoolMember,
} from '#api/learning/schools.ts';
import ClassroomMembersTab from '#classrooms/members/ClassroomMembersTab.svelte';
import { ClassroomDesk } from '#classrooms/workspace/classroomDesk.svelte.ts';
import AccessControl from '#knowledge/AccessControl.svelte';
import { SchoolMembers } from '#school/members.svelte.ts';
import { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';
import SchoolMembersTab from '#school/tabs/SchoolMembersTab.svelte';

vi.mock('#api/learning/classrooms.ts');
vi.mock('#api/learning/permissions.ts');
vi.mock('#api/learning/schools.ts');

const member = { id: 'm', user_id: 'u', name: 'Li', user: { id: 'u', name: 'Li' } };

/**
 * The answer has to be set before `desk.load()` asks for it, and the tab is rendered with the
 * loaded desk. `manage_members` is granted because the test goes on to change a role.
 */
async function openClassroom() {
  vi.mocked(getClassroom).mockResolvedValue({
    members: [{ ...member, role: 'student' }],
    permissions: { manage_members: true },
  } as Awaited<ReturnType<typeof getClassroom>>);
  const desk = new ClassroomDesk('c');
  await desk.load();
  await render(ClassroomMembersTab, { desk });
  return vi.mocked(updateClassroomMember);
}
async function openSchool() {
  const groups = [{ school: { id: 's', name: 'School' } }];
  vi.mocked(listTarnisPermissionSchools).mockResolvedValue({ groups });
  const items = [{ ...member, role: 'staff' }];
  vi.mocked(listTarnisPermissionSchoolMembers).mockResolvedValue({ items });
  const workspace = new SchoolWorkspace();
  await workspace.load();
  await render(SchoolMembersTab, { workspace, members: new SchoolMembers(workspace) });
  return vi.mocked(updateTarnisPermissionSchoolMember);
}
/**
 * This component saves nothing itself but reports to `onChange`, so that is the mock to watch.
 */
async function openAccess() {
  const onChange = vi.fn();
  await render(AccessControl, { accessControl: { read: { user_ids: ['u'] } }, onChange });
  return onChange;
}

// Each row names the slip, the opener, the label of the list, the value it must keep and a part of
// the warning.
test.each([
  ['a pupil a teacher', openClassroom, 'Role: Li', 'student', /manage this class/],
  ['a teacher a pupil', openSchool, 'Role', 'staff', /lose their classes/],
  ['papers public', openAccess, 'Visibility', 'private', /list of the people/],
])('one key does not make %s: it asks first', async (_slip, open, label, held, loss) => {
  const saved = await open();
  const list = page.getByRole('combobox', { name: label, exact: true }).last();
  await expect.element(list).toHaveValue(held);
  (list.element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByText(loss)).toBeVisible();
  // While the question is open the list still shows the old value, not the one the key picked.
  await expect.element(list).toHaveValue(held);
  await userEvent.keyboard('{Escape}');
  expect(saved).not.toHaveBeenCalled();

  // After Escape the focus has to be back on the list; the next arrow key goes to whatever holds
  // it.
  await expect.element(list).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}');
  await page.getByRole('alertdialog').getByRole('button').last().click();
  // The save may come a moment after the click, so the count is polled.
  await expect.poll(() => saved.mock.calls.length).toBe(1);
});
