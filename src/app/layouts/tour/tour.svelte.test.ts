/*
 * Walks through the tour in a real browser as a new student and as a parent, and checks the
 * arithmetic of the card's place by itself. The layout is rendered whole, with stubs for
 * SvelteKit's page and navigation and for fetch. The stores and local storage decide who arrives
 * and whether the tour opens, so each test sets them before it calls `arrive`. From there on the
 * tests only press buttons and look at what is lit.
 */
import { createRawSnippet } from 'svelte';
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screenPage } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import type { SessionUser } from '#api/session.ts';
import AppGroupLayout from '#app/layouts/AppGroupLayout.svelte';
import { cardPlace } from '#app/layouts/tour/cardPlace.ts';
import { config, mobile, showSidebar, user } from '#app/stores.ts';
import { lookForFamily } from '#conversations/frame/destinations.ts';
import { resetFamilyChildrenCount } from '#family/childrenCount.ts';
import { switchLocale } from '#locales/i18n.ts';

/**
 * Vitest lifts `vi.mock` above the imports, so what a factory returns has to be hoisted too, or it
 * wouldn't exist yet when the layout is loaded.
 */
const page = vi.hoisted(() => ({
  url: new URL('https://tarnis.test/knowledge'),
  route: { id: '/(app)/knowledge' },
  params: {},
  data: {},
}));
vi.mock('$app/state', () => ({ page }));
vi.mock('$app/navigation', () => ({
  afterNavigate() {},
  beforeNavigate() {},
  goto: vi.fn(),
  preloadCode: async () => {},
}));

/**
 * In seconds, as isNewcomer counts: a `created_at` in thousandths would lie far in the future.
 */
const now = Date.now() / 1000;

async function arrive(createdAt: number) {
  user.set({ id: 'u1', role: 'user', created_at: createdAt } as SessionUser);
  const children = createRawSnippet(() => ({ render: () => '<p>The page</p>' }));
  return render(AppGroupLayout, { children });
}

// The first walk leaves `tarnis.tour.done` behind; without the clearing, needsTour would answer
// false to every later one. The headings and buttons are looked up by their English texts, hence
// the locale.
beforeEach(async () => {
  localStorage.clear();
  vi.stubGlobal('fetch', async () => Response.json({}));
  config.set({ capabilities: { wrongbook: true } });
  await switchLocale('en-US');
});

test.each([
  ['a desk', 1440, 900],
  ['a phone', 390, 844],
])('on %s a newcomer is led to places that are there, once', async (_, width, height) => {
  await screenPage.viewport(width, height);
  mobile.set(width < 768);
  showSidebar.set(false);
  // A day is 86,400 seconds, well under the week of 604,800 that isNewcomer allows.
  const screen = await arrive(now - 86_400);
  await screen.getByRole('button', { name: "I'm a student" }).click();

  const tour = screen.getByRole('dialog');
  const lit: string[] = [];
  for (const title of ['Welcome', 'Snap a photo', 'Review', 'Drill', 'all set']) {
    await expect.element(tour.getByRole('heading', { name: new RegExp(title) })).toBeVisible();
    // The column is still sliding in.
    await expect
      .poll(() => {
        const light = document.querySelector('.tarnis-tour-light')?.getBoundingClientRect();
        // Without a light only the first, the last and the practice card pass. For the others the
        // empty string fails the pattern below, and the poll asks again until the place has
        // appeared.
        if (!light) return title.match(/Welcome|all set|Drill/) ? 'nothing' : '';
        const [x, y] = [light.x + light.width / 2, light.y + light.height / 2];
        // The light itself may lie on top, so the search goes down through everything at its
        // centre to the first link.
        const below = document
          .elementsFromPoint(x, y)
          .find((element) => element.matches('a[href]'));
        // The card covers the light only if the two overlap both in height and in width; standing
        // beside or below it is fine.
        const card = tour.element().getBoundingClientRect();
        const isCovered = card.top < light.bottom && card.bottom > light.top;
        return isCovered && card.left < light.right && card.right > light.left
          ? 'covered'
          : below?.getAttribute('href');
      })
      .toMatch(/^(nothing|\/wrongbook|\/practice)/);
    lit.push(document.querySelector('.tarnis-tour-light') ? 'lit' : 'middle');
    if (title !== 'all set') await tour.getByRole('button', { name: 'Next' }).click();
  }
  // On a phone findPlace sees no entry for practice, so that card stands in the middle. The order
  // matches the titles above.
  expect(lit).toEqual(['middle', 'lit', 'lit', width < 768 ? 'middle' : 'lit', 'middle']);
  await expect
    .element(tour.getByRole('link', { name: 'Capture your first question' }))
    .toHaveAttribute('href', '/mobile/wrongbook-capture');
  await tour.getByRole('button', { name: 'Skip tour' }).click();
  await expect.element(tour).not.toBeInTheDocument();
  // The sidebar was closed before the tour and has to be closed after it, whatever the steps
  // needed in between.
  expect(get(showSidebar)).toBe(false);
  expect(localStorage.getItem('tarnis.tour.done')).toBe('1');
});

test.each([
  [0, /after the principal binds a child/],
  [1, /weekly view of your child/],
])('with %i children bound, a parent on a phone reads: %s', async (count, text) => {
  await screenPage.viewport(390, 844);
  mobile.set(true);
  // This takes the place of the stub from beforeEach and has to come before lookForFamily.
  // stepsFor reads `hasFamily` when it builds the steps: without a child, the family step loses
  // its place and gets the other body.
  vi.stubGlobal('fetch', async () => Response.json({ count }));
  resetFamilyChildrenCount();
  await lookForFamily();
  const screen = await arrive(now - 86_400);
  await screen.getByRole('button', { name: "I'm a parent" }).click();
  await screen.getByRole('button', { name: 'Next' }).click();
  await expect.element(screen.getByText(text)).toBeVisible();
});

test('the card stands beside what it tells of', () => {
  const screen = { width: 1000, height: 800 };
  // For y = 100 the lit box ends at 150, and 150 + 220 fits into 800, so the card starts at 150 +
  // 12 = 162. For y = 650 it ends at 700, which leaves too little room, so the card's bottom is
  // 800 - 650 + 12 = 162. There x = 950 is also pulled back to 1000 - 340 = 660.
  const at = (x: number, y: number) => cardPlace({ x, y, width: 90, height: 50 }, screen);
  expect(at(20, 100)).toEqual({ left: '20px', top: '162px' });
  expect(at(950, 650)).toEqual({ left: '660px', bottom: '162px' });
});
