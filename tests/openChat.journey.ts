import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const elsewhere = '/settings/general';

test.beforeEach(async ({ page }) => {
  await signInNewcomer(page);
  await page.goto(elsewhere);
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: '新对话' }).click();
});

test('an answer that ends while one reads another page is announced, and leads back', async ({
  page,
}) => {
  const { ask, send, stop, thread } = chatOn(page);
  await ask('浮力和深度有关吗');
  await expect(stop).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL(elsewhere);

  await page.getByText('排开的体积没有变').click();
  await expect(thread).toContainText('浮力和深度有关吗');
  await expect(send).toBeVisible();
});

test('who deletes the open chat and moves on stays where they are', async ({ page }) => {
  const { ask, send } = chatOn(page);
  await ask('浮力和深度有关吗');
  await expect(send).toBeVisible();
  await page.locator('#chat-context-menu-button').click();
  await page.getByRole('menuitem', { name: '删除' }).click();
  await page.getByRole('button', { name: '删除' }).click();

  const deleted = page.waitForResponse((response) => response.request().method() === 'DELETE');
  await page.goBack();
  await deleted;
  await page.waitForTimeout(500);
  await expect(page).toHaveURL(elsewhere);
});
