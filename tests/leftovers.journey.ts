/*
 * Plants an IndexedDB database such as an older release would have left and follows what the start
 * page makes of it. The records go in through the browser's own API and come out as a JSON
 * download. The test first declines the deletion and reloads, then accepts it, so both answers are
 * covered.
 */
import { readFileSync } from 'node:fs';
import { expect, test, type Page } from '@playwright/test';
import { signInNewcomer } from './chat.ts';

/** What an earlier release has left in this browser, the oldest first. */
const leave = (page: Page, titles: string[]) =>
  page.evaluate(
    (left) =>
      new Promise((done, fail) => {
        const request = indexedDB.open('Chats', 1);
        // Runs because the database is new here. Without the store that it creates, the
        // transaction below would throw.
        request.onupgradeneeded = () => {
          const options = { keyPath: 'id', autoIncrement: true };
          request.result.createObjectStore('chats', options).createIndex('timestamp', 'timestamp');
        };
        request.onsuccess = () => {
          const writing = request.result.transaction('chats', 'readwrite');
          // The place in the list serves as the timestamp: 早的 gets 0 and 晚的 gets 1.
          for (const [timestamp, title] of left.entries())
            writing.objectStore('chats').put({
              title,
              timestamp,
              messages: [{ role: 'user', content: `问：${title}` }],
            });
          // An open connection would hold up the later deletion of the database, so it is closed
          // once everything is written.
          writing.oncomplete = () => done(request.result.close());
          writing.onabort = fail;
        };
      }),
    titles,
  );

const databases = (page: Page) =>
  page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));

test('chats of an earlier release go into a file, and only then, when asked, from the browser', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/terms');
  expect(await databases(page)).not.toContain('Chats');
  await leave(page, ['早的', '晚的']);
  await page.goto('/');

  const notice = page.getByRole('dialog', { name: '重要提醒' });
  const save = notice.getByRole('button', { name: '下载并删除' });
  await expect(save).toBeFocused();
  // Escape must not dismiss the notice: the button in it is clicked right after.
  await page.keyboard.press('Escape');
  // Starts to wait before the click, so that a quick download isn't missed.
  const [file] = await Promise.all([page.waitForEvent('download'), save.click()]);
  expect(file.suggestedFilename()).toMatch(/^chat-export-\d+\.json$/);
  const { chats } = JSON.parse(readFileSync(await file.path(), 'utf8'));
  // The newest comes first in the file: timestamp 1 before 0.
  expect(chats.map(({ title }: { title: string }) => title)).toEqual(['晚的', '早的']);
  expect(chats[0].messages[0].content).toBe('问：晚的');

  const question = page.getByRole('alertdialog', { name: '文件存好了吗？' });
  await question.getByRole('button', { name: '先不删除' }).click();
  await notice.getByRole('button', { name: '关闭' }).click();
  await expect(notice).toBeHidden();

  // Nothing was lost: they are there again.
  await page.reload();
  await save.click();
  await question.getByRole('button', { name: '从浏览器删除' }).click();
  await expect(notice).toBeHidden();
  // The deletion may end after the dialog has gone, so the names are asked for until this one is
  // missing.
  await expect.poll(() => databases(page)).not.toContain('Chats');
});
