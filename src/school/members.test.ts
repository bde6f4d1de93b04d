/*
 * Checks the promises that SchoolMembers and SchoolWorkspace make when requests fail or choices
 * change. The service modules are mocked, while the workspace and the members are real, so each
 * test goes from typed fields through the actual logic to the mocked requests. Most begin with a
 * workspace that has one school with two classes, the first of them chosen; the last one sets the
 * school by hand.
 */
import { expect, test, vi } from 'vitest';
import { createTarnisEducationAccount } from '#api/education.ts';
import {
  commitTarnisPermissionStudentImport,
  listTarnisPermissionSchoolMembers,
  listTarnisPermissionSchools,
  previewTarnisPermissionStudentImport,
  updateTarnisPermissionSchoolMember,
  upsertTarnisPermissionSchoolMember,
} from '#api/learning/schools.ts';
import { searchUsers } from '#api/people.ts';
import { SchoolMembers } from '#school/members.svelte.ts';
import { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

// Vitest moves these calls above the imports, so the modules under test already get the mocked
// functions. Without an answer set, a mocked function gives undefined.
vi.mock('#api/education.ts');
vi.mock('#api/learning/permissions.ts');
vi.mock('#api/learning/schools.ts');
vi.mock('#api/people.ts');

async function start() {
  const classes = [
    { id: 'c1', name: '1' },
    { id: 'c2', name: '2' },
  ];
  const school = { id: 's', name: 'School' };
  vi.mocked(listTarnisPermissionSchools).mockResolvedValue({ groups: [{ school, classes }] });
  const workspace = new SchoolWorkspace();
  await workspace.load();
  // Loading has already chosen the only school, since none was chosen before. The class has to be
  // picked by hand.
  await workspace.selectClass('c1');
  return new SchoolMembers(workspace);
}

test('the password of a new account shows, whatever fails after that', async () => {
  const members = await start();
  vi.mocked(createTarnisEducationAccount).mockResolvedValue({
    user: { id: 'u' },
    initial_password: 'Kf7m-Rw2q-9TxB',
  });
  // The account is made and then the membership fails. It takes a role other than student, because
  // createAccount saves no separate membership for students.
  vi.mocked(upsertTarnisPermissionSchoolMember).mockRejectedValueOnce('Not now');
  // The spaces around the address check the trimming as well.
  Object.assign(members.account, { email: ' a@b.cn', name: 'A', role: 'staff' });
  await members.createAccount();
  expect(members.credential).toEqual({ email: 'a@b.cn', name: 'A', password: 'Kf7m-Rw2q-9TxB' });
  expect(members.actions.error).toBe('Not now');
});

test('a new account joins the class that the form shows, and none where it shows none', async () => {
  const members = await start();
  const joined = async () => {
    // Typed afresh for each round, as createAccount sends nothing while either field is empty.
    Object.assign(members.account, { email: 'a@b.cn', name: 'A' });
    await members.createAccount();
    return vi.mocked(createTarnisEducationAccount).mock.lastCall;
  };
  expect(members.accountClassId).toBe('c1');
  expect(await joined()).toMatchObject([{ school_class_id: 'c1' }]);
  // Choosing none overrides the class in scope, and the empty id leaves the request as undefined.
  members.accountClassId = '';
  expect(await joined()).toMatchObject([{ school_class_id: undefined }]);
});

test('a colleague leads the class in scope only where that was chosen', async () => {
  const members = await start();
  members.account.role = 'staff';
  expect(members.accountClassId).toBe('');
  members.accountClassId = 'c2';
  // Both roles are other than student, so the derived class isn't worked out again and c2 stays.
  members.account.role = 'campus_director';
  expect(members.accountClassId).toBe('c2');
});

// One identifier for each way of looking somebody up: an address in other capitals, a number with
// dashes and a plain id.
test.each(['Li@tarnis.local', '138-0013-8000', 'li'])(
  'whoever adds "%s", who is there already, is asked before that changes their role',
  async (identifier) => {
    const members = await start();
    const user = { id: 'li', name: 'Li', email: 'li@tarnis.local' };
    // The membership is m and the person is li. The update further down has to name m.
    const items = [{ id: 'm', user_id: 'li', role: 'student', user }];
    vi.mocked(listTarnisPermissionSchoolMembers).mockResolvedValue({ items });
    // Only the phone number needs this search; the other two are matched in the list itself.
    vi.mocked(searchUsers).mockResolvedValue([user]);
    members.added.school = { identifier, role: 'principal' };
    await members.add('school');
    expect(upsertTarnisPermissionSchoolMember).not.toHaveBeenCalled();
    expect(members.roleChange).toMatchObject({ name: 'Li', from: 'student', to: 'principal' });
    await members.roleChange?.run();
    expect(updateTarnisPermissionSchoolMember).toHaveBeenCalledWith('s', 'm', {
      role: 'principal',
    });
    // The field is emptied by the agreed change and not by the question.
    expect(members.added.school.identifier).toBe('');
  },
);

test('an import that fails says so, and leaves no preview that reads like a success', async () => {
  const members = await start();
  vi.mocked(previewTarnisPermissionStudentImport).mockResolvedValueOnce({ created_count: 3 });
  await members.previewImport();
  expect(members.imported).toEqual({ created_count: 3 });
  vi.mocked(commitTarnisPermissionStudentImport).mockRejectedValueOnce(
    new Error('The disk is full'),
  );
  await members.commitImport();
  // The commit empties the preview before it asks, so the 3 from above can't pass for imported
  // students.
  expect(members.imported).toBeUndefined();
  expect(members.actions).toMatchObject({ error: 'The disk is full', message: '' });
});

test('the members of one school never stand under the name of another', async () => {
  const workspace = new SchoolWorkspace();
  const list = vi.mocked(listTarnisPermissionSchoolMembers);
  list.mockResolvedValueOnce({ items: [{ id: 'm', user_id: 'u', role: 'staff' }] });
  // Set directly, because selecting would also load the audit and the resources, which this test
  // doesn't need.
  workspace.schoolId = 's';
  workspace.loadMembers();
  // loadMembers starts its requests without handing back a promise, so the test has to wait for
  // the outcome.
  await vi.waitFor(() => expect(workspace.members.school.value?.items).toHaveLength(1));
  list.mockRejectedValueOnce('Offline');
  workspace.schoolId = 'new';
  workspace.loadMembers();
  await vi.waitFor(() => expect(workspace.members.school.failure).toBe('Offline'));
  // The list was cleared when the school changed, before the failing request, so the member of the
  // first school is gone.
  expect(workspace.members.school.value).toBeUndefined();
});
