import { expect, test, type Page } from '@playwright/test';
import { fillSignInForm } from './chat.ts';

const question = (page: Page) => page.getByRole('alertdialog', { name: '不保存就离开？' });

/** Follows a link inside the client, as those of the page do. */
async function follow(page: Page, path: string) {
  await expect(page.getByRole('main')).toBeVisible();
  await page.evaluate((href) => {
    const link = Object.assign(document.createElement('a'), { href });
    document.body.append(link);
    link.click();
    link.remove();
  }, path);
}

const signIn = async (page: Page, person: string): Promise<string> => {
  const answer = await page.request.post('/tarnis/control/sign-in', { data: { person } });
  return (await answer.json()).session_ticket;
};

test('after leaving a form by Back, the next Back goes on from there', async ({ page }) => {
  await signIn(page, 'admin');
  await page.goto('/exam');
  await follow(page, '/projects');
  await expect(page).toHaveURL('/projects');
  await follow(page, '/control/settings/general');
  const field = page.getByLabel('等待激活页面的标题');
  await field.fill('马上就好');

  await page.goBack();
  await question(page).getByRole('button', { name: '取消' }).click();
  await expect(field).toHaveValue('马上就好');
  await page.goBack();
  await question(page).getByRole('button', { name: '离开' }).click();
  await expect(page).toHaveURL('/projects');
  await page.goBack();
  await expect(page).toHaveURL('/exam');
  await page.goForward();
  await page.goForward();
  await expect(field).not.toHaveValue('马上就好');
});

test('what was typed outlives a reload and an ended session, for its person alone', async ({
  page,
}) => {
  const ticket = await signIn(page, 'admin');
  await page.goto('/control/settings/general');
  const field = page.getByLabel('等待激活页面的标题');
  await field.fill('马上就好');
  await page.reload();
  await expect(field).toHaveValue('马上就好');

  await page.request.post('/tarnis/control/session', { data: { token: ticket } });
  await page.reload();
  await fillSignInForm(page, 'admin@tarnis.local');
  await page.keyboard.press('Enter');
  await expect(field).toHaveValue('马上就好');
});
