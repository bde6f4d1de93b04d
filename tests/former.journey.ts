import { expect, test, type APIRequestContext } from '@playwright/test';
import { FormerBrowser, type Version } from './formerBrowser.ts';

const EXAMS = '/tarnis/platform/v2/learning/exams';

async function publishExam(request: APIRequestContext, title: string) {
  await request.post('/tarnis/control/sign-in', { data: { person: 'admin' } });
  const classroom_id = 'yunshan-8-3';
  const questions = [
    {
      type: 'choice',
      question: '水的化学式是',
      options: ['$H_2O$', '$CO_2$'],
      answer: '$H_2O$',
      points: 5,
    },
    {
      type: 'short',
      question: '为什么冰会浮在水面上？',
      options: [],
      answer: '冰的密度比水小',
      points: 10,
    },
  ];
  const data = { title, duration_minutes: 30, classroom_id, questions };
  const { id } = await (await request.post(EXAMS, { data })).json();
  await request.post(`${EXAMS}/${id}/publish`, { data: { classroom_id } });
  return `/exam?exam=${id}`;
}

/** The main paths of a student, at 412 px. */
async function walk(version: Version, service: string, request: APIRequestContext) {
  const exam = await publishExam(request, `考试 ${version}`);
  const browser = await FormerBrowser.start(version);
  try {
    await browser.open(`${service}/access`);
    await browser.click('[role=tab]', '邮箱');
    await browser.write('input[placeholder=请输入邮箱]', 'student@tarnis.local');
    await browser.write('input[placeholder=请输入密码]', 'Tarnis2026');
    const { token } = await browser.answerTo('/phone-auth/captcha');
    const codes = await (await request.get('/tarnis/control/codes')).json();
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
      await expect.poll(() => browser.count(found)).toBeGreaterThan(0);
      await expect.poll(() => browser.count('button', '停止')).toBe(0);
    }

    await browser.open(service + exam);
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
      await browser.open(service + path);
      await browser.sees(text);
    }
    expect(browser.errors).toEqual([]);
  } catch (error) {
    await test.info().attach('page', { body: await browser.picture(), contentType: 'image/png' });
    throw error;
  } finally {
    browser.stop();
  }
}

const isWhereTheyRun = process.platform === 'linux' && process.arch === 'x64';
test.skip(!isWhereTheyRun, 'Old browsers are there for Linux on x64 alone.');

for (const version of [69, 110] as const)
  test(`a student's evening in the Chromium ${version} of an old phone`, ({ baseURL, request }) =>
    walk(version, baseURL!, request));
