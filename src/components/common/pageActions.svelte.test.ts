/*
 * Runs a real `PageActions` behind its banner and counts the success toasts.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import OperationBanner from '#components/common/OperationBanner.svelte';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { toast } from '#components/common/toast.ts';

vi.mock('#components/common/toast.ts', { spy: true });

test('whoever is far from the line hears of each action, also where two end alike', async () => {
  const actions = new PageActions();
  // Getters make the banner read the current state each time, not a copy from the start.
  const { container } = await render(OperationBanner, {
    get error() {
      return actions.error;
    },
    get message() {
      return actions.message;
    },
  });
  // Pushes the line out of view, which is when a toast is expected.
  container.style.marginTop = '200vh';
  for (const times of [1, 2]) {
    await actions.run('rate', async () => 'Rated');
    await expect.poll(() => vi.mocked(toast.success).mock.calls).toHaveLength(times);
  }

  // An old message that an error has hidden says nothing of the next action.
  actions.error = 'Choose a class first';
  // Held open so that the cleared state can be seen while the action is still running.
  const next = Promise.withResolvers<void>();
  const run = actions.run('add', () => next.promise);
  expect(actions).toMatchObject({ error: '', message: '' });
  next.resolve();
  await run;
});
