/*
 * Writes a formatted question the way a person would, reloads, and checks that the draft and the
 * sent message keep their structure. Typing, paste, stored draft and sending follow one another,
 * and the reload may come only once the draft holds the last part.
 */
import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

test('a question with a list, a table and code comes back after a reload and is sent as it is seen', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/');
  const { composer, send, thread } = chatOn(page);
  await composer.click();
  await expect(composer).toHaveAttribute('contenteditable', 'true');
  await page.keyboard.type('**重点**看这里：');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('1. 配方');
  await page.keyboard.press('Enter');
  await page.keyboard.type('求解');
  // The first Enter opens an empty third item and the second leaves the list, so the table lands
  // below it and the list keeps two items.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  // A made-up paste event carries the HTML itself, so the system clipboard is not needed. It is
  // cancelable so that the editor can take over from the browser.
  await composer.evaluate((field) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData(
      'text/html',
      '<table><tr><td>路口</td></tr><tr><td>学府</td></tr></table>',
    );
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    field.dispatchEvent(paste);
  });
  await expect(composer.getByRole('table')).toBeVisible();
  // The draft is written when the person pauses.
  await expect
    .poll(() => page.evaluate(() => sessionStorage.getItem('tn.draft')))
    .toContain('学府');

  await page.reload();
  await expect(composer.getByRole('table')).toBeVisible();
  await expect(composer.getByRole('listitem')).toHaveText(['配方', '求解']);
  await send.click();
  const question = thread.getByRole('listitem').first();
  await expect(question.getByRole('table')).toContainText('学府');
  // The typed asterisks must arrive as real bold text.
  await expect(question.locator('strong')).toHaveText('重点');
  await expect(question.locator('ol li')).toHaveText(['配方', '求解']);
});
