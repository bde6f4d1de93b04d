/*
 * Follows teachers, students, a principal and a parent through classrooms, mostly where two things
 * happen at once: a late response, a second device, a colleague's new homework. Setup goes through
 * requests to the service, while what is being tested goes through the page. Several tests work in
 * the same classrooms, so most titles carry a random id, and a test looks for its own titles
 * instead of counting all tasks. Where two people or devices act together, each gets its own
 * browser context and thus its own session.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, type Page } from '@playwright/test';

/**
 * The request shares its cookies with the page's context, so every page of that context is signed
 * in afterwards, and a second call changes the person.
 */
const signIn = (page: Page, person: string) =>
  page.request.post('/tarnis/control/sign-in', { data: { person } });

const HOUR = 3600;

/**
 * The deadline is in whole seconds, while Date.now() gives milliseconds: it lies one hour ahead.
 * The title serves as the instructions, too.
 */
const assign = (page: Page, classroom: string, title: string) =>
  page.request.post(`/tarnis/platform/v2/learning/classrooms/${classroom}/assignments`, {
    data: { title, instructions: title, due_at: Math.floor(Date.now() / 1000) + HOUR },
  });

test('the task that was chosen is the one renamed, and the one withdrawn', async ({ page }) => {
  await signIn(page, 'teacher');
  const [before, after] = ['五道', '六道'].map((count) => `${count}解方程 ${randomUUID()}`);
  await assign(page, 'yunshan-8-3', before);
  await page.goto('/classroom/yunshan-8-3?tab=tasks');
  const panel = page.locator('#classroom-task-detail-panel');
  // A function, because the title changes on the way: the same task is found by its old name first
  // and by its new one later.
  const row = (title: string) => page.getByRole('button', { name: `${title} 作业` });
  await row(before).click();
  await panel.getByRole('button', { name: '重命名任务' }).click();
  const dialog = page.getByRole('alertdialog');
  await dialog.getByRole('textbox').fill(after);
  await dialog.getByRole('button', { name: '重命名任务' }).click();
  // The new name has to be on the panel before the withdrawal starts, as the question that follows
  // must show it.
  await expect(panel.getByRole('heading')).toHaveText(after);
  await panel.getByRole('button', { name: '撤回任务' }).click();
  await expect(dialog).toContainText(after);
  await dialog.getByRole('button', { name: '撤回任务' }).click();
  await expect(row(after)).toHaveCount(0);
  // A neighbour in the list is still there, so only the chosen task was withdrawn.
  await expect(page.getByRole('button', { name: '勾股定理单元测验' })).toBeVisible();
});

test('on a phone a teacher sees the task that was tapped, however late the submissions come', async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await signIn(page, 'teacher');
  // Holds back the submissions for 800 ms, so that they arrive after the task is on the screen and
  // could push it away. The route must exist before the page loads.
  await page.route('**/submissions*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 800));
    await route.continue();
  });
  await page.goto('/classroom/yunshan-7-2?tab=tasks');
  await page.getByRole('button', { name: '有理数：开学小练 作业' }).click();
  const submissions = page.locator('#classroom-submissions');
  // Waits for the late submissions first. Checked earlier, the title would be in view simply
  // because nothing had arrived yet.
  await expect(submissions.locator('article').first()).toBeAttached();
  const title = page.locator('#classroom-task-detail-panel h2');
  await expect(title).toHaveText('有理数：开学小练');
  await expect(title).toBeInViewport();
  const [detail, below] = [await title.boundingBox(), await submissions.boundingBox()];
  expect(detail!.y).toBeLessThan(below!.y);
});

test('the homework that a question was about is closed, whatever a colleague sets meanwhile', async ({
  page,
}) => {
  await signIn(page, 'teacher');
  const [asked, late] = ['问到的', '后来的'].map((name) => `${name} ${randomUUID()}`);
  await assign(page, 'yunshan-7-2', asked);
  await page.goto('/classroom/yunshan-7-2?tab=tasks&kind=practice');
  const shown = page.locator('#classroom-submissions').locator('[aria-pressed=true]');
  // Read from the page instead of taken from the title above, since other tests set homework in
  // this classroom and a different one may be selected.
  const title = await shown.innerText();
  await page.getByRole('button', { name: '关闭作业' }).click();
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText(title);
  await assign(page, 'yunshan-7-2', late);
  await page.evaluate(() => dispatchEvent(new Event('tarnis:notification-refresh')));
  // Proves that the list took in the newcomer while the question was open. Without this wait the
  // last check could pass on a page that had not changed yet.
  await expect(page.locator('#classroom-submissions').getByText(late)).toBeAttached();
  await expect(question).toContainText(title);
});

test('whoever loses a classroom while writing homework reads why, and keeps the words', async ({
  page,
  browser,
}) => {
  const rooms = '/tarnis/platform/v2/learning/classrooms';
  const principal = await (await browser.newContext()).newPage();
  await signIn(principal, 'principal');
  const meta = { school_id: 'yunshan', school_class_id: 'yunshan-7-2' };
  // A classroom made for this test alone, because it is deleted halfway and the shared ones are
  // needed elsewhere.
  const made = await principal.request.post(rooms, { data: { name: '短暂的课堂', meta } });
  const { id } = await made.json();
  await assign(principal, id, '写一段话');
  await signIn(page, 'li-zihan');
  await page.goto(`/classroom/${id}?tab=tasks`);
  await page.getByRole('textbox', { name: '在这里写作业' }).fill('写了一个晚上');
  // Deleted only after the page is open and the answer typed, so the page learns of the loss when
  // it hands in.
  await principal.request.delete(`${rooms}/${id}`);
  await page.getByRole('button', { name: '交作业' }).click();
  await expect(page.getByRole('alert').getByText('你已经不在这个课堂')).toBeAttached();
  await expect(page.getByRole('button', { name: '复制' })).toBeEnabled();
  // The words must outlast the page as well, although their classroom no longer exists.
  await page.reload();
  await expect(page.getByText('写了一个晚上')).toBeVisible();
});

test('homework that another device has handed in is replaced only after a look at it', async ({
  page,
  browser,
}) => {
  const title = `两台设备 ${randomUUID()}`;
  await signIn(page, 'teacher');
  // Due in one hour. On the phone, whose clock is set three hours ahead, it looks two hours
  // overdue, and handing in has to work all the same.
  await assign(page, 'yunshan-7-2', title);
  const phone = await (await browser.newContext()).newPage();
  // Its clock is wrong.
  await phone.clock.setSystemTime(Date.now() + 3 * HOUR * 1000);
  const answerOf = (device: Page) => device.getByRole('textbox', { name: '在这里写作业' });
  // Both devices open the homework and write before either hands in, so the computer's page was
  // loaded without the phone's answer. The computer also changes here from teacher to student.
  for (const device of [page, phone]) {
    await signIn(device, 'li-zihan');
    await device.goto('/classroom/yunshan-7-2?tab=tasks');
    await device.getByRole('button', { name: title }).click();
    await answerOf(device).fill(device === phone ? '手机上写的' : '电脑上写的');
  }
  await phone.getByRole('button', { name: '交作业' }).click();
  // The phone's answer must have arrived before the computer sends its own, or there would be
  // nothing to replace.
  await expect(phone.getByText('已提交').first()).toBeVisible();
  await page.getByRole('button', { name: '交作业' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('手机上写的');
  await page.getByRole('button', { name: '换掉' }).click();
  await expect(page.getByRole('alertdialog')).toBeHidden();
  await phone.reload();
  await phone.getByRole('button', { name: title }).click();
  await expect(answerOf(phone)).toHaveValue('电脑上写的');
});

test('an answer stays with its assignment, and the address keeps every tab', async ({
  page,
  browser,
}) => {
  const teacher = await (await browser.newContext()).newPage();
  await signIn(teacher, 'teacher');
  const [first, second] = ['甲', '乙'].map((name) => `${name}作业 ${randomUUID()}`);
  for (const title of [first, second]) await assign(teacher, 'yunshan-7-2', title);
  await signIn(page, 'li-zihan');
  await page.goto('/classroom/yunshan-7-2');
  // The tab is clicked, not opened by address, so that going back at the end has an overview to
  // return to.
  await page.getByRole('tab', { name: /任务/ }).click();
  // The overview, which is on its way out, shows it too.
  await expect(page.locator('#classroom-task-detail-panel')).toBeAttached();
  await expect(page.getByRole('button', { name: first })).toHaveCount(1);
  await page.getByRole('button', { name: first }).click();
  const answer = page.getByRole('textbox', { name: '在这里写作业' });
  await answer.fill('给甲的回答');
  // Both tasks use a field with the same label, so the locator now means the one of the second
  // task. It must not show the first answer.
  await page.getByRole('button', { name: second }).click();
  await expect(answer).toHaveValue('');
  await answer.fill('给乙的回答');
  await page.getByRole('button', { name: '交作业' }).click();
  await expect(page.getByText('已提交').first()).toBeVisible();
  // Handing in one answer must leave the unsent draft of the other alone.
  await page.getByRole('button', { name: first }).click();
  await expect(answer).toHaveValue('给甲的回答');
  // The next evening, in a new tab.
  const later = await page.context().newPage();
  // A page of the same context shares cookies and local storage with the first, but has none of
  // its memory.
  await later.goto('/classroom/yunshan-7-2?tab=tasks');
  await later.getByRole('button', { name: first }).click();
  const kept = later.getByRole('textbox', { name: '在这里写作业' });
  await expect(kept).toHaveValue('给甲的回答');
  // Emptying the field counts as an edit: the kept draft must not come back into it.
  await kept.fill('');
  await expect(kept).toHaveValue('');
  await later.close();

  await page.goBack();
  await expect(page.getByRole('tab', { name: '概览' })).toHaveAttribute('aria-selected', 'true');
  await page.goForward();
  await expect(page.getByRole('tab', { name: /任务/ })).toHaveAttribute('aria-selected', 'true');
});

test('what a teacher sets comes to the page that a student has open, and leaves what they write', async ({
  page,
  browser,
}) => {
  const teacher = await (await browser.newContext()).newPage();
  await signIn(teacher, 'teacher');
  await signIn(page, 'li-zihan');
  const [first, second] = ['甲', '乙'].map((name) => `${name}项 ${randomUUID()}`);
  await assign(teacher, 'yunshan-7-2', first);
  await page.goto('/classroom/yunshan-7-2?tab=tasks');
  await page.getByRole('button', { name: first }).click();
  const answer = page.getByRole('textbox', { name: '在这里写作业' });
  await answer.fill('写到一半');
  // Without focus, the text cannot survive the update merely because the cursor is in its field.
  await answer.blur();
  // The page may still be connecting.
  await assign(teacher, 'yunshan-7-2', second);
  // No refresh event is sent here, unlike in other tests: the new task has to reach the open page
  // by itself.
  await expect(page.getByRole('button', { name: second })).toBeVisible();
  await expect(answer).toHaveValue('写到一半');
  // What was taken back is gone, apart from the words that somebody has on it.
  const room = '/tarnis/platform/v2/learning/classrooms/yunshan-7-2';
  const { tasks } = await (await teacher.request.get(room)).json();
  // The creation response was not kept, so the id is looked up by the unique title.
  const { id } = tasks.find(({ title }: { title: string }) => title === first);
  await teacher.request.delete(`${room}/tasks/${id}`);
  await expect(page.getByRole('button', { name: first })).toHaveCount(0);
  await expect(answer).toHaveValue('写到一半');
});

// Starts from an empty classroom, where the first task to arrive becomes the open one. The second
// pass of the loop shows that a later task joins the list without taking its place.
test('the first work of a new class stays open when more is set', async ({ page }) => {
  await signIn(page, 'principal');
  const created = await page.request.post('/tarnis/platform/v2/learning/classrooms', {
    data: { name: '新班级' },
  });
  const { id } = await created.json();
  await page.goto(`/classroom/${id}?tab=tasks`);
  await expect(page.getByText('还没有课堂任务')).toBeVisible();
  for (const title of ['第一份', '第二份']) {
    await assign(page, id, title);
    await page.evaluate(() => dispatchEvent(new Event('tarnis:notification-refresh')));
    await expect(page.getByRole('button', { name: `${title} 作业` })).toBeVisible();
    await expect(page.locator('#classroom-task-detail-panel h2')).toHaveText('第一份');
  }
});

test('a parent who switches quickly reads the report of the child that is chosen', async ({
  page,
}) => {
  await signIn(page, 'parent');
  // Slows down one child's report by 1.5 seconds, so that it is still on its way when the other
  // child is chosen.
  await page.route('**/family/children/student/report*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await page.goto('/family');
  await page.getByRole('tab', { name: '李子涵' }).click();
  await expect(page.getByText('吴静怡')).toBeVisible();
  // Two seconds outlast the delay of 1.5, giving the outdated report time to arrive. The checks
  // are then repeated, as it could have replaced the right one.
  await page.waitForTimeout(2000);
  await expect(page.getByText('吴静怡')).toBeVisible();
  await expect(page.getByText('陈雨桐')).toHaveCount(0);
});

test('a class that cannot be read is no class without troubles', async ({ page }) => {
  await signIn(page, 'teacher');
  // The route reads this flag anew for each request, so one handler can refuse the first load and
  // let the retry through.
  let refused = true;
  await page.route(
    /classrooms\/yunshan-8-3\/(students|analytics|mastery|notifications)/,
    (route) =>
      refused ? route.fulfill({ status: 503, json: { detail: '服务正忙。' } }) : route.continue(),
  );
  // Each row names a tab, a text that its real content shows, and the text that it shows when
  // there is nothing.
  for (const [tab, content, none] of [
    ['analytics', '需要关注的学生', '没有学生需要特别关注'],
    ['students', '阿基米德原理', '这里没有学生'],
    ['mastery', '全班薄弱点', '还没有掌握度数据'],
    ['notifications', '撤回通知', '还没有通知'],
  ]) {
    refused = true;
    await page.goto(`/classroom/yunshan-8-3?tab=${tab}`);
    await expect(page.getByRole('alert').filter({ hasText: '服务正忙' })).toHaveCount(1);
    // A failed load must not pass for an empty class: the error stands alone, without the message
    // that nothing is there.
    await expect(page.getByText(none)).toHaveCount(0);
    // Changed before the click, since the retry sends its requests at once.
    refused = false;
    await page.getByRole('button', { name: '重试' }).click();
    await expect(page.getByText(content).first()).toBeVisible();
  }
});
