/*
 * Gives a dialog a loader that fails once and then succeeds, and checks that the failure closes it
 * with a single message and is not remembered.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import ConfirmDialog from '#components/common/ConfirmDialog.svelte';
import LateDialog from '#components/common/LateDialog.svelte';
import { toast } from '#components/common/toast.ts';

vi.mock('#components/common/toast.ts', { spy: true });

test('a dialog that could not be loaded says so, and opens the next time', async () => {
  const load = vi
    .fn()
    .mockRejectedValueOnce(new Error('Offline'))
    .mockResolvedValue({ default: ConfirmDialog });
  let show = $state(true);
  const screen = await render(LateDialog, {
    load,
    // The accessor pair lets the component write `show` back, as a binding would; the poll below
    // waits for that write.
    get show() {
      return show;
    },
    set show(next) {
      show = next;
    },
  });
  await expect.poll(() => show).toBe(false);
  expect(vi.mocked(toast.error)).toHaveBeenCalledOnce();

  show = true;
  await expect.element(screen.getByRole('button', { name: 'Confirm' })).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});
