/*
 * Picks a second model, makes the pair the default and checks after a reload that one question
 * gets two answers.
 */
import { expect, test } from '@playwright/test';
import { signInNewcomer } from './chat.ts';

test('two models become the default, and both answer the next question', async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
  await page.getByRole('button', { name: '添加模型' }).click();
  await page.getByRole('button', { name: '选择模型' }).click();
  // Misspelt on purpose: the search has to find Tarnis Standard even with a letter missing.
  await page.getByRole('combobox').fill('standrd');
  await page.getByRole('combobox').press('Enter');
  await page.getByRole('button', { name: '设为默认' }).click();
  await expect(page.getByText('已设为默认模型')).toBeVisible();

  await page.reload();
  // A list asks for exactly these two, in this order, so a third or a swapped one fails.
  await expect(page.locator('.tn-model-trigger')).toHaveText(['Tarnis Max', 'Tarnis Standard']);
  await page.getByRole('button', { name: '出几道练习题' }).click();
  await expect(page).toHaveURL(/dialogue/);
  // One copy button for each answer.
  await expect(page.locator('.copy-response-button')).toHaveCount(2);
});
