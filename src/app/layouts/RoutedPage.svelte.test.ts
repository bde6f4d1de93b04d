/*
 * Checks when the wrapper around a routed page keeps its content, builds it anew, shows a fault or
 * sends the person home. The page state and the navigation are stubs: open changes the route and
 * then calls the callback the component gave to afterNavigate. The children are raw snippets, so
 * what stands in them survives only as long as their elements do.
 */
import { createRawSnippet, flushSync } from 'svelte';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { goto } from '$app/navigation';
import { page } from '$app/state';
import type { SessionUser } from '#api/session.ts';
import { admins, type PageInfo } from '#app/pageInfo.ts';
import RoutedPage from '#app/layouts/RoutedPage.svelte';
import { user } from '#app/stores.ts';

/**
 * Does nothing until a component registers its callback, so open can be called before the first
 * render to set the starting route.
 */
let arrived = () => {};
vi.mock('$app/state', () => {
  // Has to be reactive, since open changes the fields of this one object in place and the
  // component must notice.
  const page = $state({ url: new URL(location.href), route: { id: '' }, params: {}, data: {} });
  return { page };
});
vi.mock('$app/navigation', () => ({
  goto: vi.fn(),
  afterNavigate: (then: () => void) => (arrived = then),
}));
// Nobody goes back here.
vi.mock('#components/common/keepScroll.ts', () => ({ keepScroll() {} }));

function open(path: string, id: string, params = {}, data: PageInfo = {}) {
  Object.assign(page, { url: new URL(path, location.href), route: { id }, params, data });
  // Brings the component up to date with the new route before it hears that the navigation has
  // ended, instead of leaving the update for later.
  flushSync();
  arrived();
}

// The input is bound to nothing, so its text shows whether the element was kept. From tab general
// to about it stays; from id 1 to id 2 of the same route it is empty again.
test('another tab keeps the page with all that stands in it, another id does not', async () => {
  open('/settings/general', '/(app)/settings/[tab]', { tab: 'general' });
  const children = createRawSnippet(() => ({ render: () => '<input>' }));
  const screen = await render(RoutedPage, { children });
  const field = screen.getByRole('textbox').last();
  await field.fill('Half a sentence');

  open('/settings/about', '/(app)/settings/[tab]', { tab: 'about' });
  await expect.element(field).toHaveValue('Half a sentence');
  open('/wrongbook/1', '/(app)/wrongbook/[id]', { id: '1' });
  await expect.element(field).toHaveValue('');
  await field.fill('Half a sentence');
  open('/wrongbook/2', '/(app)/wrongbook/[id]', { id: '2' });
  await expect.element(field).toHaveValue('');
});

test('a page that breaks says so, and comes back when asked or when left', async () => {
  // The snippet reads this plain variable each time it renders, so a change takes effect only with
  // the next attempt.
  let broken = true;
  const children = createRawSnippet(() => ({
    render() {
      if (broken) throw new Error('No such mistake');
      return '<p>The page</p>';
    },
  }));
  open('/settings/general', '/(app)/settings/[tab]', { tab: 'general' });
  const screen = await render(RoutedPage, { children });
  const fault = screen.getByRole('alert');
  await expect.element(fault).toBeVisible();

  // The first retry fails again and must end in the same alert, not in an empty page.
  await fault.getByRole('button', { name: 'Retry' }).click();
  await expect.element(fault).toBeVisible();
  broken = false;
  // A change of tab otherwise keeps the page, as the first test shows; after a fault it has to
  // lead to a new attempt.
  open('/settings/about', '/(app)/settings/[tab]', { tab: 'about' });
  await expect.element(screen.getByText('The page')).toBeVisible();
});

test('who may not open a page is sent home, also when the right ends meanwhile', async () => {
  const person = { id: 'u1', role: 'admin' } as SessionUser;
  user.set(person);
  open('/control', '/(app)/control', {}, { mayOpen: admins });
  const children = createRawSnippet(() => ({ render: () => '<p>The page</p>' }));
  const screen = await render(RoutedPage, { children });
  await expect.element(screen.getByText('The page')).toBeVisible();
  // No navigation happens here: the changed role alone must remove the page and lead home.
  user.set({ ...person, role: 'user' });
  await expect.element(screen.getByText('The page')).not.toBeInTheDocument();
  expect(goto).toHaveBeenCalledWith('/', { replace: true });
});
