import { expect, test, type Page } from '@playwright/test';
import { answerSlowly, chatOn, fillSignIn } from './chat.ts';

test('a chat by keyboard alone, from sign-in to sign-out', async ({ page }) => {
  await fillSignIn(page, '/access', 'student@tarnis.local');
  await page.keyboard.press('Enter');

  const { composer, send, stop, thread } = chatOn(page);
  const focused = (name: string | RegExp) => page.locator(':focus').and(page.getByLabel(name));
  await expect(composer).toBeFocused();
  // The first answer lasts until it is stopped, however long the way to the button takes.
  await page.route('**/chat/completions', answerSlowly, { times: 1 });
  await page.keyboard.type('写一篇很长的文章，讲讲中国历史');
  await page.keyboard.press('Enter');
  await expect(thread).toContainText('关于');
  await tabTo(page, '停止');
  await page.keyboard.press('Enter');
  await expect(stop).toBeHidden();
  await expect(composer).toBeFocused();

  // The answer makes way for another one: its versions are what stands there.
  await tabTo(page, '重新生成', 'Shift+Tab');
  await page.keyboard.press('Enter');
  await choose(page, '再答一次');
  await expect(focused(/版本/)).toBeVisible();
  await expect(send).toBeVisible();
  await tabTo(page, '上一个版本', 'Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByText('1/2')).toBeVisible();
  await expect(focused('上一个版本')).toBeVisible();

  await tabTo(page, '编辑', 'Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(focused(/编辑/).and(page.getByRole('textbox'))).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(focused('编辑').and(page.getByRole('button'))).toBeVisible();

  await tabTo(page, '李子墨的账号');
  await page.keyboard.press('Enter');
  await choose(page, '退出登录');
  await expect(page).toHaveURL(/access/);
});

/** A menu takes the focus when it has opened: whoever chooses an entry before has it taken away. */
async function choose(page: Page, name: string) {
  await expect(page.getByRole('menuitem').and(page.locator(':focus'))).toBeVisible();
  await page.getByRole('menuitem', { name }).press('Enter');
}

/** Where Tab leads sooner or later; what it passes is there for a reason. */
async function tabTo(page: Page, name: string, key = 'Tab') {
  const goal = page.locator(':focus').and(page.getByRole('button', { name, exact: true }));
  await expect(async () => {
    await page.keyboard.press(key);
    expect(await goal.count()).toBe(1);
  }).toPass({ intervals: [0] });
}
