/*
 * Corrects a name in the dialog while the service holds a newer state of the same account. The
 * listed row says `login_enabled: true`, `getUserById` says false, and only the name is touched,
 * so the update has to carry false.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import EditUserModal from '#administration/people/EditUserModal.svelte';
import { getUserById, updateUserById, type AdminUserRow } from '#api/people.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('#api/people.ts', { spy: true });

test('a corrected name opens no account that another administrator has closed meanwhile', async () => {
  await switchLocale('en-US');
  const listed = {
    id: 'li',
    name: 'Li',
    email: 'li@x.cn',
    role: 'user',
    login_enabled: true,
    created_at: 1,
  } as AdminUserRow;
  vi.mocked(getUserById).mockResolvedValue({ ...listed, login_enabled: false } as never);
  vi.mocked(updateUserById).mockResolvedValue(true);
  const onSave = vi.fn();
  const screen = await render(EditUserModal, { show: true, selectedUser: listed, onSave });
  await screen.getByLabelText('Name').fill('Li Lei');
  await screen.getByRole('button', { name: 'Save Changes' }).click();
  // The confirmation has a button of the same name, so the search is limited to the `alertdialog`.
  await screen.getByRole('alertdialog').getByRole('button', { name: 'Save Changes' }).click();
  await expect.poll(() => onSave.mock.calls.length).toBe(1);
  expect(vi.mocked(updateUserById).mock.lastCall?.[2]).toMatchObject({
    name: 'Li Lei',
    role: 'user',
    login_enabled: false,
  });
});
