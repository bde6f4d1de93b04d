/*
 * Checks the hover card of a person against answers that come late, out of order or not at all, by
 * steering `getUserById`.
 */
import { createRawSnippet } from 'svelte';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { getUserById, type Person } from '#api/people.ts';
import UserProfileHover from '#components/common/UserProfileHover.svelte';

vi.mock('#api/people.ts', { spy: true });

const children = createRawSnippet(() => ({ render: () => '<span>L</span>' }));

test('a card shows the person it stands for now, whoever was asked for before', async () => {
  // Keeps the resolver of each request by id, so that the test decides which answer comes first.
  const answers: Record<string, (person: Person) => void> = {};
  vi.mocked(getUserById).mockImplementation(
    (_, id) => new Promise((resolve) => (answers[id] = resolve)),
  );
  const screen = await render(UserProfileHover, { user: { id: 'a', name: 'Lin' }, children });
  await screen.getByRole('button', { name: 'Lin User profile' }).hover();
  await expect.poll(() => answers.a).toBeDefined();
  await screen.rerender({ user: { id: 'b', name: 'Chen' } });
  await expect.poll(() => answers.b).toBeDefined();
  // The newer request is answered first; Lin's late answer must not replace Chen's card. The
  // status is looked up with its tags as plain text, so it must not be rendered as HTML.
  answers.b({ id: 'b', name: 'Chen', is_active: false, status_message: '<b>Away</b> today' });
  answers.a({ id: 'a', name: 'Lin', is_active: true });

  await expect.element(screen.getByText('<b>Away</b> today')).toBeVisible();
  await expect.element(screen.getByText('Lin')).not.toBeInTheDocument();
});

test('a person who cannot be loaded has no card and no message', async () => {
  vi.mocked(getUserById).mockRejectedValue('Not found');
  const screen = await render(UserProfileHover, { user: { id: 'gone' }, children });
  await screen.getByRole('button', { name: 'User profile' }).click();
  // There is no card at the start either, so without this pause the check would pass before the
  // rejection had any effect.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.querySelector('.tn-menu-surface')).toBeNull();
});
