/*
 * Plays several people on the community page and checks what outlives a change of account, a
 * reload or a lost connection. The tests sign in and post over HTTP in the page's own browser
 * context, so the cookie of the last sign-in decides who posts and what the page shows. Texts end
 * in the current time, which lets a card be found by its words among all others. A lost network is
 * an aborted route, lifted later with the same pattern and handler.
 */
import { expect, test, type Page } from '@playwright/test';
import { fillSignIn } from './chat.ts';

const MOMENTS = '/tarnis/platform/v2/learning/moments';

/**
 * page.request shares its cookies with the page, so this signs in the browser too and replaces
 * whoever was there.
 */
const signIn = (page: Page, person: string) =>
  page.request.post('/tarnis/control/sign-in', { data: { person } });

/** Posts as the person who is signed in. */
async function post(page: Page, content: string, visibility = 'public') {
  // Goes out under the current cookie, so signIn has to come first. Page routes do not touch
  // page.request, so a post gets through even while they abort.
  const answer = await page.request.post(MOMENTS, { data: { content, visibility } });
  return (await answer.json()).id as string;
}
/**
 * hasText looks for a part of the text: a card found by "秋千 1" is still found once it reads "秋千
 * 1，改过了".
 */
const card = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text });

test('a visitor signs in and finds the community; the next person in the tab sees none of the last one', async ({
  page,
}) => {
  const notes = `只给自己看的备课笔记 ${Date.now()}`;
  await signIn(page, 'teacher');
  await post(page, notes, 'private');
  // The note stays on the server while the browser is signed out, so the visit starts at the
  // access page.
  await page.context().clearCookies();

  await page.goto('/community');
  await expect(page).toHaveURL(/\/access/);
  await fillSignIn(page, '/access?redirect=/community', 'teacher@tarnis.local');
  await page.keyboard.press('Enter');
  await expect(card(page, notes)).toBeVisible();

  // Another account takes the place of this one, in this very tab.
  await page.goto('/');
  await page
    .getByRole('button', { name: /陈雨桐/ })
    .first()
    .click();
  await page.getByText('退出登录').click();
  await expect(page).toHaveURL(/\/access/);
  await fillSignIn(page, '/access?redirect=/community', 'student@tarnis.local');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: '查看李子墨的动态' }).first()).toBeVisible();
  // Waits for the feed to be drawn. A count of zero would hold at once on a page that has no cards
  // yet.
  await expect(page.getByRole('article').first()).toBeVisible();
  await expect(card(page, notes)).toHaveCount(0);
});

test('a lost connection costs neither a comment, nor an edit, nor the newest moments', async ({
  page,
}) => {
  await signIn(page, 'student');
  const text = `秋千 ${Date.now()}`;
  await post(page, text);
  await page.goto('/community');
  const mine = card(page, text);
  // Kept in a constant because unroute takes away a handler only if it is given the same function
  // again.
  const lost = (route: { abort: () => unknown }) => route.abort();

  await mine.getByRole('button', { name: '评论', exact: true }).click();
  const field = page.getByRole('textbox', { name: '写评论' });
  await field.fill('荡得真高');
  // Whoever looks at something else meanwhile, or loses the page, goes on with it.
  await page.reload();
  await mine.getByRole('button', { name: '评论', exact: true }).click();
  await expect(field).toHaveValue('荡得真高');
  await page.route(`**${MOMENTS}/**`, lost);
  // The key goes to whatever has the focus, so this also needs the opened comment field to have
  // taken it.
  await page.keyboard.press('Enter');
  await expect(page.getByText('网络可能有问题，请检查后重试。').first()).toBeVisible();
  await expect(field).toHaveValue('荡得真高');
  await page.unroute(`**${MOMENTS}/**`, lost);
  // Two quick strokes are one comment.
  let answer = () => {};
  // The promise runs its function at once, so answer is already the real resolver when the route
  // is set. The request then waits until both strokes are made, and the second falls while the
  // first is still on its way.
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/comments', async (route) => {
    await held;
    await route.continue();
  });
  await field.press('Enter');
  await field.press('Enter');
  answer();
  // The field closes once the comment is accepted, so what is counted next is the posted text.
  await expect(field).toHaveCount(0);
  await expect(mine.getByText('荡得真高')).toHaveCount(1);

  await mine.getByRole('button', { name: '编辑' }).click();
  const editor = page.getByRole('textbox', { name: '编辑' });
  await editor.fill(`${text}，改过了`);
  await page.route(`**${MOMENTS}/**`, lost);
  await page.getByRole('button', { name: '保存' }).click();
  // A failed save has to hand the editor back with its words, or the second press on the button
  // would have nothing to send.
  await expect(editor).toBeEnabled();
  await expect(editor).toHaveValue(`${text}，改过了`);
  await page.unroute(`**${MOMENTS}/**`, lost);
  await page.getByRole('button', { name: '保存' }).click();
  await expect(card(page, `${text}，改过了`)).toBeVisible();
  await expect(editor).toHaveCount(0);
});

test('a feed that could not be refreshed shows the last one, and "Retry" brings what is new', async ({
  page,
}) => {
  await signIn(page, 'newcomer');
  await page.goto('/community');
  await expect(page.getByRole('article').first()).toBeVisible();
  // The reload below can show a feed only from this stored copy, so the test waits until it is
  // written. The new post comes after it and is therefore not in the copy.
  await page.waitForFunction(() => sessionStorage.getItem('tn.pagecache.moments-feed'));
  const text = `下雪了 ${Date.now()}`;
  await post(page, text);

  const lost = (route: { abort: () => unknown }) => route.abort();
  await page.route(`**${MOMENTS}/**`, lost);
  await page.reload();
  // Requests to the feed are aborted now, so this card comes from the copy, next to the alert.
  await expect(page.getByRole('article').first()).toBeVisible();
  await expect(page.getByRole('alert')).toContainText('网络可能有问题');
  await page.unroute(`**${MOMENTS}/**`, lost);
  await page.getByRole('button', { name: '重试' }).click();
  await expect(card(page, text)).toBeVisible();
  await expect(page.getByRole('button', { name: '重试' })).toHaveCount(0);
});

test('a notice leads to its moment, however old that is', async ({ page }) => {
  await signIn(page, 'student');
  await page.goto('/community?moment=parabola');
  // Being in the document is not enough: the page must have scrolled to the moment.
  await expect(card(page, '顶点就出来了')).toBeInViewport();

  await page.goto('/notifications-center?tab=community');
  await page.getByRole('button', { name: 'Emma Zhao', exact: true }).first().click();
  await expect(page).toHaveURL(/\/community\?moment=/);
  // The test does not know which moment the first notice is about, so it takes the id from the
  // address and looks for that very element.
  const id = new URL(page.url()).searchParams.get('moment');
  await expect(page.locator(`[id="moment-${id}"]`)).toBeInViewport();
});

test('who closes a picture by keyboard goes on from there', async ({ page }) => {
  await signIn(page, 'student');
  await page.goto('/community');
  // press puts the focus on the button before the key, which makes it the place to return to.
  await page.getByRole('button', { name: '查看图片 1' }).first().press('Enter');
  await expect(page.getByRole('button', { name: '关闭图片' })).toBeFocused();
  await page.keyboard.press('Escape');
  // Matches nothing if the focus fell back to the body, so it proves the return to a button inside
  // a card.
  await expect(page.locator('.moment-card :focus')).toHaveAccessibleName('查看图片 1');
});
