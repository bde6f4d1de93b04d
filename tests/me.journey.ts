/*
 * Walks through the personal pages in a phone-sized window: profile, phone number, signing out and
 * language. Most steps look at what happens when a request fails or a value changes, and whether
 * another page then shows the new state. Accounts are made afresh in each test, so none depends on
 * what another has changed. The phone number test carries the token of the latest captcha from a
 * response listener to its helper.
 */
import { expect, test } from '@playwright/test';
import { codeFor, register, signInNewcomer } from './chat.ts';

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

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
  // Nobody picked a district: the page adds one to the chosen province and city.
  await expect(page.getByRole('button', { name: '地区' })).toContainText('广东省 深圳市 南山区');

  await page.getByRole('button', { name: '简介' }).click();
  const editor = page.getByRole('dialog', { name: '编辑简介' });
  await editor.getByRole('textbox').fill('喜欢几何');
  // The first attempt to save has to fail. The editor must then stay open with its text, and its
  // button must work again, since the same button is pressed once more when the connection is
  // back.
  await page.context().setOffline(true);
  await editor.getByRole('button', { name: '保存' }).click();
  await expect(editor.getByRole('button', { name: '保存' })).toBeEnabled();
  await expect(editor.getByRole('textbox')).toHaveValue('喜欢几何');
  await page.context().setOffline(false);
  await editor.getByRole('button', { name: '保存' }).click();
  await expect(editor).toBeHidden();

  await page.getByRole('button', { name: '姓名' }).click();
  const names = page.getByRole('dialog', { name: '编辑姓名' });
  // Thirty characters, long enough to crowd the page that shows the name later.
  await names.getByRole('textbox').fill('Maria Fernanda Rodriguez Gonza');
  await names.getByRole('button', { name: '保存' }).click();
  await expect(names).toBeHidden();

  await page
    .getByRole('link', { name: '返回' })
    .or(page.getByRole('button', { name: '返回' }))
    .click();
  await expect(page.getByText('喜欢几何')).toBeVisible();
  // A ratio of 1 asks for the whole link to be inside the window, so a long name must not push it
  // over the edge.
  await expect(page.getByRole('link', { name: 'Maria' })).toBeInViewport({ ratio: 1 });
});

test('whoever knows the password binds a phone number, and changes it with a code to the old one', async ({
  page,
}) => {
  let picture = '';
  // Keeps the token of the newest captcha. It changes only when the body has been read, a moment
  // after the response came.
  page.on('response', async (answer) => {
    if (answer.url().endsWith('/phone-auth/captcha')) picture = (await answer.json()).token;
  });
  /** Asks for the message to a number and writes down the code that came. */
  async function prove(phone: string, numberField: string, codeField: string) {
    await page.getByPlaceholder(numberField).fill(phone);
    await expect(page.getByRole('img', { name: '图形验证码' })).toBeVisible();
    await page.getByPlaceholder('请输入图形验证码').fill(await codeFor(page, picture));
    // Remembers the token just used. A different one means that the page has fetched a new picture
    // after sending, so the next call of this helper won't answer the old one.
    const shown = picture;
    await page.getByRole('button', { name: '发送验证码' }).first().click();
    await expect.poll(() => picture).not.toBe(shown);
    await page.getByPlaceholder(codeField).fill(await codeFor(page, phone));
  }
  // 139, seven digits of the clock and a last digit of 1 or 2 make eleven digits, new in each run
  // and different from each other.
  const [first, second] = [1, 2].map((last) => `139${String(Date.now()).slice(-7)}${last}`);

  await register(page, `he-${first}@example.com`, '何田');
  await page.goto('/mobile/me/account/phone');
  await page.getByPlaceholder('请输入当前密码').fill('Tarnis2026');
  await prove(first, '请输入手机号', '6 位数字');
  await page.getByRole('button', { name: '绑定手机号' }).click();
  // The page shows the first three and the last four digits, so a number that ends in 45671 reads
  // 139****5671.
  const bound = page.getByText(`${first.slice(0, 3)}****${first.slice(-4)}`);
  await expect(bound).toBeVisible();

  // Changing the number takes two proofs: first the old number, then, on the next step, the new
  // one.
  await prove(first, '请输入完整号码', '当前手机号的验证码');
  await page.getByRole('button', { name: '下一步' }).click();
  await prove(second, '请输入手机号', '6 位数字');
  await page.getByRole('button', { name: '修改手机号' }).click();
  // The two numbers differ in the last digit, which the mask leaves visible, so the old number
  // can't pass for the new one.
  await expect(page.getByText(`${second.slice(0, 3)}****${second.slice(-4)}`)).toBeVisible();
});

test('whoever signs out while the service cannot be told is signed out all the same', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/mobile/me');
  // Breaks only the request about the session; everything else still reaches the service.
  await page.route('**/identity/session', (route) => route.abort());
  await page.getByRole('button', { name: '退出登录' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await expect(page.getByText('网络可能有问题')).toBeVisible();
  await page.unroute('**/identity/session');
  // Loads the page anew with the route gone. It leads to the sign-in page only if the browser has
  // really given up its session.
  await page.goto('/mobile/me');
  await expect(page).toHaveURL(/\/access\?redirect=/);
});

test('who changes the language reads the models in it, too', async ({ page }) => {
  await signInNewcomer(page);
  await page.goto('/');
  await expect(page.getByText('陪你把题想明白')).toBeVisible();
  await page.getByRole('link', { name: '我的' }).click();
  await page.getByRole('button', { name: '语言' }).click();
  await page.getByRole('dialog').getByText('English').click();
  await expect(page.getByRole('button', { name: 'Language' })).toBeVisible();
  // Goes back through the history instead of opening the address again; the description of the
  // model must have changed all the same.
  await page.goBack();
  await expect(page.getByText('Thinks with you')).toBeVisible();
});
