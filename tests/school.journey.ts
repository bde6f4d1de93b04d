/*
 * Checks how people come into a school, from both sides. In the first test an administrator adds
 * one student by form and others by CSV, then asks the permission check about a student from that
 * list, so the import has to come before the check. The second keeps two people signed in at once:
 * the principal invites, the pupil agrees, and the principal's list shows the change after a
 * reload.
 */
import { expect, test } from '@playwright/test';

test('an administrator brings people into a class, and reads why somebody may not run it', async ({
  page,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'admin' } });
  await page.goto('/control/tarnis?tab=members');
  await page.locator('#selected-class').selectOption('yunshan-8-3');

  await page.getByLabel('学生邮箱').first().fill('shen@example.com');
  await page.getByLabel('学生姓名').fill('沈佳禾');
  await page.keyboard.press('Enter');
  const dialog = page.getByRole('dialog', { name: '初始密码只显示一次' });
  // Three groups of four letters, digits or underscores, joined by hyphens.
  await expect(dialog.getByText(/^\w{4}-\w{4}-\w{4}$/)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(dialog).toHaveCount(0);
  await expect(page.getByLabel('学生姓名')).toBeFocused();

  const list = page.getByLabel('学生名单（CSV）');
  await list.fill('name,email\n陆谦,luqian@example.com\n唐亦然,');
  await page.getByRole('button', { name: '开始导入' }).click();
  await expect(page.getByText('已导入 1 名学生，1 行有错，没有导入')).toBeVisible();
  await expect(page.getByText('第 3 行：缺少邮箱')).toBeVisible();

  await page.getByRole('tab', { name: '权限检查' }).click();
  await page.getByLabel('要检查的人').fill('luqian@example.com');
  await page.getByLabel('要检查的操作').selectOption('class.manage');
  await page.getByRole('button', { name: '开始检查' }).first().click();
  await expect(page.getByRole('heading', { name: '不允许' })).toBeVisible();
  await expect(
    page.getByText('这个人在当前班级没有角色，或者他的角色不包含这项操作。'),
  ).toBeVisible();

  // The role of one account is not that of whoever gets the next, though words in another form are kept.
  await page.getByRole('tab', { name: '成员' }).click();
  const role = page.getByLabel('学校角色').first();
  await role.selectOption('principal');
  const member = page.getByLabel('学校成员的邮箱、手机号或用户 ID');
  await member.fill('luqian@example.com');
  await page.reload();
  await expect(member).toHaveValue('luqian@example.com');
  await expect(role).toHaveValue('student');
});

test('somebody with an account of their own joins a school once they agree', async ({
  browser,
}) => {
  const open = async (person: string, path: string) => {
    // A context of its own gives each person separate cookies; in a shared one, the second sign-in
    // would replace the first.
    const context = await browser.newContext();
    await context.request.post('/tarnis/control/sign-in', { data: { person } });
    const page = await context.newPage();
    await page.goto(path);
    return page;
  };
  const principal = await open('principal', '/edu?desk=org');
  await principal.getByRole('tab', { name: '成员' }).click();
  const field = principal.getByLabel('学校成员的邮箱、手机号或用户 ID');
  await field.fill('13800138000');
  await principal.getByLabel('学校角色').last().selectOption('student');
  await field.press('Enter');
  // A locator is looked up anew at each use, so this row and the field above still work after the
  // reload.
  const row = principal.locator('.tn-member', { hasText: '孙浩然' });
  await expect(row).toContainText('还没同意');

  const pupil = await open('phone', '/notifications-center?tab=teaching');
  await pupil.getByRole('button', { name: '同意', exact: true }).click();
  await expect(pupil.getByText('已经加入')).toBeVisible();
  await expect(pupil.getByText('周明德邀请你加入')).toHaveCount(0);

  await principal.reload();
  await principal.getByRole('tab', { name: '成员' }).click();
  await field.fill('孙浩然');
  await expect(row).toContainText('学生 · 已启用');
});
