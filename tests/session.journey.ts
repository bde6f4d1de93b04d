/*
 * Checks signing in and out across pages and tabs. Tabs of one context share their cookies, and
 * what happens in one has to reach the other, which the test opens and then leaves alone. Where
 * signing in is itself the subject, the form is filled in; the tests about signing out start from
 * a control request instead.
 */
import { expect, test } from '@playwright/test';
import { fillSignIn } from './chat.ts';

const person = 'student@tarnis.local';

test('a visitor signs in on the way to a page, and arrives with its query', async ({ page }) => {
  // The %26 belongs to the value a&b. Decoded too early, it would end q at a and begin a new
  // parameter b.
  await fillSignIn(page, '/knowledge?tab=mine&q=a%26b', person);
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL('/knowledge?tab=mine&q=a%26b');
  await expect(page.getByRole('main')).toBeVisible();
});

test('who signs in in one tab finds the others where they were wanted', async ({
  page,
  context,
}) => {
  const other = await context.newPage();
  await other.goto('/exam');
  await expect(other).toHaveURL('/access?redirect=%2Fexam');
  await fillSignIn(page, '/projects', person);
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL('/projects');
  // Nothing is done in this tab after its redirect: it has to move on by itself.
  await expect(other).toHaveURL('/exam');
});

test('who signs out in one tab has signed out in all', async ({ page, context }) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person } });
  const other = await context.newPage();
  await other.goto('/exam');
  await page.goto('/projects');
  await page.getByRole('button', { name: '李子墨的账号' }).click();
  await page.getByRole('menuitem', { name: '退出登录' }).click();
  await expect(page).toHaveURL('/access');
  await expect(other).toHaveURL('/access');
});

test('who is asked for a new password can leave instead, on pages outside the frame, too', async ({
  page,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'renew@tarnis.local' } });
  await page.goto('/community');
  const gate = page.getByRole('dialog', { name: '先换一个新密码' });
  await gate.getByRole('button', { name: '退出登录' }).click();
  await expect(page).toHaveURL('/access');
});

test('the sign-in page opens with a slash behind its address, too', async ({ page }) => {
  await page.goto('/access/');
  await expect(page.getByRole('img', { name: '图形验证码' })).toBeVisible();
});
