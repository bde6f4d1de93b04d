import { expect, test, type Page } from '@playwright/test';

const signIn = (page: Page, person: string) =>
  page.request.post('/tarnis/control/sign-in', { data: { person } });

test('the task that was chosen is the one renamed, and the one withdrawn', async ({ page }) => {
  await signIn(page, 'teacher');
  await page.goto('/classroom/yunshan-8-3?tab=tasks');
  const panel = page.locator('#classroom-task-detail-panel');
  const row = (title: string) => page.getByRole('button', { name: title });
  await row('五道解方程，十分钟').click();
  await panel.getByRole('button', { name: '重命名任务' }).click();
  const dialog = page.getByRole('alertdialog');
  await dialog.getByRole('textbox').fill('六道解方程');
  await dialog.getByRole('button', { name: '重命名任务' }).click();
  await expect(panel.getByRole('heading')).toHaveText('六道解方程');
  await panel.getByRole('button', { name: '撤回任务' }).click();
  await expect(dialog).toContainText('六道解方程');
  await dialog.getByRole('button', { name: '撤回任务' }).click();
  await expect(row('六道解方程')).toHaveCount(0);
  await expect(row('勾股定理单元测验')).toBeVisible();
});

test('an answer stays with its assignment, and the address keeps every tab', async ({
  page,
  browser,
}) => {
  const teacher = await (await browser.newContext()).newPage();
  await signIn(teacher, 'teacher');
  for (const title of ['甲作业', '乙作业']) {
    await teacher.request.post('/tarnis/platform/v2/learning/classrooms/yunshan-7-2/assignments', {
      data: { title, instructions: title },
    });
  }
  await signIn(page, 'li-zihan');
  await page.goto('/classroom/yunshan-7-2');
  await page.getByRole('tab', { name: /任务/ }).click();
  await page.getByRole('button', { name: '甲作业' }).click();
  const answer = page.getByRole('textbox', { name: '在这里写作业' });
  await answer.fill('给甲的回答');
  await page.getByRole('button', { name: '乙作业' }).click();
  await expect(answer).toHaveValue('');
  await answer.fill('给乙的回答');
  await page.getByRole('button', { name: '交作业' }).click();
  await expect(page.getByText('已提交').first()).toBeVisible();
  await page.getByRole('button', { name: '甲作业' }).click();
  await expect(answer).toHaveValue('给甲的回答');

  await page.goBack();
  await expect(page.getByRole('tab', { name: '概览' })).toHaveAttribute('aria-selected', 'true');
  await page.goForward();
  await expect(page.getByRole('tab', { name: /任务/ })).toHaveAttribute('aria-selected', 'true');
});

test('a parent who switches quickly reads the report of the child that is chosen', async ({
  page,
}) => {
  await signIn(page, 'parent');
  await page.route('**/family/children/student/report*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await page.goto('/family');
  await page.getByRole('tab', { name: '李子涵' }).click();
  await expect(page.getByText('吴静怡')).toBeVisible();
  await page.waitForTimeout(2000);
  await expect(page.getByText('吴静怡')).toBeVisible();
  await expect(page.getByText('陈雨桐')).toHaveCount(0);
});
