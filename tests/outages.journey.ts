/*
 * Takes away the live connection, the answers, the saving or the whole network, and checks what
 * the page says and whether it recovers. Each test starts with a new account and breaks its own
 * part through routes, the offline switch or a clock that it moves by hand. Several also hold back
 * work that the browser would do when idle, or wait until messages can be shown, because the
 * outcome depends on what was loaded before the line went. Most then restore what was broken and
 * go on in the same page.
 */
import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

test.beforeEach(({ page }) => signInNewcomer(page));

test('without a live connection, answers come and can be stopped all the same', async ({
  page,
}) => {
  const { ask, read, send, stop, thread } = chatOn(page);
  // Ordinary requests and web sockets are intercepted separately, so both ways to the live
  // connection have to be closed.
  await page.route('**/tarnis/realtime/**', (route) => route.abort());
  await page.routeWebSocket('**/tarnis/realtime/**', (socket) => socket.close());
  await page.goto('/');
  await ask('慢慢说，什么是浮力');
  await expect(thread).toContainText('浮力：');
  await stop.click();
  await ask('讲讲勾股定理');
  await expect(thread).toContainText('没有直角，就先作高');
  await expect(send).toBeVisible();
  // Doing without the live connection is no error, so nothing may be reported.
  await expect(page.getByRole('alert')).toHaveCount(0);

  await page.reload();
  await expect(thread).toContainText('没有直角，就先作高');
  await read('慢慢说，什么是浮力', '浮力：', '讲讲勾股定理');
});

test('an answer that stays silent is given up, and the chat goes on', async ({ page }) => {
  const { ask, thread } = chatOn(page);
  // Installed before the page loads, so the waiting below runs on the test's clock instead of
  // taking real time.
  await page.clock.install();
  await page.goto('/');
  await ask('保持沉默，什么是浮力');
  await expect(thread).toContainText('保持沉默');
  // After 31 seconds the page only says that it is still waiting; another 15, 46 in all, and the
  // answer is given up.
  await page.clock.fastForward('00:31');
  await expect(page.getByText('还在等待回答')).toBeVisible();
  await page.clock.fastForward('00:15');
  await expect(thread).toContainText('没有收到回答，请重试');

  await ask('讲讲勾股定理');
  await expect(thread).toContainText('没有直角，就先作高');
});

test('a chat that cannot be saved says so, and is saved as soon as it can be', async ({ page }) => {
  const { ask, send, stop, thread } = chatOn(page);
  // Read anew at each request, so the test can switch the refusal on and off without touching the
  // route.
  let refused = true;
  // Matches an address that ends with the id of a chat, such as /conversations/abc, but not
  // /conversations/abc/share. Reading goes through even while saving is refused.
  await page.route(/\/conversations\/[\w-]+$/, (route) =>
    refused && route.request().method() === 'POST'
      ? route.fulfill({ status: 503, json: { detail: '服务正忙。' } })
      : route.continue(),
  );
  await page.goto('/');
  await ask('慢慢说，什么是浮力');
  await expect(thread.getByRole('alert')).toContainText('服务正忙');
  refused = false;
  await thread.getByRole('button', { name: '重试' }).click();
  await expect(thread).toContainText('浮力：');

  // Set before the answer is stopped, so that it is the saving of the stopped answer that fails.
  refused = true;
  await stop.click();
  await expect(page.getByText('还没有保存好')).toBeVisible();
  refused = false;
  // Nobody presses a button this time: the page has to try again by itself. Reloading before this
  // would ask for a chat that isn't saved yet.
  await page.waitForResponse((response) => response.request().method() === 'POST' && response.ok());
  await page.reload();
  await expect(thread).toContainText('慢慢说，什么是浮力');
  await expect(thread).toContainText('浮力：');
  await expect(send).toBeVisible();
});

test('a first question without a connection is shown as soon as there is one again', async ({
  page,
  context,
}) => {
  // The page never gets the time to load ahead.
  await page.addInitScript(() => (window.requestIdleCallback = () => 0));
  const { ask, thread, send } = chatOn(page);
  await page.goto('/');
  // The composer has to be ready first, since only what follows the question is meant to lack a
  // connection.
  await expect(send).toBeVisible();
  await context.setOffline(true);
  await ask('讲讲勾股定理');
  // Lets the attempts fail while the line is down. Without the pause, a request might just get
  // through after it is back.
  await page.waitForTimeout(1000);
  await context.setOffline(false);
  await expect(thread).toContainText('讲讲勾股定理');
});

test('a page that the line kept back comes by itself once there is one again', async ({
  page,
  context,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto('/mobile/me');
  const capture = page.getByRole('button', { name: /拍照录错题/ });
  await expect(capture).toBeVisible();
  await context.setOffline(true);
  await capture.click();
  // A retry while still offline has to say so and leave the page waiting.
  await page.getByRole('button', { name: '再试一次' }).click();
  await expect(page.getByText('还没连上')).toBeVisible();
  // From here on nothing is clicked: the return of the connection alone has to bring the page.
  await context.setOffline(false);
  await expect(page.getByText('拍下作业或试卷')).toBeVisible();
});

test('a dialog that the line keeps back leaves the page as it is, and opens the next time', async ({
  page,
  context,
}) => {
  // What shows messages isn't there yet when the first one is due.
  await page.addInitScript(() => {
    const held: (() => void)[] = [];
    // The length that push returns is a number, as a handle from the browser would be.
    window.requestIdleCallback = (work) => held.push(work as () => void);
    addEventListener('online', () => {
      // Replaced before the held work runs. That work may ask for more idle time, and forEach
      // doesn't visit what is added during its walk, so such a request would never be served.
      window.requestIdleCallback = (work) => window.setTimeout(work);
      held.forEach((work) => work());
    });
  });
  const { composer, holds } = chatOn(page);
  await page.goto('/');
  // A draft that would show whether the page was reloaded or replaced on the way.
  await composer.fill('半句话');
  const account = page.getByRole('button', { name: '王小雨的账号' });
  const entry = page.getByRole('menuitem', { name: '更新状态' });
  await account.click();
  await expect(entry).toBeVisible();
  // The menu is already open, so only what lies behind its entry still has to be loaded.
  await context.setOffline(true);
  await entry.click();
  await expect(entry).toBeHidden();
  await holds('半句话');

  await context.setOffline(false);
  // What shows messages arrives only now; the message from before must have waited for it.
  await expect(page.getByText('网络可能有问题')).toBeVisible();
  await account.click();
  await entry.click();
  await expect(page.getByRole('dialog', { name: '设置状态' })).toBeVisible();
});

test('who signs out on a phone without a connection finds the sign-in page, and why', async ({
  page,
  context,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  // As on every device on which somebody has signed in.
  await page.goto('/access');
  await expect(page).not.toHaveURL(/access/);
  await page.goto('/mobile/me');
  // Messages can be shown.
  await expect(page.getByRole('region', { name: /^通知/ })).toBeAttached();
  await page.getByRole('button', { name: '退出登录' }).click();
  // The question whether to sign out was opened with a connection; only the answer to it is given
  // without one.
  await context.setOffline(true);
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  // The message goes by itself.
  await expect(page.getByText('网络可能有问题')).toBeVisible();
  await expect(page.getByRole('tab', { name: '邮箱' })).toBeVisible();
});

test('a page that outlives a release says that it has to be loaded anew', async ({ page }) => {
  await page.goto('/projects');
  const create = page.getByRole('button', { name: '创建项目' }).first();
  // Waits before the routes below are set, so the page itself still comes from the files that
  // exist.
  await expect(create).toBeEnabled();
  // Messages can be shown.
  await expect(page.getByRole('region', { name: /^通知/ })).toBeAttached();
  // Plays a new release: another version is announced, and the files of the old one are gone.
  await page.route('**/version.json', (route) => route.fulfill({ json: { version: 'next' } }));
  await page.route('**/immutable/**', (route) => route.fulfill({ status: 404 }));
  await create.click();
  const notice = page.getByRole('listitem').filter({ hasText: 'Tarnis 更新了' });
  await expect(notice).toBeVisible();
  // The reload needs the files again. The announced version stays as it is, and the notice must
  // not come back because of it.
  await page.unroute('**/immutable/**');
  await notice.getByRole('button', { name: '刷新' }).click();
  await expect(notice).toBeHidden();
  await create.click();
  await expect(page.getByRole('dialog')).toBeVisible();
});
