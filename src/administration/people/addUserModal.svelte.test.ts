/*
 * Mounts the dialog for adding users with the account API and the toasts spied on, and holds back
 * an answer of `addUser` with a promise that the test resolves by hand. Both tests close the
 * dialog while that request is pending; one reopens it after the answer, the other before. The
 * call of `onSave` tells that the late answer has been dealt with.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AddUserModal from '#administration/people/AddUserModal.svelte';
import { addUser } from '#api/identity.ts';
import { toast } from '#components/common/toast.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('#api/identity.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

test('an import goes on behind the closed dialog, which then says what it left out', async () => {
  await switchLocale('en-US');
  const first = Promise.withResolvers<never>();
  vi.mocked(addUser).mockReturnValueOnce(first.promise).mockRejectedValue('This email is taken.');
  const onSave = vi.fn();
  const screen = await render(AddUserModal, { show: true, onSave });
  await screen.getByRole('tab', { name: 'CSV Import' }).click();
  const rows = ['Name,Email,Password,Role', 'Li,li@x.cn,Passw0rd,user', 'Wu', 'Mo,mo@x.cn,a,user'];
  const panel = screen.getByRole('tabpanel', { name: 'CSV Import' });
  await panel.getByLabelText('CSV Import').upload(new File([rows.join('\n')], 'class.csv'));
  await screen.getByRole('button', { name: 'Import' }).click();
  await screen.getByRole('button', { name: 'Close' }).click();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();

  first.resolve({ id: 'li' } as never);
  await expect.poll(() => onSave.mock.calls.length).toBe(1);
  expect(toast.success).toHaveBeenCalledWith('Successfully imported 1 user.');
  await screen.rerender({ show: true });
  await expect
    .element(screen.getByRole('list', { name: 'Rows that were not imported' }))
    .toHaveTextContent('Row 3: invalid format.Row 4: This email is taken.');
});

test('an account that is stored late leaves what is being written about the next person', async () => {
  await switchLocale('en-US');
  const answer = Promise.withResolvers<never>();
  vi.mocked(addUser).mockReturnValueOnce(answer.promise);
  const onSave = vi.fn();
  const screen = await render(AddUserModal, { show: true, onSave });
  const name = screen.getByLabelText('Name');
  await name.fill('Li');
  await screen.getByLabelText('Email').fill('li@x.cn');
  await screen.getByLabelText('Password', { exact: true }).fill('Passw0rd');
  await screen.getByRole('button', { name: 'Save' }).click();
  await screen.getByRole('button', { name: 'Close' }).click();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();

  await screen.rerender({ show: true });
  // A locator looks its element up at each use, so `name` finds the field of the reopened dialog.
  await name.fill('Mo');
  answer.resolve({ id: 'li' } as never);
  await expect.poll(() => onSave.mock.calls.length).toBe(1);
  // Waiting for the button first makes sure that the name is read after the late answer has taken
  // effect.
  await expect.element(screen.getByRole('button', { name: 'Save' })).toBeEnabled();
  await expect.element(name).toHaveValue('Mo');
});
