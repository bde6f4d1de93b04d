/*
 * Sits, times, marks and makes exams with students and staff at the same moment. Most tests
 * publish a paper of their own through publishExam, so answers from one do not disturb another;
 * the rest use exams that are already there. Separate contexts stand for separate people or
 * devices, while a second page in the same context is another window of the same person. Lost
 * networks and held requests decide what arrives late, and the checks show whose words, choices
 * and marks remain.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import { QUESTIONS } from './papers.ts';

const API = '/tarnis/platform/v2/learning/exams';

const signIn = (page: Page, person: string) =>
  page.request.post('/tarnis/control/sign-in', { data: { person } });

/** A published exam of its own for each test, and its address. */
async function publishExam(browser: Browser, title: string, minutes = 30) {
  // A context of its own keeps the administrator's cookie away from the page under test.
  const page = await (await browser.newContext()).newPage();
  await signIn(page, 'admin');
  const classroom_id = 'yunshan-8-3';
  // The minutes may be a fraction: 0.2 makes an exam of twelve seconds.
  const paper = { title, duration_minutes: minutes, classroom_id, questions: QUESTIONS };
  const { id } = await (await page.request.post(API, { data: paper })).json();
  // Creating alone does not open the paper to a class, so publishing follows with the id just
  // received.
  await page.request.post(`${API}/${id}/publish`, { data: { classroom_id } });
  await page.context().close();
  return `/exam?exam=${id}`;
}

const answerField = (page: Page) => page.getByRole('textbox', { name: '你的回答' });
/**
 * Gives back the running check, which callers have to await before they reload, switch windows or
 * cut the network.
 */
const saved = (page: Page) => expect(page.getByText('已自动保存', { exact: true })).toBeVisible();

test('words outlive a second window, a lost network and a reload, and are handed in', async ({
  page,
  browser,
}) => {
  const exam = await publishExam(browser, '三个意外');
  await signIn(page, 'student');
  await page.goto(exam);
  // Nobody reads the paper before its time has begun.
  await expect(page.getByText('2 道题 · 1 道选择题 · 1 道简答题 · 15 分')).toBeVisible();
  // Comes after the summary is visible, so the question's absence is not merely a page still
  // loading.
  await expect(page.getByText('为什么冰会浮在水面上')).toHaveCount(0);
  await page.getByRole('button', { name: '开始作答' }).click();
  await page.getByText('CO').click();
  await saved(page);

  // The same context means the same student and the same attempt, so this window changes the
  // answer that the first one gave.
  const second = await page.context().newPage();
  await second.goto(exam);
  await second.getByText('H', { exact: true }).first().click();
  await saved(second);
  await second.close();

  // This window still shows the first choice, and must not bring it back.
  await page.context().setOffline(true);
  await answerField(page).fill('冰的密度');
  await expect(page.getByText('没能自动保存').first()).toBeVisible();
  // Typed after a save has already failed. The later wording is the one that must arrive when the
  // network returns.
  await answerField(page).fill('冰的密度比水小');
  await page.context().setOffline(false);
  await saved(page);
  await page.reload();
  await expect(answerField(page)).toHaveValue('冰的密度比水小');
  await page.getByRole('button', { name: '交卷' }).click();
  // The paper is worth 15, so full marks mean that both answers were handed in as they were last
  // given, the choice from the second window included.
  await expect(page.getByText('得分：15')).toBeVisible();
  await expect(page.getByRole('button', { name: '开始作答' })).toBeDisabled();
  await expect(page.getByText('考试报告', { exact: true })).toBeVisible();
});

test('a reload brings back the exam that was chosen in the library and begun', async ({
  page,
  browser,
}) => {
  // Two exams are open, and the test takes the one published first. A reload that simply opened
  // the newest would show the wrong paper.
  await publishExam(browser, '先发布的');
  await publishExam(browser, '后发布的');
  await signIn(page, 'student');
  await page.goto('/exam');
  await page.getByRole('button', { name: '先发布的' }).click();
  await expect(page.getByRole('heading', { name: '先发布的' })).toBeVisible();
  await page.getByRole('button', { name: '开始作答' }).click();
  await answerField(page).fill('冰的密度比水小');
  await saved(page);
  await page.reload();
  await expect(answerField(page)).toHaveValue('冰的密度比水小');
});

test('a paper whose time runs out without a network hands itself in afterwards', async ({
  page,
  browser,
}) => {
  // 0.2 minutes are twelve seconds, enough to begin and write before the network goes.
  const exam = await publishExam(browser, '最后一秒', 0.2);
  await signIn(page, 'newcomer');
  await page.goto(exam);
  // Names in both languages are accepted, because the page may greet this person in either.
  await page.getByRole('button', { name: /开始作答|Start Attempt/ }).click();
  const field = page.getByRole('textbox', { name: /你的回答|Your Answer/ });
  await field.fill('density');
  await page.context().setOffline(true);
  // These words exist only in the page, since the network was cut before they were typed.
  await field.fill('lower density');
  // The field closes by the page's own clock, without the server. Twenty seconds leave room beyond
  // the twelve of the exam.
  await expect(field).toBeDisabled({ timeout: 20_000 });
  await expect(page.getByRole('alert').filter({ hasText: /网络/ }).first()).toBeVisible();
  await page.context().setOffline(false);
  await expect(page.getByText(/^(得分：|Score: )/)).toBeVisible({ timeout: 15_000 });
  // Tells the two versions apart: the words from before the cut would lack "lower".
  await expect(page.getByText('lower density')).toBeVisible();
});

test('more time reaches whoever thinks instead of typing', async ({ page, browser }) => {
  const exam = await publishExam(browser, '多给十分钟', 0.2);
  await signIn(page, 'xu-nuo');
  await page.goto(exam);
  await page.getByRole('button', { name: '开始作答' }).click();
  // The attempt is running now, and the teacher has to act within its twelve seconds.
  await expect(answerField(page)).toBeEnabled();
  const teacher = await (await browser.newContext()).newPage();
  await signIn(teacher, 'teacher');
  const id = new URL(page.url()).searchParams.get('exam');
  const longer = { classroom_id: 'yunshan-8-3', duration_minutes: 10 };
  // Publishing the same exam again with ten minutes changes the time of an attempt that has
  // already begun.
  await teacher.request.post(`${API}/${id}/publish`, { data: longer });
  // Nothing was typed or reloaded in between, so the page has to learn of it by itself. Some
  // seconds of the ten minutes are gone, hence a nine in front.
  await expect(page.getByText(/还剩 9:\d\d/)).toBeVisible();
  await answerField(page).fill('冰的密度比水小');
  await saved(page);
});

test('a paper that is submitted on the phone tells the desk which words came too late', async ({
  page,
  browser,
}) => {
  const exam = await publishExam(browser, '两台设备');
  await signIn(page, 'student');
  await page.goto(exam);
  await page.getByRole('button', { name: '开始作答' }).click();
  await answerField(page).fill('冰的密度比水小');
  await saved(page);

  // Same student, but a new context: the phone shares neither cookies nor storage with the desk
  // and knows only what the server has.
  const phone = await (await browser.newContext()).newPage();
  await signIn(phone, 'student');
  await phone.goto(exam);
  // Hands in the words the desk had saved, which is why the test waited for the save before.
  await phone.getByRole('button', { name: '交卷' }).click();
  await expect(phone.getByText('满分 15 分')).toBeInViewport();

  // The desk does not know yet that the paper is in, so it still takes these words.
  await answerField(page).fill('冰的密度比水小，所以浮起来');
  await expect(page.getByText('这份试卷已经在别的页面或设备上交了。')).toBeVisible();
  await page.reload();
  // The late words came after the paper was handed in, yet the student must still find them after
  // a reload.
  await expect(page.getByText('冰的密度比水小，所以浮起来')).toBeVisible();
});

test('a teacher who looks at an exam leaves its papers alone, and marks them afterwards', async ({
  page,
  browser,
}) => {
  const exam = await publishExam(browser, '两个人');
  await signIn(page, 'student');
  await page.goto(exam);
  await page.getByRole('button', { name: '开始作答' }).click();
  await answerField(page).fill('因为冰轻');
  await saved(page);

  const teacher = await (await browser.newContext()).newPage();
  await signIn(teacher, 'teacher');
  await teacher.goto(exam);
  // A button that still offers to begin shows that opening the exam started no attempt for the
  // teacher.
  await expect(teacher.getByRole('button', { name: '开始作答' })).toBeVisible();
  await teacher.getByRole('heading', { name: '第 2 题' }).scrollIntoViewIfNeeded();
  // The teacher sees the expected answer beside the question, before anyone has handed in.
  await expect(teacher.getByText('冰的密度比水小')).toBeVisible();

  // A mended option reaches whoever has chosen it, and stays chosen.
  await page.getByText('H', { exact: true }).first().click();
  await saved(page);
  await teacher.getByRole('button', { name: '编辑题目' }).first().click();
  // One option per line, so the first line takes the place of H, which the student has just
  // chosen.
  await teacher.getByLabel('选项，每行一个').first().fill('一氧化二氢\n二氧化碳');
  await teacher.getByRole('button', { name: '保存题目' }).click();
  await expect(teacher.getByText('题目已保存')).toBeVisible();
  await answerField(page).fill('因为冰轻！');
  // The student's page was not reloaded. The new wording is checked, so the choice is not tied to
  // the old text.
  await expect(page.getByRole('radio', { name: '一氧化二氢' })).toBeChecked();

  await page.getByRole('button', { name: '交卷' }).click();
  await expect(page.getByText('已交卷')).toBeVisible();
  const showReport = async () => {
    await teacher.getByRole('button', { name: '全班报告' }).first().click();
    await expect(teacher.getByRole('heading', { name: '全班考试报告' })).toBeInViewport();
  };
  await showReport();
  // A part of the answer is enough to find it: the student has added a mark at the end since.
  const review = teacher.getByRole('article').filter({ hasText: '因为冰轻' });
  await review.getByLabel('得分').fill('7');
  await review.getByLabel('评语').fill('还要说到密度');
  // A look at another exam takes nothing away.
  for (const title of ['勾股定理单元测验', '两个人']) {
    await teacher.getByRole('heading', { name: '全部考试' }).scrollIntoViewIfNeeded();
    await teacher.getByRole('button', { name: title }).click();
    await expect(teacher.getByRole('heading', { name: title })).toBeVisible();
  }
  await showReport();
  // The remark was never sent, so it can only have been kept on the teacher's side until now.
  await expect(review.getByLabel('评语')).toHaveValue('还要说到密度');
  await review.getByRole('button', { name: '保存复核' }).click();
  await expect(teacher.getByText('复核已保存')).toBeVisible();
  await page.reload();
  await expect(page.getByText('还要说到密度')).toBeVisible();

  // The figures on screen follow a key that is put right.
  const figures = teacher.getByRole('list', { name: '逐题分析' }).getByRole('listitem').first();
  await expect(figures).toContainText('错误：0');
  await teacher.getByRole('button', { name: '编辑题目' }).first().click();
  // The student chose the first option. With the second as the key that choice turns wrong, and
  // the count goes from 0 to 1.
  await teacher.getByLabel('参考答案').first().fill('二氧化碳');
  await teacher.getByRole('button', { name: '保存题目' }).click();
  await expect(figures).toContainText('错误：1');
});

test('a press too many marks no other answer, and settles no other event', async ({ page }) => {
  await signIn(page, 'teacher');
  await page.goto('/exam?exam=exam-pythagoras');
  // Locators are looked up when used, so once the first row is settled, first() means the next
  // one.
  const waiting = page.getByRole('article').filter({ hasText: '待复核' });
  const open = page.getByRole('button', { name: '忽略' });
  // Each case names the report to open, the rows still waiting, the button to press too often and
  // the message that follows. "as const" keeps the four types apart when they are unpacked.
  for (const [report, rows, press, done] of [
    ['全班报告', waiting, waiting.first().getByRole('button', { name: '保存复核' }), '复核已保存'],
    ['监考报告', open, open.first(), '监考记录已更新'],
  ] as const) {
    const read = () => page.getByRole('button', { name: report }).first().click();
    await read();
    await expect(rows.first()).toBeVisible();
    // Taken after the first row is visible, or an unloaded report would count as zero.
    const count = await rows.count();
    // When the first click removes its row, the next row may move under the pointer before the
    // second click lands.
    await press.dblclick();
    await expect(page.getByText(done)).toBeVisible();
    // A third press, this time on whatever has the focus after the row has gone.
    await page.keyboard.press('Enter');
    await read();
    // Just one row may have gone: of three, two must be left. The report is opened again first, so
    // the count is not an old one.
    await expect(rows).toHaveCount(count - 1);
  }
});

test('whoever goes on to another page while an exam is loading stays there', async ({ page }) => {
  await signIn(page, 'he-siyuan');
  await page.goto('/exam');
  const exam = page.getByRole('button', { name: /浮力单元测验/ });
  await exam.click();
  // The first visit loads freely, so the route set afterwards holds only the request of the second
  // click.
  await expect(page).toHaveURL(/exam=exam-buoyancy/);
  const { promise, resolve: goOn } = Promise.withResolvers<void>();
  // The pattern ends with the exam's id, so requests to longer addresses below it are not held.
  await page.route('**/learning/exams/exam-buoyancy', async (route) => {
    await promise;
    await route.continue();
  });
  await exam.click();
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: '知识库' }).click();
  const create = page.getByRole('link', { name: '创建知识库' }).first();
  await expect(create).toBeVisible();
  // Has to listen before the request is let go, or the answer could come unseen.
  const late = page.waitForResponse('**/learning/exams/exam-buoyancy');
  goOn();
  // Waits for the whole body, so the late exam has had its chance to pull the person back.
  await (await late).finished();
  // Works only from the knowledge base page, so it fails if the exam took the person back.
  await create.click();
  await expect(page.getByLabel('这个知识库关于什么？')).toBeVisible();
});

test('an exam that arrives while one page gives way to another keeps nobody', async ({ page }) => {
  await signIn(page, 'he-siyuan');
  await page.goto('/exam?exam=exam-pythagoras');
  await expect(page.getByRole('heading', { name: '勾股定理单元测验' })).toBeVisible();
  const { promise, resolve: arrive } = Promise.withResolvers<void>();
  await page.route('**/learning/exams/exam-buoyancy', async (route) => {
    await promise;
    await route.continue();
  });
  await page.evaluate(() => {
    // Stands in for the browser's page transition. The swap to the new page does not run until the
    // test sends its event, so the moment between two pages lasts as long as needed.
    document.startViewTransition = (swap) => {
      const finished = new Promise((go) => addEventListener('test:go', go)).then(
        swap as () => void,
      );
      return { ready: finished, finished } as ViewTransition;
    };
  });
  await page.getByRole('button', { name: /浮力单元测验/ }).click();
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: '知识库' }).click();
  // The listener for the event exists only once the transition has begun. An event sent earlier
  // would be lost and the swap would never run.
  await expect(page.locator('.tn-route-transitioning')).toBeAttached();
  arrive();
  // Attached rather than visible, because the page that is about to leave may be covered during
  // the transition.
  await expect(page.getByRole('heading', { name: '浮力单元测验' })).toBeAttached();
  // Lets the swap run at last, after the exam has arrived in the middle of it.
  await page.evaluate(() => dispatchEvent(new Event('test:go')));
  await expect(page.getByRole('link', { name: '创建知识库' }).first()).toBeVisible();
});

test('a paper is made by hand, published to a class and sat there', async ({ page, browser }) => {
  await signIn(page, 'admin');
  // The address names another exam all the while.
  await page.goto('/exam?exam=exam-linear');
  await page.getByLabel('考试标题').last().fill('光的折射小测');
  await page.getByRole('button', { name: '下一步：题目' }).click();
  await page.getByLabel('题型').selectOption('choice');
  await page.getByLabel('题目', { exact: true }).fill('光从空气斜射入水中，折射角');
  await page.getByLabel('选项，每行一个').fill('大于入射角\n小于入射角');
  // The key repeats the second option word for word.
  await page.getByRole('textbox', { name: '答案', exact: true }).fill('小于入射角');
  await page.getByRole('button', { name: '添加题目' }).click();

  // Nobody has these questions yet.
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: '知识库' }).click();
  // The question about leaving may be either kind of dialog. Cancelling must keep both the page
  // and the question just written.
  await page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .getByRole('button', { name: '取消' })
    .click();
  await page.getByRole('button', { name: '下一步：课堂' }).click();
  await page.getByRole('button', { name: '下一步：预览' }).click();
  await page.getByRole('button', { name: '创建考试' }).click();
  await expect(page.getByText('考试已创建')).toBeVisible();

  // The field wants local time without a zone, while toISOString writes UTC, so the offset is
  // taken off first. At UTC+8 the offset is -480 minutes: 10:00 UTC becomes 18:00, as on the local
  // clock. The first 16 characters end at the minutes.
  const time = (days: number) => {
    const at = new Date(Date.now() + days * 86_400_000);
    return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
  };
  // From yesterday to tomorrow, so the exam is open now and stays so if midnight passes.
  const [from, until] = [time(-1), time(1)];
  await page.getByLabel('开始时间').fill(from);
  await page.getByLabel('结束时间').fill(until);
  await page.getByRole('switch', { name: '不能复制粘贴' }).click();
  await page.getByRole('button', { name: '保存考场规则' }).click();
  await expect(page.getByText('考场规则已保存')).toBeVisible();

  // A correction in between takes back nothing of this.
  await page.getByRole('button', { name: '编辑题目' }).click();
  await page.getByLabel('分值').first().fill('20');
  await page.getByRole('button', { name: '保存题目' }).click();
  await expect(page.getByText('题目已保存')).toBeVisible();
  // Saving the questions must not put back the rules, so the time set just before is read again.
  await expect(page.getByLabel('开始时间')).toHaveValue(from);

  await page.getByLabel('课堂', { exact: true }).selectOption('yunshan-8-3');
  await page.getByRole('button', { name: '发布考试' }).click();
  await expect(page.getByText('考试已发布')).toBeVisible();
  await page.reload();
  // The reload goes back to the exam in the address, so the new one has to be picked from the list
  // by its title.
  await page.getByRole('button', { name: /光的折射小测/ }).click();
  // Read after the reload, these times come from what was stored and not from the form as it was
  // filled in.
  await expect(page.getByLabel('开始时间')).toHaveValue(from);
  await expect(page.getByLabel('结束时间')).toHaveValue(until);

  const student = await (await browser.newContext()).newPage();
  // Whoever sits another exam meanwhile would find that one.
  await signIn(student, 'he-siyuan');
  await student.goto('/exam');
  await student.getByRole('button', { name: /光的折射小测/ }).click();
  await expect(student.getByRole('heading', { name: '光的折射小测' })).toBeVisible();
  await student.getByRole('button', { name: '开始作答' }).click();
  await student.getByText('小于入射角').click();
  await student.getByRole('button', { name: '交卷' }).click();
  // Twenty is the corrected worth of the question, so the student got the paper as it was after
  // the change.
  await expect(student.getByText('得分：20')).toBeVisible();
});
