/*
 * Walks a student through sign-in, chat, an exam and three further pages in old Chromium versions,
 * and checks that a client that failed to load can be tried again. Each test gets its own service,
 * started before it; the function start then brings up the browser, which the helpers share
 * through a variable. The exam and the codes go over plain HTTP requests, while the old browser
 * does the student's part. Afterwards the browser is stopped first, then the service.
 */
import { expect, test, type APIRequestContext } from '@playwright/test';
import { FORMER_VERSIONS, hasFormerBrowsers, type Version } from '../tools/formerBrowsers.ts';
import { FormerBrowser } from './formerBrowser.ts';
import { OwnService } from './ownService.ts';
import { QUESTIONS } from './papers.ts';

// Others who sign in as the same student would send notices, and those cover buttons.
let service: OwnService;
let browser: FormerBrowser;

async function publishExam(request: APIRequestContext, address: string) {
  await request.post(`${address}/tarnis/control/sign-in`, { data: { person: 'admin' } });
  const classroom_id = 'yunshan-8-3';
  const data = { title: '物质的变化', duration_minutes: 30, classroom_id, questions: QUESTIONS };
  const exams = `${address}/tarnis/platform/v2/learning/exams`;
  const { id } = await (await request.post(exams, { data })).json();
  // Publishing needs the id from the request before, and the address that is returned carries the
  // same id.
  await request.post(`${exams}/${id}/publish`, { data: { classroom_id } });
  return `${address}/exam?exam=${id}`;
}

/** The main paths of a student, at 412 px. */
async function walk(request: APIRequestContext) {
  const { address } = service;
  const exam = await publishExam(request, address);
  await browser.open(`${address}/access`);
  await browser.click('[role=tab]', '邮箱');
  await browser.write('input[placeholder=请输入邮箱]', 'student@tarnis.local');
  await browser.write('input[placeholder=请输入密码]', 'Tarnis2026');
  // The token belongs to the picture this page was shown, and picks its code out of the list
  // below.
  const { token } = await browser.answerTo('/phone-auth/captcha');
  const codes = await (await request.get(`${address}/tarnis/control/codes`)).json();
  await browser.write(
    'input[placeholder=请输入图形验证码]',
    codes.find(({ target }: { target: string }) => target === token).code,
  );
  await browser.enter();

  await browser.sees('今天想攻克什么');
  for (const [question, found] of [
    ['讲讲勾股定理', '.katex'],
    ['给我一个表格', '.markdown-prose table'],
  ]) {
    await browser.write('textarea, [contenteditable=true]', question);
    await browser.click('button', '发送消息');
    // The formula or table shows that the answer is rendered. Only when the stop button is gone
    // has it ended, and the next question can be sent.
    await expect.poll(() => browser.count(found)).toBeGreaterThan(0);
    await expect.poll(() => browser.count('button', '停止')).toBe(0);
  }

  await browser.open(exam);
  await browser.click('button', '开始作答');
  await browser.click('label', 'H');
  await browser.write('textarea', '冰的密度比水小');
  await browser.click('button', '交卷');
  await browser.sees('得分：15');

  for (const [path, text] of [
    ['/wrongbook', '创建错题本'],
    ['/classroom', '我的课堂'],
    ['/community', '李子墨'],
  ]) {
    await browser.open(address + path);
    await browser.sees(text);
  }
  // Errors are gathered over the whole walk, so one from the first page still fails the test here.
  expect(browser.errors).toEqual([]);
}

test.skip(!hasFormerBrowsers, 'Old browsers are there for Linux on x64 alone.');

test.beforeEach(async () => {
  test.slow();
  service = new OwnService(':memory:');
  await service.start();
});
test.afterEach(async () => {
  browser.stop();
  await service.strikeDown();
});

async function start(version: Version) {
  browser = new FormerBrowser(version);
  await browser.start();
}

for (const version of FORMER_VERSIONS)
  test(`a student's evening in the Chromium ${version} of an old phone`, async ({ request }) => {
    await start(version);
    try {
      await walk(request);
    } catch (error) {
      // The picture has to be taken here, because afterEach stops the browser. The error is thrown
      // on, so the test still fails.
      const body = await browser.picture();
      await test.info().attach('page', { body, contentType: 'image/png' });
      throw error;
    }
  });

test('an old phone that could not load its client can try again', async () => {
  await start(69);
  await browser.send('Network.setBlockedURLs', { urls: ['*/former/page.js'] });
  await browser.open(service.address);
  await browser.sees('请检查网络后重试');
  // An empty list lifts the block, so that the retry can get the script.
  await browser.send('Network.setBlockedURLs', { urls: [] });
  await browser.click('button', '重试');
  await browser.sees('邮箱');
});
