/*
 * Opens the password dialog for one person, copies, closes, and opens it for another, to see that
 * nothing of the first is left.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { copyToClipboard } from '#components/common/clipboard.ts';
import InitialPasswordModal from '#school/InitialPasswordModal.svelte';

vi.mock('#components/common/clipboard.ts');

test('each opening shows its own person, even with the same password', async () => {
  vi.mocked(copyToClipboard).mockResolvedValue(true);
  const onClose = vi.fn();
  // Both accounts share email and password, so only the name tells them apart. A dialog that
  // noticed a new person by the password alone would fail here.
  const account = (name: string) => ({ name, email: 'a@b.cn', password: 'Kf7m-Rw2q' });
  const screen = await render(InitialPasswordModal, {
    show: true,
    credential: account('Anna'),
    onClose,
  });
  // An Enter too many copies it.
  await expect.element(screen.getByRole('button', { name: 'Copy' })).toHaveFocus();
  await screen.getByRole('button', { name: 'Copy' }).click();
  await expect.element(screen.getByRole('button', { name: 'Copied' })).toBeVisible();
  await screen.getByRole('button', { name: 'Close' }).click();
  expect(onClose).toHaveBeenCalledOnce();
  // `onClose` is a mock and changes nothing, so the test hides the dialog itself, as a parent
  // would.
  await screen.rerender({ show: false, credential: undefined });
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();

  await screen.rerender({ show: true, credential: account('Ben') });
  await expect.element(screen.getByText('Ben')).toBeVisible();
  // The button had turned to "Copied" for Anna; for Ben it must offer "Copy" again.
  await expect.element(screen.getByRole('button', { name: 'Copy' })).toBeVisible();
});
