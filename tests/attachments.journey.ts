/*
 * Attaches small files made in memory to a newcomer's chat and checks which of them reach the
 * question. The first test counts what is left after three refusals; the second watches the
 * requests of a whole temporary chat and expects no write. Both start signed in on the home page.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const textFile = (name: string, text: string) => ({
  name,
  mimeType: 'text/plain',
  buffer: Buffer.from(text),
});

async function attach(page: Page, ...files: ReturnType<typeof textFile>[]) {
  await page.getByRole('button', { name: '添加文件和工具' }).click();
  // The wait starts before the click that opens the chooser, or the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('menuitem', { name: '上传文件' }).click();
  await (await chooser).setFiles(files);
}

test.beforeEach(async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
});

test('files that cannot come along say why, and the question goes with the one that can', async ({
  page,
}) => {
  const { ask, thread } = chatOn(page);
  await attach(page, textFile('笔记.txt', '轮船为什么不会沉'));
  await attach(page, { ...textFile('坏的.pdf', '%PDF'), mimeType: 'application/pdf' });
  await expect(page.getByText('无法读取这个文件')).toBeVisible();
  await attach(page, textFile('空的.txt', ''));
  await expect(page.getByText('不能上传空文件')).toBeVisible();
  // The parameter page is only an index here, giving 0.txt to 9.txt. With the note already
  // attached that makes 11, one over the limit.
  await attach(page, ...Array.from({ length: 10 }, (_, page) => textFile(`${page}.txt`, '多')));
  await expect(page.getByText('一次最多只能带 10 个文件')).toBeVisible();

  await ask('讲讲这份笔记');
  await expect(thread.getByRole('blockquote').first()).toContainText('轮船为什么不会沉');
  // The single match is the note, so none of the ten was taken, not even the nine that would have
  // fitted.
  await expect(thread.getByRole('button', { name: /^(笔记|坏的|空的|\d)\.\w+ / })).toHaveCount(1);
});

test('of a temporary chat nothing is uploaded or stored', async ({ page }) => {
  const { composer, holds, send, thread } = chatOn(page);
  const stored: string[] = [];
  // Listening starts before anything is typed, and requests that only read do not count.
  page.on('request', (request) => {
    const isStoring = /\/(resources|conversations)\b/.test(request.url());
    if (isStoring && request.method() !== 'GET') stored.push(request.url());
  });
  await composer.fill('读读我的日记');
  await page.getByRole('button', { name: '临时对话' }).click();
  await attach(page, textFile('扫描件.txt', ' \n'), textFile('日记.txt', '今天不太开心'));
  await expect(page.getByText(/没有能读取的文字/)).toBeVisible();
  await holds('读读我的日记');
  await send.click();
  await expect(thread.getByRole('blockquote').first()).toContainText('今天不太开心');
  // The button is back once the answer is complete, so the reload does not cut it short.
  await expect(send).toBeVisible();

  await page.reload();
  await expect(send).toBeVisible();
  await expect(page.getByText('日记')).toHaveCount(0);
  expect(stored).toEqual([]);
});
