/*
 * Follows the app through its first moments: what is painted before the assets come, where a
 * failed or unknown start ends, and how often the same data is requested. The tests hold back,
 * break or record requests, and set that up before the load they examine.
 */
import { expect, test } from '@playwright/test';
import { signInNewcomer } from './chat.ts';

test('the scene paints in the chosen theme before styles and modules arrive', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('tn.theme', 'dark'));
  // A handler that neither continues nor aborts leaves its requests pending, so what is visible
  // comes from the document alone.
  await page.route('**/_tarnis/**', () => {});
  // `load` might never fire with the assets pending, so the wait ends as soon as the response is
  // committed.
  await page.goto('/exam', { waitUntil: 'commit' });

  await expect(page.locator('.tn-preboot')).toBeVisible();
  // A string has to match the whole class attribute, so an extra class fails too.
  await expect(page.locator('html')).toHaveClass('tn-desktop-mode dark');
  // The browser records this entry once it has drawn content, which says more than an element
  // being in the DOM.
  const painted = () => performance.getEntriesByName('first-contentful-paint').length;
  await expect.poll(() => page.evaluate(painted)).toBe(1);
});

test('a service that is down is told about, and found again', async ({ page }) => {
  await page.route('**/bootstrap', (route) => route.abort());
  await page.goto('/terms');
  await expect(page).toHaveURL('/unavailable');
  await expect(page.getByRole('heading', { name: '整张地图还没展开' })).toBeVisible();

  // The route has to go before the click, or the retry would be aborted as well.
  await page.unroute('**/bootstrap');
  await page.getByRole('button', { name: '再试一次' }).click();
  await expect(page).not.toHaveURL('/unavailable');
  await expect(page.locator('.tn-preboot')).toBeHidden();
});

test('the frame keeps its shape when the styles of a chat arrive', async ({ page }) => {
  const person = 'student@tarnis.local';
  await page.request.post('/tarnis/control/sign-in', { data: { person } });
  const chats = await page.request.get('/tarnis/platform/v2/conversations?page=1');
  await page.goto(`/dialogue/${(await chats.json())[0].id}`);
  // The toolbar is measured only once the chat's text is in the page. The student needs at least
  // one stored chat, as the first of the list is opened.
  await expect(page.locator('.markdown-prose').first()).toBeAttached();
  await expect(page.locator('.tn-window-toolbar')).toHaveCSS('padding-left', '12px');
});

test('an unknown address stays on the map, without the frame', async ({ page }) => {
  const person = 'student@tarnis.local';
  await page.request.post('/tarnis/control/sign-in', { data: { person } });
  await page.goto('/no/such/page');
  await expect(page.getByRole('heading', { name: '这里还没有被画进地图' })).toBeVisible();
  // A count of 0 would also hold on a blank page, so the heading is awaited first.
  await expect(page.locator('.tn-app-shell')).toHaveCount(0);
});

test('what the start-up page has asked is asked once', async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
  await page.getByRole('textbox').waitFor();
  // Listening starts after the first visit has shown its textbox, so that the reload is what gets
  // counted.
  const asked: string[] = [];
  page.on('request', (request) => {
    const { pathname } = new URL(request.url());
    if (request.resourceType() === 'fetch') asked.push(pathname);
  });
  await page.reload();
  await page.getByRole('textbox').waitFor();
  const first = ['identity/me', 'bootstrap', 'user/settings', 'catalog', 'banners'];
  // Paths are compared by their ending. The expected list is 1 for each, so a request that is
  // missing fails like one that is doubled.
  const counts = first.map((end) => asked.filter((path) => path.endsWith(end)).length);
  expect(counts).toEqual(first.map(() => 1));
});

test('a page finds its first answer asked for', async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
  await page.getByRole('textbox').waitFor();
  const asked: string[] = [];
  page.on('request', (request) => {
    // The page before may still ask for what it shows last.
    if (request.resourceType() !== 'fetch' || !request.frame().url().endsWith('/exam')) return;
    asked.push(new URL(request.url()).pathname);
  });
  await page.goto('/exam');
  await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
  // Waits until the network is quiet, so that a late second request is still counted.
  await page.waitForLoadState('networkidle');
  const first = ['user/settings', 'learning/exams', 'learning/permissions/me'];
  const counts = first.map((end) => asked.filter((path) => path.endsWith(end)).length);
  expect(counts).toEqual(first.map(() => 1));
});
