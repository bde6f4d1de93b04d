import { expect, type Page, type Route } from '@playwright/test';

/** What somebody does in a chat, by the names that they read or hear. */
export function chatOn(page: Page) {
  const composer = page.getByRole('textbox', { name: /^(把题目或问题写在这里|发送消息)$/ });
  const thread = page.getByRole('log');
  /** There is one while nothing is being answered. */
  const send = page.getByRole('button', { name: '发送消息' });
  const stop = page.getByRole('button', { name: '停止' });

  /** Waits until the composer holds this text, whichever kind of field it is by then. */
  const holds = (text: string) =>
    expect
      .poll(() =>
        composer.evaluate((field: HTMLTextAreaElement) => (field.value ?? field.innerText).trim()),
      )
      .toBe(text);

  async function ask(question: string) {
    await composer.fill(question);
    await send.click();
  }

  /** Reads down the conversation. Texts come onto the page when the reader comes near them. */
  async function read(...texts: string[]) {
    await thread.getByRole('listitem').first().scrollIntoViewIfNeeded();
    for (const text of texts)
      await expect(() =>
        thread.getByText(text).first().scrollIntoViewIfNeeded({ timeout: 2000 }),
      ).toPass({ timeout: 20_000 });
  }

  return { composer, holds, thread, send, stop, ask, read };
}

/** Passes a question on as one whose answer takes its time, though the chat keeps it as it was asked. */
export function answerSlowly(route: Route) {
  const body = route.request().postDataJSON();
  body.messages.at(-1).content += '，慢慢说';
  return route.continue({ postData: body });
}

/** The newest code that went to an address or number, or that answers a picture. */
export async function codeFor({ request }: Pick<Page, 'request'>, target: string) {
  const codes = await (await request.get('/tarnis/control/codes')).json();
  return codes.find((sent: { target: string }) => sent.target === target).code;
}

/** Opens an account with an e-mail address and the password "Tarnis2026". */
export async function register({ request }: Pick<Page, 'request'>, email: string, name: string) {
  const verification = '/tarnis/platform/v2/identity/verification';
  await request.post(`${verification}/send`, { data: { email } });
  const code = await codeFor({ request }, email);
  const form = { email, name, password: 'Tarnis2026', code };
  await request.post(`${verification}/register`, { data: form });
}

/** Signs in somebody who has just registered by phone and has no chats yet. */
export async function signInNewcomer(page: Page, service = '') {
  // They have been shown around already; at the usual address everybody has.
  if (service) await page.addInitScript(() => localStorage.setItem('tarnis.tour.done', '1'));
  return page.request.post(`${service}/tarnis/control/newcomer`);
}

/** Opens the sign-in page and fills it in, the picture's code too: Enter signs in. */
export async function fillSignIn(page: Page, address: string, email: string) {
  await page.goto(address);
  await fillSignInForm(page, email);
}

export async function fillSignInForm(page: Page, email: string) {
  await expect(page.getByRole('img', { name: '图形验证码' })).toBeVisible();
  const picture = page.waitForResponse('**/phone-auth/captcha');
  await page.getByRole('tab', { name: '邮箱' }).click();
  const { token } = await (await picture).json();
  const code = await codeFor(page, token);

  await page.getByPlaceholder('请输入邮箱').fill(email);
  await page.getByPlaceholder('请输入密码').fill('Tarnis2026');
  await page.getByPlaceholder('请输入图形验证码').fill(code);
}
