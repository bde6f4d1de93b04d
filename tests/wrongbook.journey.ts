/*
 * Drives a wrongbook through editing, deleting, importing, printing and chatting, on a desktop and
 * on a phone. Most tests fill a new wrongbook over the API, act in the page and then compare what
 * the server has stored. `openWrongbook` links the two sides: it opens the page and returns a
 * function that reads the stored items afresh at each call.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const API = '/tarnis/platform/v2/corrections/';

/** A newcomer's wrongbook with these mistakes in it, the first one on top. */
async function openWrongbook(page: Page, mistakes: object[]) {
  // Signing in comes first, as the API requests that follow use the page's session.
  await signInNewcomer(page);
  const { id } = await (await page.request.post(API, { data: { name: '期末' } })).json();
  // The latest item stands on top, so the last mistake is posted first: 甲, 乙, 丙 go out as 丙, 乙, 甲.
  // Each request is awaited, or the order could change.
  for (const data of mistakes.toReversed()) {
    await page.request.post(`${API}${id}/items`, { data: { data, meta: { source: 'quiz' } } });
  }
  await page.addInitScript(() => localStorage.setItem('tarnis.wrongbook.guide.v1', '1'));
  await page.goto(`/wrongbook/${id}`);
  return async () => (await (await page.request.get(`${API}${id}/items`)).json()).items;
}
/**
 * Matches any part of the card's text, so a test has to pass words that only one card contains.
 */
const card = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text });

test('a typo is corrected, and all that the editor cannot show stays', async ({ page }) => {
  // The line break inside an option and the lists are what an editor made of plain fields could
  // lose.
  const mistake = {
    question: '求 x 的直',
    options: [
      { label: 'A', text: '第一行\n第二行' },
      { label: 'B', text: '3' },
    ],
    answer: 'B',
    knowledge_points: ['方程', '检验'],
    tags: ['易错'],
    type: 'choice',
  };
  const items = await openWrongbook(page, [mistake]);
  await card(page, '求 x').getByRole('button', { name: '编辑' }).click();
  await page.getByLabel('题目', { exact: true }).fill('求 x 的值');
  // Another tab, and back: the words are still there.
  await page.getByRole('tab', { name: '复习' }).click();
  await page.getByRole('tab', { name: '错题' }).click();
  await page.getByRole('button', { name: '保存修改' }).click();
  await expect(page.getByText('错题已更新')).toBeVisible();
  await expect(card(page, '求 x 的值')).toBeVisible();
  // Every member of `mistake` has to be stored as it was, apart from the question. Members that
  // the server has added are allowed.
  expect((await items())[0].data).toMatchObject({ ...mistake, question: '求 x 的值' });
});

test('one deletion is taken back, another holds although the page is left at once', async ({
  page,
}) => {
  const items = await openWrongbook(page, [
    { question: '甲' },
    { question: '乙' },
    { question: '丙' },
  ]);
  // The first button belongs to the card, the second confirms in the dialog. The function returns
  // once the card is gone from the page, which doesn't yet mean gone from the server.
  const remove = async (text: string) => {
    await card(page, text).getByRole('button', { name: '删除' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click();
    await expect(card(page, text)).toHaveCount(0);
  };
  await remove('乙');
  // It isn't printed either.
  await expect(page.getByText('导出全部 2 道错题')).toBeVisible();
  await page.getByRole('button', { name: '撤销' }).click();
  await expect(card(page, '乙')).toBeVisible();
  // The page is left straight after the card disappears, with no wait for the server. The stored
  // list is therefore polled: 乙 is there again, 甲 is missing, and the order is kept.
  await remove('甲');
  await page.getByRole('link', { name: '错题本' }).first().click();
  await expect(page.getByRole('button', { name: '创建错题本' })).toBeVisible();
  await expect
    .poll(async () =>
      (await items()).map(({ data }: { data: { question: string } }) => data.question),
    )
    .toEqual(['乙', '丙']);
});

test('a pasted text fills the form, a file gives its mistakes, and three of them are printed', async ({
  page,
}) => {
  const items = await openWrongbook(page, []);
  // `paper(1)` has the question, a wrong answer of one's own and the correct answer 1, which is
  // the value expected in the form.
  const paper = (number: number) => `题目 ${number}＿＿。\n我的答案：错\n正确答案：${number}`;
  await page.getByRole('button', { name: '手动添加错题' }).click();
  await page.getByLabel('粘贴题目').fill(paper(1));
  await page.getByRole('button', { name: 'AI 填写表单' }).click();
  await expect(page.getByLabel('正确答案')).toHaveValue('1');
  await page.getByRole('button', { name: '添加错题', exact: true }).last().click();
  await expect(page.getByText('错题已添加')).toBeVisible();

  await page.getByRole('tab', { name: '导入' }).click();
  // Three mistakes, numbered 2 to 4 and parted by blank lines. With the one added by hand, that
  // makes the four expected below.
  await page.locator('input[type=file]').setInputFiles({
    name: '小测.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from([2, 3, 4].map((number) => `${number}. ${paper(number)}`).join('\n\n')),
  });
  await page.getByRole('button', { name: '提取错题', exact: true }).click();
  await expect(page.getByText('显示 4 / 4 道')).toBeVisible();
  expect(await items()).toHaveLength(4);

  for (const number of [1, 2, 3]) await page.getByLabel(`选择错题 ${number}`).check();
  // The download is awaited together with the click, since it could begin before a later wait. The
  // file takes its name from the wrongbook.
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'PDF', exact: true }).click(),
  ]);
  expect(file.suggestedFilename()).toBe('期末.pdf');
  await expect(page.getByText('PDF 已导出').first()).toBeVisible();
});

test('a new chat in a wrongbook stands in its list, and others can be read while it is answered', async ({
  page,
}) => {
  const answered = Promise.withResolvers<void>();
  // Once a handler is set on the server's side, its messages reach the page only through
  // `socket.send`. Those that report the end are held until `answered` resolves, which keeps the
  // answer running while the test switches chats. What the page sends still goes through by
  // itself.
  await page.routeWebSocket(/realtime/, (socket) => {
    socket.connectToServer().onMessage(async (message) => {
      if (String(message).includes('"done":true')) await answered.promise;
      socket.send(message);
    });
  });
  const { ask, send, stop, thread } = chatOn(page);
  await openWrongbook(page, []);
  await page.getByRole('tab', { name: '更多' }).click();
  await page.getByRole('tab', { name: '对话' }).click();
  await page.getByRole('button', { name: '开始 AI 对话' }).click();
  const panel = page.getByRole('tabpanel');
  const chats = panel
    .locator('section', { hasText: '已归档对话' })
    .getByRole('listitem')
    .getByRole('button');
  // Starting has already made a chat, still without a question. The new one therefore counts as
  // the second.
  await expect(chats).toHaveCount(1);
  await page.getByRole('button', { name: '新对话' }).click();
  await ask('浮力和深度有关吗');
  await expect(stop).toBeVisible();
  await expect(chats).toHaveCount(2);
  // The newest chat is first in the list and is the one being shown.
  await expect(chats.first()).toHaveAttribute('aria-current', 'true');

  await chats.last().click();
  await expect(chats.last()).toHaveAttribute('aria-current', 'true');
  // The older chat has no messages, so no thread may show, least of all the one still being
  // answered.
  await expect(thread).toHaveCount(0);
  await chats.first().click();
  await expect(thread).toContainText('浮力和深度有关吗');
  // The answer is still held back, so it has to count as running after the return.
  await expect(stop).toBeVisible();
  // Lets the held message through, and the answer can end in the chat that is open now.
  answered.resolve();
  await expect(send).toBeVisible();
  await expect(thread).toContainText('排开的体积没有变');
});

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

  test('mistake 29 is corrected where it stands, over what another window has corrected', async ({
    page,
  }) => {
    // Nine repeated sentences make each card tall, so 30 of them reach far below the screen. The
    // spaces around the number keep question 1 from matching 11 or 21.
    const question = (number: number) => `第 ${number} 题：${'把每一步都写清楚。'.repeat(9)}`;
    const items = await openWrongbook(
      page,
      Array.from({ length: 30 }, (_, place) => ({
        question: question(place + 1),
        answer: '旧答案',
        tags: ['旧'],
        knowledge_points: ['点'],
      })),
    );
    const first = card(page, question(1));
    await expect(first).toBeInViewport();
    const last = card(page, question(29));
    const scroller = page.locator('.tn-page-scroll');
    // Scrolls on by 600 pixels until the card shows. The short timeout keeps each try brief, and
    // `toPass` repeats the whole block.
    await expect(async () => {
      await scroller.evaluate((area) => area.scrollBy(0, 600));
      await expect(last).toBeVisible({ timeout: 200 });
    }).toPass();
    await last.getByRole('button', { name: '编辑' }).click();
    const field = page.getByLabel('题目', { exact: true });
    await expect(field).toBeInViewport();
    await field.fill('改过的题目');
    await expect(page.getByRole('button', { name: '导出 PDF' })).toBeHidden();

    // Out of sight, away and loaded anew: the words are still there.
    await scroller.evaluate((area) => area.scrollTo(0, 0));
    await expect(first).toBeInViewport();
    // Opening the editor has put `edit=` into the address as a history entry, so Back closes it
    // and Forward opens it again.
    await page.goBack();
    await expect(page).not.toHaveURL(/edit=/);
    await expect(first).toBeVisible();
    await page.goForward();
    await page.reload();
    await expect(field).toHaveValue('改过的题目');
    await expect(field).toBeInViewport();

    // The list counts from zero, so index 28 is mistake 29. This request plays the other window
    // and changes the answer while the form still holds the old one.
    const { id, data } = (await items())[28];
    const corrected = { data: { ...data, answer: '新答案', correct_answer: '新答案' } };
    await page.request.put(`${API}item/${id}`, { data: corrected });
    await page.getByRole('button', { name: '保存修改' }).click();
    await expect(field).toBeHidden();
    // Saving may write only what was changed in this form: the question comes from here, the
    // answer from the other window, and the tags stay.
    expect((await items())[28].data).toMatchObject({
      question: '改过的题目',
      answer: '新答案',
      tags: ['旧'],
    });
  });

  test('a photo that is taken with the phone turned is read like any other', async ({ page }) => {
    await signInNewcomer(page);
    await page.goto('/mobile/wrongbook-capture');
    const opened = page.waitForEvent('filechooser');
    await page.getByRole('button', { name: '拍照' }).click();
    const camera = await opened;
    // Turning the phone while the file chooser is open swaps the layout. The chosen picture must
    // still be read, although the page around its input has changed.
    await page.setViewportSize({ width: 844, height: 390 });
    await expect(page.locator('.tn-desktop-mode')).toBeAttached();
    const reading = page.waitForRequest('**/extract/image/*');
    // The path is relative to the directory in which the tests are started.
    await camera.setFiles('public/static/tarnis-mark.png');
    await reading;
  });

  test('a teacher opens the student at the foot of a list, and comes back there', async ({
    page,
  }) => {
    const teacher = { person: 'teacher@tarnis.local' };
    await page.request.post('/tarnis/control/sign-in', { data: teacher });
    await page.goto('/teaching/wrongbook?class=yunshan-8-3');
    const name = '程朗';
    const last = page.getByRole('button', { name });
    await last.scrollIntoViewIfNeeded();
    await last.click();
    await expect(page.getByRole('heading', { level: 1, name })).toBeInViewport();
    await page.getByRole('button', { name: '返回' }).click();
    // Being in the viewport is stricter than being visible: the list has to return to its old
    // scroll position.
    await expect(last).toBeInViewport();
  });

  test('an archived chat takes the whole page, and Back leads to the others', async ({ page }) => {
    await openWrongbook(page, []);
    await page.getByRole('tab', { name: '更多' }).click();
    await page.getByRole('tab', { name: '对话' }).click();
    await page.getByRole('button', { name: '开始 AI 对话' }).click();
    const { ask, thread } = chatOn(page);
    await ask('浮力和深度有关吗');
    await expect(thread).toContainText('排开的体积没有变');
    // On this screen the chat hides the list, so Back comes before choosing from it.
    await page.getByRole('button', { name: '返回' }).click();
    await page
      .getByRole('tabpanel')
      .getByRole('button', { name: /浮力|期末/ })
      .click();
    await expect(thread).toContainText('浮力和深度有关吗');
    // The chat lies above none of the page's own bars.
    await page.getByRole('navigation').getByRole('link', { name: '学习', exact: true }).click();
    // The click only succeeds if nothing covers the link, so a chat lying over the bar would fail
    // before this check.
    await expect(page).not.toHaveURL(/wrongbook/);
  });
});
