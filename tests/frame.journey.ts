/*
 * Checks what stands around the chat: phone navigation by bar, sheet, edge swipe and Back, use at
 * high magnification, the side column, and settings shared by two windows. The tests don't build
 * on each other: each signs in by itself, through the control address or as a newcomer, and sets
 * up what it needs. What another device or window does is played by a direct request or a second
 * page.
 */
import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const person = 'student@tarnis.local';

test.describe('phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

  test('the bar, the sheet, the edge and the back button lead to every chat', async ({ page }) => {
    await page.request.post('/tarnis/control/sign-in', { data: { person } });
    await page.goto('/');
    const history = page.getByRole('dialog', { name: '对话历史' });
    const bar = page.getByRole('navigation', { name: '移动端主导航' });
    // A swipe made by hand from touch events: down at x 12, close to the left edge, and up at 120,
    // which is 108 px to the right.
    const comeFromEdge = () =>
      page.evaluate(() => {
        const touch = (type: string, x: number) => {
          const point = new Touch({ identifier: 1, target: document.body, clientX: x, screenX: x });
          const event = new TouchEvent(type, { changedTouches: [point], bubbles: true });
          document.body.dispatchEvent(event);
        };
        touch('touchstart', 12);
        touch('touchend', 120);
      });
    const places = page.getByRole('dialog', { name: '更多' });
    await bar.getByRole('button', { name: '打开全部导航' }).click();
    await expect(places).toBeVisible();
    // A finger moves what lies on top, and nothing else.
    await comeFromEdge();
    await expect(history).toBeHidden();
    await places.getByText('对话历史').click();
    await history.getByText('牛顿第二定律受力分析').click();
    await expect(page.getByRole('log')).toContainText('F');
    await expect(history).toBeHidden();
    await expect(bar.getByRole('link', { name: '对话' })).toHaveAttribute('aria-current', 'page');

    await comeFromEdge();
    await expect(history).toBeVisible();
    const search = page.getByRole('dialog', { name: '搜索' });
    await history.getByRole('button', { name: '搜索' }).click();
    await expect(search).toBeVisible();
    // dispatchEvent gives false when a listener has called preventDefault. That is how the page
    // says it has dealt with Back itself: the search closes, and the history below it stays open.
    const goesBack = await page.evaluate(() =>
      window.dispatchEvent(new Event('tarnis:native-back', { cancelable: true })),
    );
    expect(goesBack).toBe(false);
    await expect(search).toBeHidden();
    await expect(history).toBeVisible();

    // The browser's own Back closes it, too, and stays on the page.
    const chat = page.url();
    await page.goBack();
    await expect(history).toBeHidden();
    await expect(page).toHaveURL(chat);
    // The Back before this one only closed the history and kept the address. This one leaves the
    // chat.
    await page.goBack();
    await expect(page).toHaveURL('/');
  });

  test('Back leads to where a page was left', async ({ page }) => {
    await page.request.post('/tarnis/control/sign-in', { data: { person } });
    await page.goto('/classroom/yunshan-8-3');
    await expect(page.getByRole('heading', { name: '全班薄弱点' })).toBeVisible();
    const last = page.getByRole('main').getByRole('heading').last();
    // Scrolls down first, so that there is a position to come back to. The same heading must be in
    // view after the return.
    await last.scrollIntoViewIfNeeded();
    const bar = page.getByRole('navigation', { name: '移动端主导航' });
    await bar.getByRole('link', { name: '我的' }).click();
    await expect(page.getByText('账号与安全')).toBeVisible();
    await page.goBack();
    await expect(last).toBeInViewport();
  });
});

test('a page magnified four times can be written on, read and left, also by keyboard', async ({
  page,
}) => {
  // A window of 1280 by 1024 at four times the size leaves 320 by 256 CSS pixels.
  await page.setViewportSize({ width: 320, height: 256 });
  await signInNewcomer(page);
  await page.goto('/');
  const { composer, send, ask, read, thread } = chatOn(page);
  await ask('浮力和深度有关吗');
  await expect(thread).toContainText('排开的体积没有变');
  await expect(send).toBeVisible();
  // They come last, and push down what stands below.
  await expect(thread.getByRole('heading', { name: '继续追问' })).toBeVisible();
  await composer.click();
  await expect(composer).toBeInViewport({ ratio: 1 });
  // Above the field there is room for some lines of the answer.
  const [bar, field] = await Promise.all([
    page.getByRole('button', { name: '对话历史' }).boundingBox(),
    composer.boundingBox(),
  ]);
  // Measures from the lower edge of the button in the bar to the upper edge of the field. With a
  // button at y 8 that is 40 high, the field has to begin below 96.
  expect(field!.y - bar!.y - bar!.height).toBeGreaterThan(48);
  // Nothing moves away from under a press that takes the focus.
  await composer.blur();
  // The field was measured while it had the focus, so the same y without it shows that nothing
  // shifts.
  expect((await composer.boundingBox())!.y).toBe(field!.y);
  await read('浮力和深度有关吗');

  await page.getByRole('link', { name: '跳到正文' }).press('Enter');
  await expect(page.getByRole('main')).toBeFocused();
  await page.getByRole('navigation', { name: '移动端主导航' }).getByText('错题本').click();
  await expect(page).toHaveURL(/wrongbook/);
});

test('the column stays open over a reload, and its models keep the order they are given', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/');
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  const models = page.locator('#pinned-models-list a');
  await expect(models).toHaveText(['Tarnis Max', '数学陪练']);
  // Waits from before the drag, so the answer can't be missed. The reload must come after it, or
  // it could still show the old order.
  const saved = page.waitForResponse('**/people/user/settings/update');
  const [from, to] = [await models.first().boundingBox(), await models.last().boundingBox()];
  await page.mouse.move(from!.x + 60, from!.y + 10);
  await page.mouse.down();
  // Eight steps give the page a row of moves to follow, as a hand would, rather than one jump. The
  // drag starts 10 px into the first entry and ends 20 px into the last, a little further than the
  // distance between them.
  await page.mouse.move(to!.x + 60, to!.y + 20, { steps: 8 });
  await page.mouse.up();
  await saved;

  await page.reload();
  await expect(models).toHaveText(['数学陪练', 'Tarnis Max']);
  await models.first().click();
  await expect(page.getByRole('button', { name: '展开侧边栏' })).toBeVisible();
  await expect(page.getByRole('banner')).toContainText('数学陪练');
});

test('the open column shows what another device has done, once its window is looked at again', async ({
  page,
}) => {
  await signInNewcomer(page);
  // A chat without messages is enough here, since only its title is looked for in the column.
  const chat = { title: '电路图', models: [], history: { messages: {}, currentId: null } };
  const chats = '/tarnis/platform/v2/conversations';
  const { id } = await (await page.request.post(`${chats}/new`, { data: { chat } })).json();
  await page.goto('/');
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  const column = page.getByRole('navigation', { name: '主导航' });
  await expect(column.getByText('电路图')).toBeVisible();
  await page.request.post(`${chats}/${id}`, { data: { chat: { title: '串联和并联' } } });
  // The title was changed by a request past the open page. The event is sent by hand, because this
  // page was not hidden in between.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(column.getByText('串联和并联')).toBeVisible();
});

test('another window takes over theme and language, and keeps what is typed there', async ({
  page,
  context,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'admin@tarnis.local' } });
  await page.goto('/');
  await chatOn(page).composer.fill('浮力和深度有关吗');
  // Both pages belong to one context and share its cookies and local storage, so the second needs
  // no sign-in.
  const other = await context.newPage();
  await other.goto('/settings/general');
  await other.getByLabel('主题').selectOption('dark');
  await other.getByLabel('语言').selectOption('en-US');
  await expect(page.locator('html.dark')).toHaveAttribute('lang', 'en-US');
  await expect(page.getByRole('button', { name: 'Search' })).toBeVisible();
  // The draft is looked for last, after theme and language have changed, as those changes are what
  // could lose it.
  await expect(page.getByText('浮力和深度有关吗')).toBeVisible();
});
