/*
 * Follows two banners through a service started for this test: an administrator stores them, swaps
 * them by dragging and saves, a student sees the new order and asks a question, and the
 * administrator finds that question in the analytics. One page serves both people, so each change
 * of person needs a new sign-in before the next address is opened.
 */
import { expect, test } from '@playwright/test';
import { chatOn } from './chat.ts';
import { OwnService } from './ownService.ts';

let service: OwnService;
test.afterEach(() => service.strikeDown());

test('everybody reads the banners as an administrator has ordered them, and their questions count', async ({
  page,
}, test) => {
  // The data lies in this test's own output folder, apart from that of other tests.
  service = new OwnService(test.outputPath('data'));
  await service.start();
  const at = (path: string) => service.address + path;
  // Requests made through the page share its cookies, so signing in here counts for the next goto.
  const signIn = (person: string) =>
    page.request.post(at('/tarnis/control/sign-in'), { data: { person } });
  const stored = at('/tarnis/platform/v2/runtime-settings/banners');

  await page.addInitScript(() => localStorage.setItem('tarnis.tour.done', '1'));
  await signIn('admin');
  const banner = { type: 'info', title: '', dismissible: true, timestamp: 1 };
  const snow = { ...banner, id: 'snow', content: '明天下雪', audience: '8-3' };
  const sun = { ...banner, id: 'sun', content: '后天放晴' };
  await page.request.post(stored, { data: { banners: [snow, sun] } });

  await page.goto(at('/control/settings/interface'));
  const first = page.getByRole('textbox', { name: '内容' }).first();
  await expect(first).toHaveValue(snow.content);
  // The whole drag is repeated until sun comes first; the short timeout inside lets a missed drop
  // be tried again soon.
  await expect(async () => {
    const handle = page.getByRole('button', { name: '移动公告 1' });
    await handle.hover();
    const { x, y, height } = (await handle.boundingBox())!;
    await page.mouse.down();
    // Eight steps send mouse moves along the way instead of a single jump.
    await page.mouse.move(x + 9, y + height + 60, { steps: 8 });
    await page.mouse.up();
    await expect(first).toHaveValue(sun.content, { timeout: 1000 });
  }).toPass();
  await page.getByRole('button', { name: '保存' }).click();
  await expect(page.getByText('设置已保存')).toBeVisible();
  expect(await (await page.request.get(stored)).json()).toEqual([sun, snow]);

  await signIn('student');
  await page.goto(at('/'));
  // A list of texts has to match in number and order.
  await expect(page.locator('.tn-banner-content')).toHaveText([sun.content, snow.content]);
  await chatOn(page).ask('光合作用是什么？');
  await expect(chatOn(page).thread).toContainText('放出氧气');

  await signIn('admin');
  await page.goto(at('/control/analytics'));
  await page.getByLabel('统计周期').selectOption('24h');
  await expect(page.getByRole('img', { name: '每小时消息' })).toBeVisible();
  await page.getByRole('button', { name: 'Tarnis Max' }).click();
  await page.getByRole('tab', { name: '对话' }).click();
  await page.getByRole('link', { name: '光合作用是什么？' }).click();
  await expect(page.getByText('放出氧气').first()).toBeVisible();
});
