/*
 * Takes two kinds of project through the browser against the running service. The first test makes
 * a notes project, renames it, opens its chat, asks a question and deletes the project, coming
 * back in between by the address it noted at the start. The second hands in homework three times
 * on one page, so each attempt starts from what the one before left in the form.
 */
import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

test('a project has its own chats, asks before changes are lost, and goes with its folder', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/projects');
  await page.getByRole('button', { name: '创建第一个项目' }).click();
  const dialog = page.getByRole('dialog', { name: '创建项目' });
  await dialog.getByText('笔记', { exact: true }).click();
  await expect(dialog.getByLabel('项目名称')).toHaveValue('我的笔记项目');
  await dialog.getByRole('button', { name: '创建项目' }).click();
  await expect(page.getByRole('heading', { name: '我的笔记项目' })).toBeVisible();
  await expect(dialog).toHaveCount(0);
  const home = page.url();

  const name = page.getByRole('main').getByLabel('项目名称');
  await name.fill('浮力笔记');
  await page.getByRole('button', { name: '创建项目对话' }).click();
  // Leaving for a chat with an unsaved name brings up a question first. Taking the press back must
  // leave the typed name in the field.
  await page.getByRole('button', { name: '取消' }).click();
  await expect(name).toHaveValue('浮力笔记');
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await expect(page.getByRole('heading', { name: '浮力笔记' })).toBeVisible();

  // Where nothing was asked yet, the same chat opens again.
  for (let press = 1; press <= 2; press++) {
    await page.goto(home);
    await page.getByRole('button', { name: '创建项目对话' }).click();
    await page.waitForURL('**/dialogue/*');
  }
  const asked = page.waitForRequest(/chat\/completions/);
  await chatOn(page).ask('什么是浮力？');
  const { params } = (await asked).postDataJSON();
  // The dot matches no line break, so the role has to fill the first line, with the kind of
  // project after one blank line.
  expect(params.system).toMatch(/^你是 Tarnis 的项目助手.*\n\n当前是笔记项目/);

  await page.goto(home);
  const chats = page.locator('section', { has: page.getByRole('heading', { name: '项目对话' }) });
  await expect(chats.getByRole('link')).toHaveCount(1);
  await page.getByRole('button', { name: '删除项目' }).click();
  await page.getByRole('button', { name: '删除', exact: true }).click();
  await expect(page).toHaveURL('/');
  await page.goto(home);
  await expect(page.getByText('这个项目打不开')).toBeVisible();
});

test('homework that could not be graded stays, and a graded one makes room for the next', async ({
  page,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'student@tarnis.local' } });
  await page.goto('/project/project-homework');
  const text = page.getByLabel('作业内容');
  const grade = page.getByRole('button', { name: '开始批改' });
  await grade.click();
  await expect(page.getByRole('alert')).toContainText('请先上传作业文件');

  await text.fill('我的第一周过得很开心。');
  await grade.click();
  await expect(page.getByRole('alert')).toContainText('请换一个模型');
  await expect(text).toHaveValue('我的第一周过得很开心。');

  const file = (name: string, content: string) => ({
    name,
    mimeType: 'text/plain',
    buffer: Buffer.from(content),
  });
  await page.getByLabel('上传作业文件').setInputFiles([file('第二页.txt', '2. √49 = 8')]);
  await expect(page.getByText('已选择 1 个文件')).toBeVisible();
  await text.fill('1. 3x + 5 = 20，x = 5');
  // The next text is typed while the request is held. A page that emptied the field whenever a
  // grade arrives would lose it.
  await page.route('**/homework/grade', async (route) => {
    await text.fill('下一份作业');
    await route.continue();
  });
  await grade.click();
  // 3 × 5 + 5 = 20 holds, but √49 is 7 and not 8: two checked, one right. The typed text and the
  // chosen file are graded together.
  await expect(page.getByText('核对了 2 道题的计算，1 道没有算错。')).toBeVisible();
  await expect(text).toHaveValue('下一份作业');
  await expect(page.getByText('已选择 0 个文件')).toBeVisible();
});
