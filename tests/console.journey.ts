/*
 * Works through the school console as an administrator: importing a student, closing the school
 * for a day and switching a blocked word off. openConsole comes first in each test and picks the
 * school. Where a student's view matters, a second browser context keeps both people signed in at
 * once.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { expect, test, type Page } from '@playwright/test';

/** In the smaller school, where no other journey leads. */
async function openConsole(page: Page) {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'admin' } });
  await page.goto('/edu');
  await page.getByLabel('学校', { exact: true }).selectOption({ label: '河湾小学' });
  // This student appears once the chosen school's list has loaded, so what follows does not act on
  // the school shown before.
  await expect(page.getByRole('button', { name: /^何小满/ })).toBeVisible();
}

test('the filled template brings in a student, who gets a new password', async ({ page }) => {
  await openConsole(page);
  // Listening starts before the click and is awaited later, or a quick download could pass
  // unnoticed.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: '下载模板' }).click();
  const path = test.info().outputPath('students.csv');
  await (await download).saveAs(path);
  // Keeps the title line alone, so the new row stands under the template's own columns.
  const [titles] = (await readFile(path, 'utf8')).split('\r\n');
  // The name has a comma and must be quoted to stay one field. The number 0012 would become 12 if
  // it were read as a number.
  await writeFile(path, `${titles}\r\nli-wei@example.com,"Li, Wei",0012,hewan-5-1`);

  await page.getByLabel('上传 CSV 或 Excel').setInputFiles(path);
  // The columns have changed places: the file starts with the address, the list with the name, and
  // two empty fields stand before 0012.
  await expect(page.getByLabel('名单内容')).toHaveValue(/"Li, Wei",li-wei@example.com,,,0012/);
  await page.getByRole('button', { name: '预览导入' }).click();
  await expect(page.getByText('li-wei@example.com · 准备好了')).toBeVisible();
  await page.getByRole('button', { name: '开始导入' }).click();
  // The page and the question have a button of the same name, so this one is sought inside the
  // dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: '开始导入' }).click();
  await expect(page.getByText('导入完成')).toBeVisible();

  await page.getByRole('button', { name: /^Li, Wei/ }).click();
  await expect(page.getByLabel('学号').last()).toHaveValue('0012');
  await page.getByRole('button', { name: '重置密码' }).click();
  const question = page.getByRole('alertdialog');
  await expect(question.getByText('Li, Wei')).toBeVisible();
  await question.getByRole('button', { name: '重置密码' }).click();
  const password = page.getByRole('dialog', { name: '初始密码只显示一次' });
  await expect(password.getByText('Li, Wei')).toBeVisible();
});

test('a student reads why the school is closed, and until when', async ({ page, browser }) => {
  await openConsole(page);
  await page.getByRole('tab', { name: '时段' }).click();
  // Today and tomorrow, in case midnight passes.
  for (const ahead of [0, 1]) {
    const day = new Date(Date.now() + ahead * 86_400_000);
    // The Swedish locale writes year-month-day, as a date field wants it. The zone is fixed
    // because at 20:00 UTC it is already the next day in Shanghai.
    const date = day.toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' });
    await page.getByLabel('日期', { exact: true }).fill(date);
    await page.getByRole('button', { name: '添加例外日期' }).click();
    await expect(page.getByText(`${date} · 全天关闭`).first()).toBeVisible();
  }

  // browser.newPage opens a context of its own, so the student's sign-in leaves the
  // administrator's cookie alone.
  const student = await browser.newPage();
  await student.request.post('/tarnis/control/sign-in', { data: { person: 'he-xiaoman' } });
  await student.goto('/');
  // The day is left open in the pattern, since it depends on when the test runs. Whole closed days
  // end at midnight, hence 00:00.
  await expect(
    student.getByText(/现在不在学校允许 AI 对话的时间内，.* 00:00 开放。/),
  ).toBeVisible();
  await student.close();
});

test('a slow double-click acts once, whatever its button does by then', async ({ page }) => {
  await openConsole(page);
  await page.getByRole('tab', { name: '安全' }).click();
  await page.getByLabel('敏感词', { exact: true }).fill('作业代写');
  await page.getByRole('button', { name: '保存敏感词' }).click();
  // The delay lies between pressing and releasing, so two clicks take at least 1.6 seconds. By the
  // second one the same button may already offer to switch the word on again.
  await page.getByRole('button', { name: /^停用 作业代写/ }).dblclick({ delay: 800 });
  // Had the second click counted, the button would be back at its first name.
  await expect(page.getByRole('button', { name: /^启用 作业代写/ })).toBeEnabled();
});
