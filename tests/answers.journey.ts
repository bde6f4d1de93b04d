/*
 * Takes one newcomer's chat from a question through a follow-up on a selected passage to two
 * downloads. The order matters: the exports are searched for the table of the first answer and for
 * the words of the follow-up, so both turns must be finished before anything is saved.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from '@playwright/test';
import { convertToHtml } from 'mammoth';
import { chatOn, signInNewcomer } from './chat.ts';

test('a passage is asked about, and the chat is taken along', async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
  const { ask, thread } = chatOn(page);
  await ask('光合作用，做一个表格');
  await expect(thread.getByRole('button', { name: '朗读' })).toBeVisible();

  // Three clicks select the whole paragraph, which gives the button below its passage.
  await thread.locator('.tn-markdown p').last().click({ clickCount: 3 });
  await page.getByRole('button', { name: '提问' }).click();
  await page.keyboard.type('这一句怎么理解？');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '添加', exact: true }).click();
  await expect(thread.getByText('这一句怎么理解？')).toBeVisible();
  await expect(thread.getByRole('button', { name: '朗读' })).toHaveCount(2);

  const download = async (kind: string) => {
    await page.getByRole('button', { name: '对话菜单' }).click();
    await page.getByRole('menuitem', { name: '下载' }).click();
    // Awaited only after the click, but listened for before it, or a quick download would be
    // missed.
    const saved = page.waitForEvent('download');
    await page.getByRole('menuitem', { name: kind }).click();
    return readFileSync(await (await saved).path());
  };
  const { value: word } = await convertToHtml({ buffer: await download('Word 文档') });
  expect(word).toContain('这一句怎么理解？');
  expect(word).toContain('<table>');

  // Each page is one picture, and nothing of the drawing stays behind.
  const pdf = (await download('PDF 文档')).toString('latin1');
  // The word boundary keeps /Type /Pages, the page tree, out of the count.
  expect(pdf.match(/\/Subtype \/Image/g)?.length).toBe(pdf.match(/\/Type \/Page\b/g)?.length);
  await expect(page.locator('#full-messages-container')).toHaveCount(0);
});
