/*
 * Follows a community post from its draft to the feed, through what can interrupt it: a reload, a
 * lost answer, a cancelled upload and a second window. The tests sign in over a control request
 * and then work on the pages. Where timing matters, a route holds back or drops a request, so that
 * events happen in a fixed order. One more test covers the way back from the picture preview.
 */
import { expect, test, type Page } from '@playwright/test';

const POSTS = '**/learning/moments';

async function signIn(page: Page, person: string) {
  await page.request.post('/tarnis/control/sign-in', { data: { person } });
}

/**
 * A piece of the page itself, 40 by 30 pixels, serves as a real PNG, so no picture file has to be
 * kept for it.
 */
const picture = async (page: Page) => ({
  name: 'board.png',
  mimeType: 'image/png',
  buffer: await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 30 } }),
});

/** The button stands where "完成" did: at once, this would be the second press of somebody who presses twice. */
async function publish(page: Page) {
  await page.waitForTimeout(500);
  await page.getByRole('button', { name: '发布', exact: true }).click();
}

test('a private moment stays private over a reload, and a lost answer makes no second post', async ({
  page,
  browser,
}) => {
  // The random part lets the feed be searched for this one post, even when other runs have written
  // to the same service.
  const words = `只给自己看的一句话 ${crypto.randomUUID()}`;
  await signIn(page, 'li-zihan');
  await page.goto('/community/publish');
  await page.getByRole('textbox', { name: '动态内容' }).fill(words);
  await page.locator('input[type=file]').setInputFiles(await picture(page));
  await expect(page.getByRole('img', { name: '已选图片 1' })).toBeVisible();
  await page.getByRole('button', { name: /谁可以看/ }).click();
  await page.getByRole('radio', { name: /只有自己/ }).click();
  await page.reload();
  await expect(page.getByRole('radio', { name: /只有自己/ })).toBeChecked();
  await page.getByRole('button', { name: '完成' }).click();

  // The service takes the post, and its answer gets lost.
  await page.route(
    POSTS,
    async (route) => {
      // Fetching here carries the post to the service, and aborting afterwards shows the page a
      // network failure. The route serves one request, so the retry goes through untouched.
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  await publish(page);
  await expect(page.getByRole('textbox', { name: '动态内容' })).toHaveValue(words);
  await page.getByRole('button', { name: '重试' }).click();
  await expect(page).toHaveURL(/\/community$/);

  const feedOf = async (reader: Page) => {
    const answer = await reader.request.get('/tarnis/platform/v2/learning/moments/feed?limit=50');
    const { items } = (await answer.json()) as { items: { content: string; images: string[] }[] };
    return items.filter(({ content }) => content === words);
  };
  // One list checks two things: a second post would give [1, 1], and a post without its picture
  // [0].
  expect((await feedOf(page)).map(({ images }) => images.length)).toEqual([1]);
  const other = await (await browser.newContext()).newPage();
  await signIn(other, 'student');
  expect(await feedOf(other)).toEqual([]);
});

test('a moment that was given up does not come back with a late picture', async ({ page }) => {
  await signIn(page, 'li-zihan');
  await page.goto('/community/publish');
  // Does nothing until an upload is held; the handler then puts the real release in its place. It
  // must not be called before that.
  let release = () => {};
  await page.route('**/resources/**', async (route) => {
    if (route.request().method() === 'POST')
      await new Promise<void>((resolve) => (release = resolve));
    await route.continue();
  });
  const text = page.getByRole('textbox', { name: '动态内容' });
  await text.fill('算了');
  const sent = page.waitForRequest(/resources/);
  await page.locator('input[type=file]').setInputFiles(await picture(page));
  await sent;
  await page.getByRole('button', { name: '取消' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃' }).click();
  await expect(page).toHaveURL(/\/community$/);
  // Listening starts before the release, or the answer could pass unnoticed. The picture has to
  // arrive after the draft was given up, which is the case tested here.
  const arrived = page.waitForResponse(/resources/);
  release();
  await arrived;
  await page.goto('/community/publish');
  await expect(text).toHaveValue('');
  await expect(page.getByRole('img', { name: '已选图片 1' })).toHaveCount(0);
});

test('closing a picture never leads to another site', async ({ page }) => {
  await signIn(page, 'li-zihan');
  // A browser reads a backslash in a web address as a slash, so the first two forms both name
  // another host, although they begin like a local path.
  for (const from of ['/\\evil.example', '//evil.example', 'https://evil.example']) {
    await page.goto(`/preview?user=student&avatar=1&from=${encodeURIComponent(from)}`);
    await page.getByRole('button', { name: /关闭图片|返回/ }).click();
    await expect(page).toHaveURL(/\/community$/);
  }
});

test('two windows write one draft, which is published once; nobody writes before it is there', async ({
  page,
}) => {
  const fieldOf = (window: Page) => window.getByRole('textbox', { name: '动态内容' });
  await signIn(page, 'li-zihan');
  await page.goto('/community/publish');
  await fieldOf(page).fill('写了很久的一段');

  const second = await page.context().newPage();
  let answer = () => {};
  // One promise holds both requests, so a single call lets them go together.
  const held = new Promise<void>((resolve) => (answer = resolve));
  for (const request of ['**/identity/me*', '**/moments/bootstrap'])
    await second.route(request, async (route) => {
      await held;
      await route.continue();
    });
  await second.goto('/community/publish');
  await expect(second.getByText('正在加载')).toBeVisible();
  // A field shown too early would be empty, and words typed into it could replace the draft from
  // the first window.
  await expect(fieldOf(second)).toHaveCount(0);
  answer();
  await expect(fieldOf(second)).toHaveValue('写了很久的一段');

  await fieldOf(second).fill('写了很久的一段，写完了');
  await expect(fieldOf(page)).toHaveValue('写了很久的一段，写完了');

  // Neither shows fewer readers than the draft has.
  for (const window of [page, second])
    await window.getByRole('button', { name: /谁可以看/ }).click();
  await page.getByRole('radio', { name: /^选中的人/ }).click();
  await page.getByRole('button', { name: '陈雨桐' }).click();
  // One reader is picked in each window, and both have to count 2. A window that knew its own
  // choice alone would show 1.
  await second.getByRole('button', { name: '刘海峰' }).click();
  await expect(page.getByRole('button', { name: '完成（2）' })).toBeVisible();
  for (const window of [page, second])
    await window.getByRole('button', { name: '完成（2）' }).click();

  await publish(second);
  await expect(second).toHaveURL(/\/community$/);
  await expect(fieldOf(page)).toHaveValue('');
});
