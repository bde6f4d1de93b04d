import { expect, test } from '@playwright/test';
import { signInNewcomer } from './chat.ts';

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, actionTimeout: 10_000 });

test('somebody says on the phone who they are; words that could not be saved stay', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/mobile/me');
  await page.getByRole('button', { name: '个人资料' }).click();

  await page.getByRole('button', { name: '地区' }).click();
  const regions = page.getByRole('dialog', { name: '选择地区' });
  await regions.getByLabel('省份').selectOption('广东省');
  await regions.getByLabel('城市').selectOption('深圳市');
  await regions.getByRole('button', { name: '确认' }).click();
  await expect(page.getByRole('button', { name: '地区' })).toContainText('广东省 深圳市 南山区');

  await page.getByRole('button', { name: '简介' }).click();
  const editor = page.getByRole('dialog', { name: '编辑简介' });
  await editor.getByRole('textbox').fill('喜欢几何');
  await page.context().setOffline(true);
  await editor.getByRole('button', { name: '保存' }).click();
  await expect(editor.getByRole('button', { name: '保存' })).toBeEnabled();
  await expect(editor.getByRole('textbox')).toHaveValue('喜欢几何');
  await page.context().setOffline(false);
  await editor.getByRole('button', { name: '保存' }).click();
  await expect(editor).toBeHidden();

  await page
    .getByRole('link', { name: '返回' })
    .or(page.getByRole('button', { name: '返回' }))
    .click();
  await expect(page.getByText('喜欢几何')).toBeVisible();
});
