/*
 * Puts the app in a phone-sized page around which a scripted Capacitor shell answers native calls.
 * Tests hand over the shell's answers before the first load, since the shell is injected ahead of
 * the page's own scripts. Events then go in through `emit`, and what the app asked of the shell
 * comes back through `calls`. Before emitting, a test waits with `started`, which needs `Network`
 * among the answers.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  scriptShell,
  type ScriptedShell,
  type ShellScript,
} from '../src/app/native/scriptedShell.ts';
import { signInNewcomer } from './chat.ts';

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

/** The page runs as if a phone stood around it. */
async function insideShell(page: Page, script: ShellScript = {}) {
  // JSON drops members that are undefined, so they are written as null: `{ App: { exitApp:
  // undefined } }` becomes `{"App":{"exitApp":null}}` and the key survives.
  const answers = JSON.stringify(script, (_, answer) => answer ?? null);
  // The function travels as source text and can't reach anything outside its own body. It runs
  // again at every load, with the same answers.
  await page.addInitScript(`(${scriptShell})(${answers})`);
}

type Shell = { Capacitor: { scripted: ScriptedShell } };

/**
 * `evaluate` takes a single argument, hence the tuple.
 */
const emit = (page: Page, event: string, detail: object, service: 'App' | 'Keyboard' = 'App') =>
  page.evaluate(
    ([from, name, record]) =>
      (window as unknown as Shell).Capacitor.scripted.emit(from, name, record),
    [service, event, detail] as const,
  );

/**
 * Reads from the current window, so calls made before a full load are not in the list.
 */
const calls = (page: Page) =>
  page.evaluate(() => (window as unknown as Shell).Capacitor.scripted.calls.map(([call]) => call));

/**
 * The attribute repeats the connection type of `Network`. It shows that the app has handled an
 * answer of the shell.
 */
const started = (page: Page) =>
  expect(page.locator('html')).toHaveAttribute('data-native-network', 'wifi');

const Network = { getStatus: { connected: true, connectionType: 'wifi' as const } };

/**
 * Counts documents of the main frame only. A route change inside the client makes no navigation
 * request and adds nothing. The returned array goes on filling.
 */
function countLoads(page: Page) {
  const loads: string[] = [];
  page.on('request', (request) => {
    if (request.isNavigationRequest() && request.frame() === page.mainFrame())
      loads.push(new URL(request.url()).pathname);
  });
  return loads;
}

// Without a session the link's target is kept in the query: `%2Fprojects` is `/projects`.
for (const [link, session, end] of [
  ['tarnis://moments', 'running', '/community'],
  ['tarnis://projects', 'missing', '/access?redirect=%2Fprojects'],
  ['tarnis://terms', 'ended', '/terms'],
] as const)
  test(`the app opens ${link} once, wherever that leads on`, async ({ page }) => {
    await insideShell(page, { App: { getLaunchUrl: { url: link } }, Network });
    if (session === 'running') await signInNewcomer(page);
    if (session === 'ended') {
      // A static file gives access to the origin's localStorage without starting the app. Its load
      // stays out of `loads`, which begins afterwards.
      await page.goto('/static/tarnis-mark.svg');
      await page.evaluate(() => localStorage.setItem('tarnis.session.v1', 'ended'));
    }
    const loads = countLoads(page);
    await page.goto('/');
    await expect(page).toHaveURL(end);
    // The address is checked again later, because a second opening of the link might come only
    // after the first check has passed.
    await page.waitForTimeout(1500);
    await expect(page).toHaveURL(end);
    expect(loads).toEqual(['/']);

    // The shell still answers with the launch link on this new load, yet the page asked for has to
    // stay.
    await signInNewcomer(page);
    await page.goto('/knowledge');
    await started(page);
    await page.waitForTimeout(500);
    await expect(page).toHaveURL('/knowledge');
  });

test('back closes what is open, then leads back; foreign addresses lead nowhere', async ({
  page,
  baseURL,
}) => {
  await insideShell(page, { App: { exitApp: undefined }, Network });
  await signInNewcomer(page);
  await page.goto('/projects');
  await started(page);
  await emit(page, 'appUrlOpen', { url: 'com.brevond.tarnis://' });
  await expect(page).toHaveURL('/');

  // Another host, an API path on the app's own host and a script. The address is checked only
  // after the menu has opened, which gives a navigation time to show.
  for (const url of [
    'https://evil.example/projects',
    `${baseURL}/tarnis/platform/v2/people`,
    'javascript:alert(1)',
  ])
    await emit(page, 'appUrlOpen', { url });
  await page.getByRole('button', { name: '添加文件和工具' }).click();
  const menu = page.getByRole('menuitem', { name: '拍照' });
  await expect(menu).toBeVisible();
  await expect(page).toHaveURL('/');
  await emit(page, 'backButton', { canGoBack: true });
  await expect(menu).toBeHidden();
  await expect(page).toHaveURL('/');

  // With the menu gone, the same event now moves through the history, to the page from before
  // `appUrlOpen`.
  await emit(page, 'backButton', { canGoBack: true });
  await expect(page).toHaveURL('/projects');
  expect(await calls(page)).not.toContain('App.exitApp');
  await emit(page, 'backButton', { canGoBack: false });
  await expect.poll(() => calls(page)).toContain('App.exitApp');
});

test('a shared chat that opens in the app leads back to where it was opened', async ({ page }) => {
  await insideShell(page, { Network });
  await signInNewcomer(page);
  const chats = '/tarnis/platform/v2/conversations/';
  const messages = { q: { id: 'q', role: 'user', content: '为什么会下雨？' } };
  const chat = { title: '下雨', history: { messages, currentId: 'q' } };
  // Chat and share link are made over the API with the page's cookies. The link has an id of its
  // own, and that one goes into the address.
  const { id } = await (await page.request.post(`${chats}new`, { data: { chat } })).json();
  const link = await (await page.request.post(`${chats}${id}/share`)).json();
  await page.goto('/projects');
  await started(page);
  await emit(page, 'appUrlOpen', { url: `tarnis://share/dialogue/${link.id}` });
  await expect(page.getByText('为什么会下雨？')).toBeVisible();
  await page.getByRole('button', { name: '返回' }).click();
  await expect(page).toHaveURL('/projects');
});

test('a photo of the phone joins the question, and the notebook reads another', async ({
  page,
}) => {
  // `webPath` names a file that the app's server really has, so the picture can be loaded.
  const photo = { type: 0, saved: false, webPath: '/static/tarnis-mark.png' };
  await insideShell(page, { Camera: { takePhoto: photo }, Network });
  await signInNewcomer(page);
  await page.goto('/');
  await page.getByRole('button', { name: '添加文件和工具' }).click();
  await page.getByRole('menuitem', { name: '拍照' }).click();
  await page.getByRole('button', { name: '完成' }).click();
  await expect(page.getByRole('img', { name: /^tarnis-camera-\d+\.jpg/ })).toBeVisible();

  await page.goto('/mobile/wrongbook-capture');
  // The wait begins before the click, or the request could pass unnoticed. If none comes, the wait
  // times out and fails the test.
  const reading = page.waitForRequest('**/extract/image/*');
  await page.getByRole('button', { name: '拍照' }).click();
  await reading;
});

test('the composer lies right above the keyboard, whether or not the page gives way', async ({
  page,
}) => {
  await insideShell(page, { Network });
  await signInNewcomer(page);
  await page.goto('/');
  await started(page);
  const inset = () =>
    page.evaluate(() =>
      getComputedStyle(document.documentElement).getPropertyValue('--tn-keyboard-inset'),
    );
  const keyboard = { keyboardHeight: 300 };
  await emit(page, 'keyboardDidShow', keyboard, 'Keyboard');
  await expect.poll(inset).toBe('300px');
  await emit(page, 'keyboardDidHide', {}, 'Keyboard');
  await expect.poll(inset).toBe('0px');

  // 844 − 300 = 544: the page itself has given way by the keyboard's height, so nothing is left to
  // inset.
  await page.setViewportSize({ width: 390, height: 544 });
  await emit(page, 'keyboardDidShow', keyboard, 'Keyboard');
  // The inset is still `0px` from the hiding before. Without waiting for the class, the next check
  // could pass before the event is handled.
  await expect(page.locator('html')).toHaveClass(/tn-native-keyboard-open/);
  await expect.poll(inset).toBe('0px');
});
