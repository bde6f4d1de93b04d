/*
 * Follows a teacher's files into a knowledge base: one test uploads texts and has a question
 * answered with its source, the other replaces the files by those of a folder. Both begin with
 * createBase, which signs in and leaves the page on the new, empty base, where upload and file
 * then work. The second test puts its own folder picker into the page and lets two attempts fail
 * before the third succeeds.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn } from './chat.ts';

const text = (name: string, content: string) => ({
  name,
  mimeType: 'text/plain',
  buffer: Buffer.from(content),
});

/** Creates a knowledge base as a teacher does, and gives its name. */
async function createBase(page: Page, subject: string) {
  // The test id keeps the bases of the two tests apart, and the first test later picks its own by
  // this name.
  const name = `${subject} ${test.info().testId}`;
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'teacher@tarnis.local' } });
  await page.goto('/knowledge');
  await page.getByRole('link', { name: '创建知识库' }).first().click();
  await page.getByLabel('这个知识库关于什么？').fill(name);
  await page.getByLabel('你想用它做什么？').fill('备课');
  await page.getByRole('button', { name: '创建知识库' }).click();
  await expect(page.getByText('这里没有内容')).toBeVisible();
  return name;
}
const upload = (page: Page, ...files: ReturnType<typeof text>[]) =>
  page.locator('input[name="knowledge-files"]').setInputFiles(files);
const file = (page: Page, name: string) =>
  page.getByRole('region', { name: '文件' }).getByRole('button', { name });

test('a question is answered from an uploaded text, and the source opens it', async ({ page }) => {
  const name = await createBase(page, '河流');
  const river = text('河流.txt', '黄河的含沙量最大，因为它流经黄土高原。');
  await upload(page, river, text('空的.txt', ''), text('季风.txt', '夏季风带来丰沛的雨水。'));
  // The description is changed while the upload may still be running. After the reload both have
  // to be there, the new text and the files.
  await page.getByLabel('知识库简介').fill('上传时改的简介');
  await expect(page.getByText('没有上传：空的.txt')).toBeVisible();
  await expect(page.getByText('知识库已更新')).toBeVisible();
  await page.reload();
  await expect(page.getByLabel('知识库简介')).toHaveValue('上传时改的简介');
  await expect(file(page, '季风.txt')).toBeVisible();
  await expect(file(page, '河流.txt')).toBeVisible();

  await page.goto('/');
  await page.getByRole('button', { name: '添加文件和工具' }).click();
  await page.getByRole('menuitem', { name: /知识库/ }).click();
  await page.getByText(name).click();
  const { ask, thread } = chatOn(page);
  await ask('黄河的含沙量为什么最大？');
  await expect(thread.getByRole('blockquote').first()).toContainText('黄土高原');
  await thread.getByRole('button', { name: /个来源/ }).click();
  await thread.getByText('河流.txt').click();
  const source = page.getByRole('dialog');
  await expect(source).toContainText('因为它流经黄土高原');
  // Waits for the new window before the click that opens it, or the event could be missed.
  const opened = page.waitForEvent('popup');
  await source.getByRole('link', { name: '河流.txt' }).click();
  await expect((await opened).locator('body')).toContainText('含沙量');
});

test('a folder replaces all files once it is there, and not when none is chosen', async ({
  page,
}) => {
  await createBase(page, '同步');
  await upload(page, text('旧.txt', '旧'));
  await expect(file(page, '旧.txt')).toBeVisible();
  // The browser's own window can't be reached: this folder takes its place.
  await page.evaluate(async () => {
    // The browser's private file system gives a real directory handle without a dialog. Each file
    // gets its own name as its content.
    const folder = await navigator.storage.getDirectory();
    for (const name of ['新.txt', '更新.txt', '.hidden']) {
      const writer = await (await folder.getFileHandle(name, { create: true })).createWritable();
      await writer.write(name);
      await writer.close();
    }
    let times = 0;
    const showDirectoryPicker = async () => {
      // The first call plays a cancelled choice, and the later ones give the folder.
      times += 1;
      if (times === 1) throw new DOMException('Cancelled', 'AbortError');
      return folder;
    };
    Object.assign(window, { showDirectoryPicker });
  });
  async function sync() {
    await page.getByRole('button', { name: '添加内容' }).click();
    await page.getByRole('menuitem', { name: '同步文件夹' }).click();
    await page.getByRole('button', { name: '确认' }).click();
  }
  await sync();
  await expect(page.getByText('没有选择文件夹')).toBeVisible();
  await expect(file(page, '旧.txt')).toBeVisible();

  // One of the two is lost on its way.
  await page.route(/\/resources\/\??$/, (route) => route.abort(), { times: 1 });
  // The route aborts one request and is then used up. The old file has to survive this round, so
  // it may go only when the new ones have arrived.
  await sync();
  await expect(page.getByText('原来的文件都还在')).toBeVisible();
  await expect(file(page, '旧.txt')).toBeVisible();

  await sync();
  await expect(file(page, '旧.txt')).toHaveCount(0);
  // The folder holds three files but two are counted, because .hidden is left out.
  await expect(page.getByText('2 个文件', { exact: true })).toBeVisible();
});
