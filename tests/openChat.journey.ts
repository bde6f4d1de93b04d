/*
 * Checks that a chat and the page one has moved on to don't get in each other's way. Both tests
 * enter the chat from a settings page, so that going back leads there. One holds back the end of
 * an answer until the reader has left; the other leaves while a deletion is still under way.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const elsewhere = '/settings/about';

/**
 * Leaves the settings page in the history right before the chat, which is what the later step back
 * relies on.
 */
async function enterFromElsewhere(page: Page) {
  await signInNewcomer(page);
  await page.goto(elsewhere);
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: '新对话' }).first().click();
}

test('an answer that ends while one reads another page is announced, and leads back', async ({
  page,
}) => {
  const { ask, send, stop, thread } = chatOn(page);
  const connected = Promise.withResolvers<void>();
  const gone = Promise.withResolvers<void>();
  // Has to be in place before the page opens its connection. Only messages from the service pass
  // through the handler; those of the page go on by themselves.
  await page.routeWebSocket(/realtime/, (socket) => {
    socket.connectToServer().onMessage(async (message) => {
      // The message that ends the answer waits here until the test has left the chat; the others
      // are passed on at once.
      if (String(message).includes('"done":true')) await gone.promise;
      socket.send(message);
      // Comes after the sending, so the page has been given this message when the test goes on.
      if (String(message).startsWith('40')) connected.resolve();
    });
  });
  await enterFromElsewhere(page);
  await connected.promise;
  await ask('浮力和深度有关吗');
  await expect(stop).toBeVisible();
  await page.goBack();
  await expect(page).toHaveTitle(/设置/);
  gone.resolve();

  await page.getByText('排开的体积没有变').click();
  await expect(thread).toContainText('浮力和深度有关吗');
  await expect(send).toBeVisible();
});

test('who deletes the open chat and moves on stays where they are', async ({ page }) => {
  const { ask, send } = chatOn(page);
  await enterFromElsewhere(page);
  await ask('浮力和深度有关吗');
  await expect(send).toBeVisible();
  await page.locator('#chat-context-menu-button').click();
  await page.getByRole('menuitem', { name: '删除' }).click();
  await page.getByRole('button', { name: '删除' }).click();

  // Waits from before the step back, so that the response can't slip by during it.
  const deleted = page.waitForResponse((response) => response.request().method() === 'DELETE');
  await page.goBack();
  await deleted;
  // The address is already right at this moment. The pause gives a late redirect the time to show
  // itself, which the check alone would miss.
  await page.waitForTimeout(500);
  await expect(page).toHaveURL(elsewhere);
});
