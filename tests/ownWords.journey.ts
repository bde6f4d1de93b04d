/*
 * Follows questions and drafts through lost connections, ended sessions and several tabs or
 * devices, and checks that they stay with the person who wrote them. Tabs of one context share
 * cookies and storage, while a second context plays another device. Sign-ins, ended sessions and
 * dropped connections are brought about through the service's control addresses, without the
 * forms. The last tests crash their tabs on purpose, so that only what was already stored in the
 * browser can still be sent.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, fillSignIn, signInNewcomer } from './chat.ts';

const CHATS = '/tarnis/platform/v2/conversations/';

/**
 * Requests of a page share the cookies of its context, so the page is signed in as well. The
 * person may be an email address or an account id.
 */
const signIn = (page: Page, person: string) =>
  page.request.post('/tarnis/control/sign-in', { data: { person } });

/** Somebody new, and how to sign in again. */
async function newcomer(page: Page): Promise<string> {
  const { account } = await (await signInNewcomer(page)).json();
  return account.id;
}

test('a laptop that was offline keeps what the phone asked meanwhile', async ({
  page: laptop,
  browser,
}) => {
  const person = await newcomer(laptop);
  await laptop.goto('/');
  const here = chatOn(laptop);
  await here.ask('讲讲勾股定理');
  await expect(here.thread).toContainText('没有直角，就先作高');
  await expect(here.send).toBeVisible();

  await laptop.context().setOffline(true);
  // A context of its own has separate cookies and storage, as another device would.
  const phone = await (await browser.newContext()).newPage();
  await signIn(phone, person);
  // After the laptop went offline, so it can't connect again, and before the phone opens the chat,
  // so the phone's own connection isn't cut.
  await phone.request.post('/tarnis/control/drop-sockets', { data: { person } });
  await phone.goto(laptop.url());
  const there = chatOn(phone);
  await there.ask('浮力和深度有关吗');
  await expect(there.thread).toContainText('排开的体积没有变');
  await expect(there.send).toBeVisible();

  await laptop.context().setOffline(false);
  // The laptop asks without having seen the phone's question. Saving its own view of the chat must
  // not wipe out that question, so both devices are checked afterwards.
  await here.ask('解方程 3x + 5 = 20');
  await here.read('浮力和深度有关吗', '排开的体积没有变', '代回原方程检查');
  await phone.reload();
  await there.read('浮力和深度有关吗', '排开的体积没有变', '解方程');
});

test('where somebody else signs in, no tab goes on as the person before', async ({
  page,
  context,
}) => {
  const other = await context.newPage();
  await fillSignIn(page, '/access', 'student@tarnis.local');
  // Begins to wait before the page is opened, or the response could be over already.
  const asked = other.waitForResponse('**/identity/me');
  await fillSignIn(other, '/access', 'teacher@tarnis.local');
  // While it still looks for a session, a sign-in page would go on with that of the first tab. Messages
  // have their place on the page once it has begun.
  await asked;
  await expect(other.locator('section[aria-live]')).toBeAttached();
  await page.keyboard.press('Enter');
  const { composer, holds } = chatOn(page);
  await composer.fill('只有我能看到');
  // The second sign-in replaces the session that both tabs share, while the first tab still shows
  // the draft of the person before.
  await other.keyboard.press('Enter');
  await expect(chatOn(other).composer).toBeVisible();

  const mine = page.getByRole('button', { name: '李子墨的账号' });
  await expect(mine).toHaveCount(0);
  await expect(composer).toBeVisible();
  // The draft belongs to the person, not to the tab, so the composer is empty for whoever is
  // signed in now.
  await holds('');

  // Whoever comes back finds it again.
  await other.close();
  // Both tabs share this storage, so the token in it may be that of the last sign-in. It goes
  // before the first person returns.
  await page.evaluate(() => localStorage.removeItem('tarnis.session.v1'));
  await signIn(page, 'student@tarnis.local');
  await page.goto('/');
  await holds('只有我能看到');
});

test('an ended session loses neither question nor draft', async ({ page }) => {
  const person = await newcomer(page);
  await page.goto('/');
  const { ask, composer, holds, thread } = chatOn(page);
  await expect(composer).toBeVisible();
  // Ends the session behind the back of the page, which notices only when it sends the question.
  await page.request.post('/tarnis/control/session', { data: { person } });
  await ask('讲讲勾股定理');
  await expect(page.getByRole('button', { name: '登录' })).toBeVisible();
  // Written after the session has ended, so it can only be kept in the browser.
  await composer.fill('还有一个问题');
  await page.reload();
  await expect(page).toHaveURL(/\/access/);

  await signIn(page, person);
  await page.goto('/');
  await expect(thread).toContainText('讲讲勾股定理');
  await holds('还有一个问题');
  // The question was kept but never answered; sending it again after the sign-in has to be enough.
  await thread.getByRole('button', { name: '重试' }).click();
  await expect(thread).toContainText('没有直角，就先作高');
});

test('what could not be saved outlives its tab and is sent once, from any page', async ({
  page,
  context,
}) => {
  await newcomer(page);
  await page.goto('/');
  const { ask, send, thread } = chatOn(page);
  // The first chat is saved in the ordinary way and counts as one of the two expected below.
  await ask('浮力和深度有关吗');
  await expect(thread).toContainText('排开的体积没有变');
  await expect(send).toBeVisible();
  await page.getByRole('button', { name: '新对话' }).click();
  await context.setOffline(true);
  await ask('讲讲勾股定理');
  await expect(thread.getByRole('alert')).toContainText('网络可能有问题');
  // A page that is closed might still send something.
  await page.goto('chrome://crash').catch(() => {});
  await page.close();
  // Only after the tab is gone, so that it can't send the question itself.
  await context.setOffline(false);

  // Two pages at once, neither of them a chat: each could send what was left, but only one may.
  const others = [await context.newPage(), await context.newPage()];
  for (const other of others) await other.goto('/settings/general');
  const titles = async () => (await (await context.request.get(CHATS)).json()).length;
  await expect.poll(titles).toBe(2);
  // Reaching 2 isn't enough, as a second copy could still follow. After another second the number
  // must be the same.
  await others[0].waitForTimeout(1000);
  expect(await titles()).toBe(2);
});

test('what two tabs wrote in one chat while offline is all there afterwards', async ({
  page,
  context,
}) => {
  await newcomer(page);
  await page.goto('/');
  await chatOn(page).ask('浮力和深度有关吗');
  await expect(chatOn(page).thread).toContainText('排开的体积没有变');
  await expect(chatOn(page).send).toBeVisible();
  const address = page.url();
  const other = await context.newPage();
  await other.goto(address);
  await expect(chatOn(other).thread).toContainText('排开的体积没有变');

  // Counts for the whole context, so neither tab can learn what the other one writes.
  await context.setOffline(true);
  for (const [tab, question] of [
    [page, '讲讲勾股定理'],
    [other, '解方程 3x + 5 = 20'],
  ] as const) {
    await chatOn(tab).ask(question);
    await expect(chatOn(tab).thread.getByRole('alert')).toContainText('网络可能有问题');
  }
  // Both tabs are gone before the connection returns, so what they wrote has to be sent from
  // storage by a later page.
  for (const tab of [page, other]) {
    await tab.goto('chrome://crash').catch(() => {});
    await tab.close();
  }
  await context.setOffline(false);

  const later = await context.newPage();
  await later.goto(address);
  // Both questions have to be there: neither tab's version may replace the other's.
  await chatOn(later).read('讲讲勾股定理', '解方程 3x');
});
