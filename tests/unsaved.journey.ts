/*
 * Checks that typed words survive leaving a form and are dropped when they should be. Each entry
 * of a table of forms becomes one test that leaves by link and Back, reloads and signs in again.
 * Forms with `asks` hold the visitor back with a question, while the others let go and bring the
 * words back on return. The remaining tests cover history entries, a change of person and answers
 * that are lost or late.
 */
import { expect, test, type Locator, type Page } from '@playwright/test';
import { fillSignInForm } from './chat.ts';

/**
 * `at` is also part of the test's title, so two entries can't share one address: Playwright
 * refuses duplicate titles. `as` is used both to sign in over the API and, with the domain added,
 * in the sign-in form. `field` takes the page because none exists yet when the table is built.
 */
interface Form {
  at: string;
  as: string;
  field: (page: Page) => Locator;
  /** Shows the field, where the page itself doesn't. */
  open?: (page: Page) => Promise<void>;
  /** Changes something that is stored: whoever leaves is asked. */
  asks?: boolean;
}

/**
 * Names match by substring here, so several buttons may fit and the first is taken.
 */
const press = (name: string) => (page: Page) => page.getByRole('button', { name }).first().click();
const openTab = (name: string) => (page: Page) => page.getByRole('tab', { name }).click();
/**
 * An exact match keeps a longer label that contains this one from matching too.
 */
const labelled = (name: string) => (page: Page) => page.getByLabel(name, { exact: true });

/** Every page on which somebody writes more than a line. A new one joins with a line. */
const forms: Form[] = [
  {
    at: '/control/settings/general',
    as: 'admin',
    field: labelled('等待激活页面的标题'),
    asks: true,
  },
  {
    at: '/control/settings/interface',
    as: 'admin',
    field: labelled('生成检索词的提示词'),
    asks: true,
  },
  { at: '/control/settings/documents', as: 'admin', field: labelled('嵌入模型'), asks: true },
  { at: '/control/tarnis?tab=members', as: 'admin', field: labelled('学生名单（CSV）') },
  { at: '/settings/account', as: 'student', field: labelled('简介'), asks: true },
  { at: '/studio/models/create', as: 'admin', field: labelled('系统提示词'), asks: true },
  { at: '/classroom/yunshan-8-3', as: 'teacher', field: labelled('任务说明') },
  { at: '/classroom/yunshan-7-2?tab=tasks', as: 'teacher', field: labelled('提醒留言') },
  { at: '/classroom/yunshan-8-3?tab=notifications', as: 'teacher', field: labelled('通知内容') },
  { at: '/project/project-wrongbook', as: 'student', field: labelled('项目简介'), asks: true },
  { at: '/homework', as: 'principal', field: labelled('作业内容') },
  { at: '/knowledge/create', as: 'teacher', field: labelled('你想用它做什么？') },
  { at: '/edu?desk=accounts', as: 'principal', field: labelled('名单内容') },
  { at: '/edu', as: 'principal', open: openTab('安全'), field: labelled('对话内容') },
  {
    at: '/teaching/wrongbook',
    as: 'teacher',
    // The notes belong to a student, so class and student have to be chosen again after each load.
    open: async (page) => {
      await page.getByLabel('课堂').selectOption('yunshan-8-3');
      await press('李子墨')(page);
    },
    field: (page) => page.getByLabel('写下对这道错题的点评……').first(),
  },
  {
    at: '/wrongbook/7',
    as: 'student',
    open: async (page) => {
      // `isVisible` answers at once without waiting. Until the tabs are there, it would report a
      // form that is about to open as closed.
      await expect(page.getByRole('tablist', { name: '错题档案' })).toBeVisible();
      // What has been typed opens the form by itself.
      if (await page.getByLabel('简介（选填）').isVisible()) return;
      await page.getByRole('button', { name: '编辑', exact: true }).first().click();
    },
    field: labelled('简介（选填）'),
  },
  { at: '/wrongbook', as: 'student', open: press('创建错题本'), field: labelled('简介（选填）') },
];

test.beforeEach(({ page }) =>
  page.addInitScript(() => localStorage.setItem('tarnis.wrongbook.guide.v1', '1')),
);

const question = (page: Page) => page.getByRole('alertdialog', { name: '不保存就离开？' });

/** Follows a link inside the client, as those of the page do. */
async function follow(page: Page, path: string) {
  // Waits for the page to be rendered, so that the client is there to take the click. This doesn't
  // show that an earlier `follow` has arrived, as the old page has a main area too.
  await expect(page.getByRole('main')).toBeVisible();
  // A real anchor in the document lets the click bubble up to the client's own handling, where
  // `page.goto` would load a new document. The click is dispatched synchronously, so the link can
  // go right after it.
  await page.evaluate((href) => {
    const link = Object.assign(document.createElement('a'), { href });
    document.body.append(link);
    link.click();
    link.remove();
  }, path);
}

for (const { at, as, field, open, asks } of forms) {
  test(`${at}: words outlive a link, Back, a reload and an ended session`, async ({ page }) => {
    const signIn = await page.request.post('/tarnis/control/sign-in', { data: { person: as } });
    // The ticket is kept to end this very session further down.
    const { session_ticket: token } = await signIn.json();
    // The test's id makes the words differ from form to form, so a draft of another form can't
    // pass for this one.
    const words = `写到一半 ${test.info().testId}`;
    // Opens the form again first, since a load or a return may have closed it.
    const isThere = async () => {
      await open?.(page);
      await expect(field(page)).toHaveValue(words);
    };

    // Starting elsewhere in the client gives Back a page to return to: the history is the
    // notifications, then the form.
    await page.goto('/notifications-center');
    await follow(page, at);
    await open?.(page);
    await field(page).fill(words);
    await follow(page, '/notifications-center');
    // Both ways out are tried, the link and then Back. Each is cancelled, so the page never
    // changes and the field is read without opening it again.
    if (asks) {
      await question(page).getByRole('button', { name: '取消' }).click();
      await page.goBack();
      await question(page).getByRole('button', { name: '取消' }).click();
      await expect(field(page)).toHaveValue(words);
    } else {
      await expect(page).toHaveURL('/notifications-center');
      // The form was really left here, so the words have to be restored on return.
      await page.goBack();
      await isThere();
    }
    await page.reload();
    await isThere();

    // From here on the session is over, and the reload brings up the sign-in form. After signing
    // in, the same page must return with the words.
    await page.request.post('/tarnis/control/session', { data: { token } });
    await page.reload();
    await fillSignInForm(page, `${as}@tarnis.local`);
    await page.keyboard.press('Enter');
    await isThere();
  });
}

test('after leaving a form by Back, the next Back goes on from there', async ({ page }) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'admin' } });
  await page.goto('/exam');
  await follow(page, '/projects');
  // The address has to change before the next link is followed, or `/projects` might be missing
  // from the history.
  await expect(page).toHaveURL('/projects');
  await follow(page, '/control/settings/general');
  const field = page.getByLabel('等待激活页面的标题');
  await field.fill('马上就好');

  await page.goBack();
  // Leaving must finish the step back and add no entry. The history stays `/exam`, `/projects`,
  // settings, so the next Back reaches `/exam` and two steps forward reach the form again.
  await question(page).getByRole('button', { name: '离开' }).click();
  await expect(page).toHaveURL('/projects');
  await page.goBack();
  await expect(page).toHaveURL('/exam');
  await page.goForward();
  await page.goForward();
  // Whoever chose to leave has given up the words, so they don't return as a draft.
  await expect(field).toHaveValue('');
});

test('what somebody has typed is nothing for the next person', async ({ page }) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'teacher' } });
  await page.goto('/knowledge/create');
  const field = page.getByLabel('你想用它做什么？');
  await field.fill('只有我能看到');
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'principal' } });
  // A request sent through `page.request` can't touch the page's localStorage, so the session key
  // is removed by hand before the reload.
  await page.evaluate(() => localStorage.removeItem('tarnis.session.v1'));
  await page.reload();
  await expect(field).toHaveValue('');
});

test('a notice whose answer got lost is sent again, and the class has it once', async ({
  page,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'teacher' } });
  await page.goto('/classroom/math-club?tab=notifications');
  let isLost = true;
  // The first POST reaches the server through `fetch`, and then the page is told that it failed.
  // The notice is therefore stored although its sender sees an error. Reading requests and the
  // second POST pass unchanged.
  await page.route('**/math-club/notifications', async (route) => {
    if (route.request().method() !== 'POST' || !isLost) return route.continue();
    isLost = false;
    await route.fetch();
    await route.abort();
  });
  const title = `带尺子 ${test.info().testId}`;
  await page.getByLabel('通知标题').fill(title);
  await page.getByLabel('通知内容').fill('明天用。');
  const send = page.locator('form').getByRole('button', { name: '发送通知' });
  await send.click();
  // The filter skips alert regions that are empty.
  await expect(page.getByRole('alert').filter({ hasText: /\S/ })).toBeVisible();
  await page.reload();
  await expect(page.getByLabel('通知标题')).toHaveValue(title);
  await send.click();
  // An empty title shows that the second sending succeeded. Only then does a count of one prove
  // that the server's copy wasn't doubled.
  await expect(page.getByLabel('通知标题')).toHaveValue('');
  await expect(page.getByRole('article').filter({ hasText: title })).toHaveCount(1);
});

test('homework that is graded after its page was left is gone from the form', async ({ page }) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'principal' } });
  await page.goto('/homework');
  const field = page.getByLabel('作业内容', { exact: true });
  await field.fill('1. 3 + 4 = 7');
  // Holds the grading request back until the page has been left, so the order doesn't depend on
  // timing.
  const { promise: isLeft, resolve: leave } = Promise.withResolvers<void>();
  await page.route('**/homework/grade', async (route) => {
    await isLeft;
    await route.continue();
  });
  await page.getByRole('button', { name: '开始批改' }).click();
  await follow(page, '/notifications-center');
  await expect(page).toHaveURL('/notifications-center');
  // Waiting starts before the request is released, and `finished` then waits for the body too.
  // Going back sooner could find the homework not yet graded.
  const graded = page.waitForResponse('**/homework/grade');
  leave();
  await (await graded).finished();
  await page.goBack();
  await expect(field).toHaveValue('');
});

test('Back closes what lies over a page before it leaves it, and asks once about what would be lost', async ({
  page,
}) => {
  await page.request.post('/tarnis/control/sign-in', { data: { person: 'student' } });
  await page.goto('/exam');
  await follow(page, '/settings/audio');
  // Each address is awaited, because the Backs at the end count on the entries `/exam`,
  // `/settings/audio` and `/projects`.
  await expect(page).toHaveURL('/settings/audio');
  await follow(page, '/projects');
  await expect(page).toHaveURL('/projects');
  await page.keyboard.press('Control+.');
  const settings = page.getByRole('dialog', { name: '设置' });
  await settings.getByRole('tab', { name: '账号' }).click();
  await settings.getByLabel('简介').fill('我喜欢物理');

  // The dialog lies over `/projects`, so this Back is used up by closing it, after the question
  // about the typed words.
  await page.goBack();
  await question(page).getByRole('button', { name: '离开' }).click();
  await expect(settings).toBeHidden();
  // Closing the dialog must not raise the question a second time.
  await expect(question(page)).toBeHidden();

  // So do a dialog of the page and a menu of the frame.
  await page.getByRole('button', { name: '创建项目' }).first().click();
  await expect(page.getByRole('dialog', { name: '创建项目' })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('dialog', { name: '创建项目' })).toBeHidden();
  await page.getByRole('button', { name: '李子墨的账号' }).click();
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeHidden();
  await expect(page).toHaveURL('/projects');
  // Three things have been opened and closed by Back. Had one left an entry behind, this step
  // would stay on `/projects`.
  await page.goBack();
  await expect(page).toHaveURL('/settings/audio');
  await page.goBack();
  await expect(page).toHaveURL('/exam');
});
