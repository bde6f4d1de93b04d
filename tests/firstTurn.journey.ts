/*
 * Signs in with a fresh phone number and takes one chat through a rich answer, an answer cut
 * short, a further question, an edited first question and a reload. The same test runs once for
 * each entry of devices, with the page size and touch settings given there. It waits for the send
 * button before it asks again or edits, because the answer before must have ended by then.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn } from './chat.ts';

/** A number that nobody has registered becomes an account with its first sign-in. */
async function signInByPhone(page: Page) {
  // Gives the code sent to a target. The picture's target is its token, the text message's target
  // is the phone number.
  const codeFor = async (target: string) => {
    const codes = await (await page.request.get('/tarnis/control/codes')).json();
    return codes.find((sent: { target: string }) => sent.target === target).code;
  };
  // toFixed(8) turns 0.1234 into 0.12340000 and slice(2) leaves 12340000, so eight digits follow
  // 139 and make eleven.
  const phone = `139${Math.random().toFixed(8).slice(2)}`;
  // Listens before the page is opened, since the answer could otherwise pass before anybody waits
  // for it.
  const picture = page.waitForResponse('**/phone-auth/captcha');
  await page.goto('/');
  const { token } = await (await picture).json();
  await page.getByRole('textbox', { name: '手机号' }).fill(phone);
  await page.getByRole('textbox', { name: '请输入图形验证码' }).fill(await codeFor(token));
  await page.getByRole('button', { name: '发送登录验证码' }).click();
  await expect(page.getByRole('textbox', { name: '短信验证码 1' })).toBeFocused();
  await page.keyboard.type(await codeFor(phone));
}

const devices = {
  desk: { viewport: { width: 1440, height: 900 } },
  phone: { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
};

for (const [device, look] of Object.entries(devices))
  test.describe(device, () => {
    test.use(look);

    test('a new person asks, stops, asks on, asks anew, and finds all of it again', async ({
      page,
    }) => {
      const { ask, read, send, stop, thread } = chatOn(page);
      await signInByPhone(page);

      await ask('用公式、表格和代码讲讲勾股定理');
      await expect(stop).toBeVisible();
      await expect(thread.getByRole('math', { name: 'a^2 + b^2 = c^2' })).toBeVisible();
      await expect(thread.getByRole('table')).toContainText('讲给别人听');
      await expect(thread.getByText('def average(marks):')).toBeVisible();
      await expect(send).toBeVisible();

      await ask('慢慢说，光合作用是什么');
      await expect(thread).toContainText('光合作用：绿');
      await stop.click();
      await expect(send).toBeVisible();

      await ask('浮力和深度有关吗');
      await expect(thread).toContainText('排开的体积没有变');
      await expect(send).toBeVisible();

      // Editing the first question starts another version of the chat. The turns after the old
      // wording stay with the old version, which is called back after the reload.
      await thread.getByRole('button', { name: '编辑' }).first().click();
      await thread.getByRole('textbox', { name: '编辑' }).fill('讲讲牛顿第二定律');
      await thread.getByRole('button', { name: '发送', exact: true }).click();
      await expect(thread).toContainText('加速度');
      await expect(thread).not.toContainText('勾股定理');
      await expect(send).toBeVisible();

      await page.reload();
      await expect(thread).toContainText('加速度');
      await thread.getByRole('button', { name: '上一个版本' }).click();
      await expect(thread).toContainText('排开的体积没有变');
      await read(
        '用公式、表格和代码讲讲勾股定理',
        '举个例子',
        '换你来',
        '讲给别人听',
        'def average(marks):',
        '慢慢说，光合作用是什么',
        '光合作用：绿',
        '浮力和深度有关吗',
      );
      await expect(page.getByRole('alert')).toHaveCount(0);
    });
  });
