/*
 * Asks two models one question, stops the slower answer, merges both and reads the stored result
 * on a narrow screen. The two routes through the server are told apart by the model named in the
 * request.
 */
import { expect, test } from '@playwright/test';
import { answerSlowly, chatOn, signInNewcomer } from './chat.ts';

test('one model ends, the other is stopped, and a phone shows both with what they make together', async ({
  page,
}) => {
  const { ask, send, stop, thread } = chatOn(page);
  await signInNewcomer(page);
  // Only the standard model is slowed, which leaves time to stop it after the other has ended.
  await page.route('**/chat/completions', (route) => {
    const { model } = route.request().postDataJSON();
    return model === 'Tarnis-Standard-v1' ? answerSlowly(route) : route.continue();
  });
  await page.goto('/');
  await page.getByRole('button', { name: '添加模型' }).click();
  await page.getByRole('button', { name: '选择模型' }).click();
  await page.getByRole('combobox').fill('standard');
  await page.getByRole('combobox').press('Enter');
  await ask('讲讲浮力');

  // Locators are looked up anew at each use, so these still work after the reload.
  const answerOf = (name: string) =>
    thread.getByRole('article').filter({ has: page.getByRole('button', { name }) });
  const quick = answerOf('Tarnis Max');
  const slow = answerOf('Tarnis Standard');
  await expect(slow).toContainText('浮力：');
  // The button to regenerate shows that this answer has ended, so `stop` is left with the slow
  // one.
  await expect(quick.getByRole('button', { name: '重新生成' })).toBeVisible();
  await stop.click();
  await page.getByRole('button', { name: '合并这些回答' }).click();
  await expect(thread).toContainText('把 2 个回答合在一起');
  // Sending is possible again once the merging is over; the reload must not cut it off.
  await expect(send).toBeVisible();

  await page.setViewportSize({ width: 390, height: 844 });
  await page.reload();
  await expect(thread).toContainText('把 2 个回答合在一起');
  await quick.scrollIntoViewIfNeeded();
  await expect(quick).toContainText('排开的体积没有变');
  await slow.scrollIntoViewIfNeeded();
  await expect(slow).toContainText('浮力：');
  // Words from further on in the slow answer: a stopped answer must not be completed by the
  // reload.
  await expect(slow).not.toContainText('抓住三点');
  // However long the other answer is, the chat goes on right below this one.
  await expect
    .poll(() =>
      slow.evaluate((card: HTMLElement) => card.parentElement!.clientHeight - card.offsetHeight),
    )
    .toBe(0);
});
