/*
 * Kills a service in the middle of an answer and checks what the open page shows and what is still
 * there after a reload. Each test gets a process of its own, kept in a variable that the hooks and
 * the test share. The tests differ in when the service returns: at once, or only after another
 * question has failed.
 */
import { expect, test } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';
import { OwnService } from './ownService.ts';

let service: OwnService;

test.beforeEach(async ({ page }, testInfo) => {
  // The folder belongs to this one test, so no other test writes to it, and a restarted service
  // finds its data there.
  service = new OwnService(testInfo.outputPath('data'));
  await service.start();
  await signInNewcomer(page, service.address);
});
test.afterEach(() => service.strikeDown());

test('what was written stays when the service is restarted in the middle of an answer', async ({
  page,
}) => {
  const { ask, read, send, thread } = chatOn(page);
  await page.goto(service.address);
  await ask('慢慢说，什么是浮力');
  await expect(thread).toContainText('浮力：');
  await service.strikeDown();
  // The service comes back on the port it had, so the open page can reach it again.
  await service.start();

  await expect(thread).toContainText('回答中断了');
  await ask('讲讲勾股定理');
  await expect(thread).toContainText('没有直角，就先作高');
  await expect(send).toBeVisible();
  await page.reload();
  await expect(thread).toContainText('没有直角，就先作高');
  await read('慢慢说，什么是浮力', '浮力：');
});

test('questions wait for a service that is down', async ({ page }) => {
  const { ask, read, send, thread } = chatOn(page);
  // Has to come before the page loads, so that the page's timers follow the test's clock.
  await page.clock.install();
  await page.goto(service.address);
  await ask('慢慢说，什么是浮力');
  await expect(thread).toContainText('浮力：');
  await service.strikeDown();
  // Two jumps, 51 seconds in all. A jump fires each due timer at most once, so a timer that the
  // first one sets going gets its turn in the second.
  await page.clock.fastForward('00:41');
  await page.clock.fastForward('00:10');
  await expect(thread).toContainText('回答中断了');
  await ask('讲讲勾股定理');
  await expect(thread.getByRole('alert')).toContainText('网络可能有问题');

  await service.start();
  await thread.getByRole('button', { name: '重试' }).click();
  await expect(thread).toContainText('没有直角，就先作高');
  await expect(send).toBeVisible();
  await page.reload();
  await expect(thread).toContainText('没有直角，就先作高');
  await read('慢慢说，什么是浮力', '浮力：');
});
