/*
 * Checks that settings stay with the right account when two devices change them, when two accounts
 * become one, and when an account is deleted and somebody else signs in. Those tests prepare or
 * read settings through the service with the page's own session, and make the changes that matter
 * in the settings dialog. The others cover what Escape closes, a picture that fails to load, and a
 * double press on the button that deletes all chats.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, codeFor, fillSignInForm, register, signInNewcomer } from './chat.ts';

const SETTINGS = '/tarnis/platform/v2/people/user/settings';

/**
 * The page's request context carries its cookies, so this gives what the service holds for whoever
 * is signed in there, not what the page shows.
 */
const readSettings = async ({ request }: Page) => (await (await request.get(SETTINGS)).json()).ui;
const writeSettings = ({ request }: Page, ui: object) =>
  request.post(`${SETTINGS}/update`, { data: { ui } });

async function openSettings(page: Page, tab: string) {
  // The shortcut needs a page that already listens, so the chat has to be up before the keys are
  // pressed.
  await expect(chatOn(page).composer).toBeVisible();
  await page.keyboard.press('Control+.');
  await page.getByRole('dialog', { name: '设置' }).getByRole('tab', { name: tab }).click();
}

test('two devices that change different settings keep both, and what neither of them knows', async ({
  page: laptop,
  browser,
}) => {
  const { account } = await (await signInNewcomer(laptop)).json();
  await writeSettings(laptop, { later: { kept: true } });
  await laptop.goto('/');
  const tablet = await (await browser.newContext()).newPage();
  await tablet.request.post('/tarnis/control/sign-in', { data: { person: account.id } });
  await tablet.goto('/');

  // Both dialogs are open before anything changes, so the tablet later saves from a state older
  // than the laptop's switch. Sending all of that state would undo the switch.
  await openSettings(tablet, '音频');
  await openSettings(laptop, '音频');
  await laptop.getByRole('switch', { name: '自动朗读回答' }).click();
  // The switch is saved without a button, so the service is asked again until the value has
  // arrived.
  await expect.poll(() => readSettings(laptop)).toMatchObject({ responseAutoPlayback: true });
  await tablet.getByLabel('朗读速度').fill('1.5');
  await tablet.getByRole('button', { name: '保存' }).click();
  await expect(tablet.getByText('设置已保存')).toBeVisible();
  expect(await readSettings(laptop)).toMatchObject({
    later: { kept: true },
    responseAutoPlayback: true,
    audio: { tts: { playbackRate: 1.5 } },
  });
});

test('Escape closes what is open before it leaves the settings, and never leads out of Tarnis', async ({
  page,
}) => {
  await signInNewcomer(page);
  await page.goto('/settings/account');
  const account = page.getByRole('button', { name: '王小雨的账号' });
  await account.press('Enter');
  const entry = page.getByRole('menuitem', { name: '退出登录' });
  await expect(entry).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(entry).toBeHidden();
  await expect(account).toBeFocused();

  await page.locator('#profile-image-input').setInputFiles('public/static/tarnis-icon-192.png');
  await expect(page.getByRole('button', { name: '完成' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: '完成' })).toBeHidden();
  await expect(page).toHaveURL('/settings/account');
  // A tablet's own back button asks for the same.
  await page.evaluate(() => dispatchEvent(new Event('tarnis:native-back', { cancelable: true })));
  await expect(page).toHaveURL('/');
});

test('a picture that cannot be loaded gives way to another one, which is asked for only once', async ({
  page,
}) => {
  await signInNewcomer(page);
  let requests = 0;
  await page.route(/profile\/image|default-avatar/, (route) => {
    requests += 1;
    return route.abort();
  });
  for (const { path, width } of [
    { path: '/settings/account', width: 1440 },
    { path: '/mobile/me', width: 390 },
  ]) {
    await page.setViewportSize({ width, height: 900 });
    // The network counts as idle after half a second without traffic, so a picture asked for in an
    // endless loop would keep this from finishing.
    await page.goto(path, { waitUntil: 'networkidle' });
    const picture = page.locator('main').getByRole('img', { name: '王小雨' });
    await expect(picture).toHaveAttribute('src', /default-avatar/);
  }
  // The count covers both pages and both picture addresses. It leaves room for several places that
  // show the picture, but not for a loop.
  expect(requests).toBeLessThan(20);
});

test('whoever presses "Delete all chats" twice has not said yes', async ({ page }) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'admin' } });
  await page.goto('/settings/data_controls');
  const row = page.getByRole('button', { name: '删除全部对话' });
  const [yes, no] = ['确认', '取消'].map((name) => page.getByRole('button', { name }));
  await row.press('Enter');
  // Focus lands on the button that cancels, so a second Enter takes the question back instead of
  // confirming it.
  await expect(no).toBeFocused();
  await page.keyboard.press('Enter');
  await row.click();
  // The confirming button can be measured only while the question is open. The double click then
  // opens the question with its first press, and the second falls where that button has just
  // appeared.
  const { x, y } = (await yes.boundingBox())!;
  await no.click();
  await page.mouse.dblclick(x + 5, y + 5);
  await expect(yes).toBeVisible();
  await expect(page).toHaveURL(/data_controls/);
});

test('an account that joins another goes on as that one, with the settings that were made there', async ({
  page,
  playwright,
  baseURL,
}) => {
  const email = `zhou-${Date.now()}@example.com`;
  // A request context apart from the page keeps any cookies of this registration out of the page's
  // session.
  const request = await playwright.request.newContext({ baseURL });
  await register({ request }, email, '周舟');
  const ui = { system: '只说中文', responseAutoPlayback: false };
  await request.post(`${SETTINGS}/update`, { data: { ui } });

  const { result } = await (await signInNewcomer(page)).json();
  await writeSettings(page, { system: '只说英语', responseAutoPlayback: true });
  await page.goto('/');
  await openSettings(page, '账号');
  await expect(page.getByLabel('姓名')).toHaveValue('王小雨');
  await page.getByRole('button', { name: '绑定 登录邮箱' }).click();
  const dialog = page.getByRole('dialog', { name: '绑定登录邮箱' });
  await dialog.getByLabel('邮箱', { exact: true }).fill(email);
  for (const [target, field] of [
    [result.phone, '确认是你本人的验证码 1'],
    [email, '邮箱验证码 1'],
  ]) {
    // Two codes are needed, one sent to the phone and one to the new address. Each is looked up
    // after the answer to its sending, since there may be none before.
    const sent = page.waitForResponse(/send/);
    await dialog.getByRole('button', { name: '发送验证码' }).first().click();
    await sent;
    await dialog.getByLabel(field).fill(await codeFor(page, target));
  }
  await dialog.getByRole('button', { name: '绑定' }).click();

  await expect(page.getByText('手机号已并入这个邮箱的账号')).toBeVisible();
  await expect(page.getByLabel('姓名')).toHaveValue('周舟');
  await page.getByRole('tab', { name: '音频' }).click();
  const readAloud = page.getByRole('switch', { name: '自动朗读回答' });
  await expect(readAloud).not.toBeChecked();
  await readAloud.click();
  await expect.poll(() => readSettings(page)).toMatchObject({ responseAutoPlayback: true });
  // A change made after joining must leave the other account's settings in place. Had the page
  // written back its former ones, 只说英语 would stand here.
  expect(await readSettings(page)).toMatchObject({ system: '只说中文' });
  await page.keyboard.press('Escape');
  // Models and chats are those of the other account, too.
  await chatOn(page).ask('你好');
  await expect(chatOn(page).send).toBeVisible();
});

test('a deleted account leaves the page to the next student, who finds nothing of it', async ({
  page,
}) => {
  await signInNewcomer(page);
  await writeSettings(page, { system: '只说英语' });
  await page.goto('/');
  await chatOn(page).composer.fill('只有我能看到');
  await openSettings(page, '账号');
  await page.getByRole('button', { name: '删除账号' }).click();
  const dialog = page.getByRole('dialog', { name: '删除账号' });
  await dialog.getByRole('button', { name: '继续删除账号' }).click();
  await dialog.getByLabel('确认文字').fill('DELETE');
  await dialog.getByRole('button', { name: '永久删除账号' }).click();
  await expect(page).toHaveURL('/access');
  // Both storages are spread into one object, which is empty only if both are. Even the mark of
  // the finished tour, which the tests start with, has to go.
  expect(await page.evaluate(() => ({ ...localStorage, ...sessionStorage }))).toEqual({});

  await fillSignInForm(page, 'student@tarnis.local');
  await page.keyboard.press('Enter');
  const { ask, holds } = chatOn(page);
  await holds('');
  const question = page.waitForRequest('**/chat/completions');
  await ask('你好');
  // An instruction left over from the deleted account would travel in the request unseen, so the
  // body is searched and not the page.
  expect((await question).postData()).not.toContain('只说英语');
});
