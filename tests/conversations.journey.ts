/*
 * Follows chats through the sidebar, the search and the phone layout: filing, pinning, renaming,
 * deleting, archiving and finding them again. Chats and folders are mostly made over HTTP after
 * signing in and before the page is opened, so they are there when it loads. Steps that depend on
 * pointer timing are repeated as a whole until they succeed. Races are forced by holding requests,
 * stretching a timer or blocking the page's thread.
 */
import { expect, test, type Locator, type Page } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

const API = '/tarnis/platform/v2';
const sidebar = (page: Page) => page.getByRole('navigation', { name: '主导航' });
const section = (page: Page, name: string) => sidebar(page).getByRole('region', { name });

/**
 * Needs at least one title, because the first one tells when the sidebar is filled.
 */
async function enterWith(page: Page, ...titles: string[]) {
  await signInNewcomer(page);
  // One after another, so the chats are created in the order of their titles.
  for (const title of titles)
    await page.request.post(`${API}/conversations/new`, { data: { chat: { title } } });
  await page.request.post(`${API}/collections/`, { data: { name: '期末复习' } });
  await page.goto('/');
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await expect(sidebar(page).getByRole('link', { name: titles[0] })).toBeVisible();
}

/**
 * The list may still move or be drawn anew, so the pointer comes again until the menu is there. One that a busy
 * machine opens late would be closed by another press.
 */
async function openMenu(page: Page, title: string) {
  // If one list item encloses another, both contain the title. The inner one comes later in the
  // document, so the last match is the chat itself.
  const chat = sidebar(page).getByRole('listitem').filter({ hasText: title }).last();
  await expect(async () => {
    // isVisible answers at once without waiting, so each new attempt first sees whether an earlier
    // click has worked after all.
    if (await page.getByRole('menu').isVisible()) return;
    // Leaves the item first, so that the hover is a fresh entry. The short time limits end a stuck
    // attempt early enough for another.
    await page.mouse.move(0, 0);
    await chat.hover({ timeout: 2000 });
    await chat.getByRole('button', { name: '对话菜单' }).click({ timeout: 2000 });
  }).toPass();
}

/**
 * Works on raw coordinates: both elements must be drawn, or boundingBox gives null, and within the
 * window, since the mouse does not scroll to them.
 */
async function drag(page: Page, from: Locator, to: Locator) {
  const start = (await from.boundingBox())!;
  const end = (await to.boundingBox())!;
  await page.mouse.move(start.x + 9, start.y + 9);
  await page.mouse.down();
  // A short move first, 10 pixels right and 18 up in small steps, so that a drag is recognised
  // before the pointer travels to the target.
  await page.mouse.move(start.x + 19, start.y - 9, { steps: 4 });
  await page.mouse.move(end.x + 9, end.y + 9, { steps: 4 });
  await page.mouse.up();
}

test('chats are filed by hand and by keyboard, and come from a file', async ({ page }) => {
  await enterWith(page, '浮力', '勾股定理');
  const folders = section(page, '文件夹');
  await folders.getByRole('button', { name: '文件夹', exact: true }).click();
  await expect(async () => {
    const chat = sidebar(page).getByRole('link', { name: '浮力' });
    // The coordinates count from the window's edge, so the chat has to be scrolled into it before
    // it is measured.
    await chat.scrollIntoViewIfNeeded();
    await drag(page, chat, folders.getByText('期末复习'));
    await expect(folders.getByRole('link', { name: '浮力' })).toBeVisible({ timeout: 3000 });
  }).toPass();

  await sidebar(page).getByRole('link', { name: '勾股定理' }).focus();
  // Past the button that files it in the wrongbook.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  // press focuses the item before it sends the key, and the arrow opens the submenu with the
  // folders.
  await page.getByRole('menuitem', { name: '移动到文件夹' }).press('ArrowRight');
  await page.getByRole('menuitem', { name: '期末复习' }).press('Enter');
  await expect(folders.getByRole('link', { name: '勾股定理' })).toBeVisible();

  await openMenu(page, '浮力');
  await page.getByRole('menuitem', { name: '置顶' }).click();
  const pinned = section(page, '置顶');
  // A list of texts checks number and order as well: exactly one pinned chat.
  await expect(pinned.getByRole('link')).toHaveText(['浮力']);

  // A DataTransfer can exist only inside the page, so it is built there and passed on by its
  // handle.
  const file = await page.evaluateHandle(() => {
    const messages = [{ role: '用户', content: '你好' }];
    const chats = [{ title: '带回来的', messages }];
    const text = JSON.stringify({ format: 'tarnis-chat-export', version: 1, chats });
    const data = new DataTransfer();
    data.items.add(new File([text], 'chats.json', { type: 'application/json' }));
    return data;
  });
  // Both events carry the same data, as in a real drag that first hovers over the section and then
  // lets go.
  await pinned.dispatchEvent('dragover', { dataTransfer: file });
  await pinned.dispatchEvent('drop', { dataTransfer: file });
  // The imported chat is pinned, because it was dropped on this section, and stands before the
  // older one.
  await expect(pinned.getByRole('link')).toHaveText(['带回来的', '浮力']);
});

test('a double click renames a chat, though the first of its clicks opens it', async ({ page }) => {
  await enterWith(page, '浮力');
  const title = page.getByRole('textbox', { name: '标题' });
  const chat = sidebar(page).getByRole('link', { name: '浮力' });
  const open = page.getByRole('button', { name: '展开侧边栏' });
  // A busy machine may take the second click for another one. Each attempt changes the page.
  await expect(async () => {
    // Starts over from the home page, since the first click of a failed attempt may have opened
    // the chat.
    await page.goto('/');
    // The sidebar may be closed or already open, so either sign will do. The wait is needed
    // because isVisible below does not wait itself.
    await open.or(chat).first().waitFor({ timeout: 10_000 });
    if (await open.isVisible()) await open.click();
    await chat.dblclick({ delay: 60, timeout: 3000 });
    await expect(title).toBeVisible({ timeout: 3000 });
  }).toPass();
  await title.fill('浮力和密度');
  await page.keyboard.press('Enter');
  await expect(sidebar(page).getByRole('link', { name: '浮力和密度' })).toBeVisible();
});

test('of two deletions the first is undone: one chat goes, in one request', async ({ page }) => {
  // Five seconds to undo are few for a busy machine.
  await page.addInitScript(() => {
    // Runs before the page's own scripts on each load, so it has to be set before enterWith opens
    // the page. Only a delay of exactly 5000 becomes 15,000; a delay of 300 stays 300.
    const wait = window.setTimeout;
    const longer = (act: TimerHandler, time?: number) => wait(act, time === 5000 ? 15_000 : time);
    window.setTimeout = longer as typeof setTimeout;
  });
  await enterWith(page, '浮力', '勾股定理', '光合作用');
  const deleted: string[] = [];
  // Collects the deletions the page itself sends. Hiding a chat from the list does not yet mean
  // that it is deleted.
  page.on('request', (request) => request.method() === 'DELETE' && deleted.push(request.url()));
  for (const title of ['浮力', '勾股定理']) {
    await openMenu(page, title);
    await page.getByRole('menuitem', { name: '删除' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click();
    await expect(sidebar(page).getByRole('link', { name: title })).toBeHidden();
  }
  // Two notices can be undone by now, and the last button in the document belongs to the chat
  // deleted first, as the next line confirms.
  await page.getByRole('button', { name: '撤销' }).last().click();
  await expect(sidebar(page).getByRole('link', { name: '浮力' })).toBeVisible();
  // The limit has to exceed the stretched 15 seconds, after which the second deletion is sent.
  await expect.poll(() => deleted.length, { timeout: 30_000 }).toBe(1);
  await page.reload();
  await expect(sidebar(page).getByRole('link', { name: '浮力' })).toBeVisible();
  await expect(sidebar(page).getByRole('link', { name: '勾股定理' })).toBeHidden();
  // Counted again, because leaving the page could have sent the undone deletion as well, or the
  // other one twice.
  expect(deleted).toHaveLength(1);
});

test('a search typed on shows what was asked last, however late the first answer is', async ({
  page,
}) => {
  await enterWith(page, '浮力', '勾股定理');
  let release = () => {};
  // The pattern is the encoded form of 浮, so only the first search is held and the one for 勾股
  // passes.
  await page.route(/search\?text=%E6%B5%AE/, async (route) => {
    await new Promise<void>((resolve) => (release = resolve));
    await route.continue();
  });
  await page.keyboard.press('Control+k');
  const dialog = page.getByRole('dialog', { name: '搜索' });
  // Set before typing, so that the request cannot slip by.
  const first = page.waitForRequest(/search\?text=%E6%B5%AE/);
  await dialog.getByRole('combobox').fill('浮');
  // The second search may be typed only when the first has really left, or there would be no late
  // answer to test.
  await first;
  await dialog.getByRole('combobox').fill('勾股');
  // Leaves out the other options of the dialog and would let 浮力 show up if the late answer won.
  const found = dialog.getByRole('option').filter({ hasText: /浮力|勾股定理/ });
  await expect(found).toHaveText([/勾股定理/]);
  release();
  // Nothing should change, so there is nothing to wait for but time, in which the late answer
  // could do its harm.
  await page.waitForTimeout(500);
  await expect(found).toHaveText([/勾股定理/]);
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(/\/dialogue\//);
  await expect(dialog).toBeHidden();
});

/** A chat with one question, on screen. */
async function openAsked(page: Page, title: string) {
  // A history is a map of messages by id, with currentId naming the latest one. A single question
  // has neither parent nor children.
  const asked = { id: 'q', parentId: null, childrenIds: [], role: 'user', content: `讲讲${title}` };
  const history = { messages: { q: asked }, currentId: 'q' };
  const chat = { title, history };
  const stored = await page.request.post(`${API}/conversations/new`, { data: { chat } });
  // The address is built from the id the server gave the chat, so somebody must already be signed
  // in.
  await page.goto(`/dialogue/${(await stored.json()).id}`);
  await expect(page.getByText(asked.content)).toBeVisible();
}

test('the search is closed on the way from a chat to an action, and the page stays', async ({
  page,
}) => {
  await signInNewcomer(page);
  await openAsked(page, '浮力');
  await page.keyboard.press('Control+k');
  const dialog = page.getByRole('dialog', { name: '搜索' });
  await dialog.getByRole('option', { name: '浮力' }).hover();
  // Resting on a chat shows its messages in the dialog, which is the state the pointer then moves
  // away from.
  await expect(dialog.getByText('讲讲浮力')).toBeVisible();
  await dialog
    .getByRole('option')
    .first()
    .evaluate(async (action) => {
      // All of this happens in one go inside the page. The pointer reaches the action and Escape
      // follows after a single microtask, before the browser can draw or run a timer. The loop
      // then blocks the thread for 100 milliseconds, so what is left over comes after the closing.
      action.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
      await Promise.resolve();
      const escape = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
      document.activeElement!.dispatchEvent(escape);
      // A slow computer comes to the rest only now.
      for (const end = performance.now() + 100; performance.now() < end;);
    });
  await expect(dialog).toBeHidden();
  // The question is looked for in the conversation itself, since the dialog showed the same words.
  await expect(page.getByRole('log').getByText('讲讲浮力')).toBeVisible();
});

test('on a phone a chat goes into a folder, is found there, and comes out again', async ({
  page,
}) => {
  // Set before the first load, so that the page starts in its narrow layout.
  await page.setViewportSize({ width: 390, height: 844 });
  await signInNewcomer(page);
  await page.request.post(`${API}/collections/`, { data: { name: '期末复习' } });
  await openAsked(page, '浮力');
  const history = page.getByRole('dialog', { name: '对话历史' });
  const folder = history.getByRole('button', { name: '期末复习' });
  const chat = history.getByRole('link', { name: '浮力' });
  // Starts with the chat on screen and the history closed, and ends with the history open.
  const move = async (where: string) => {
    await page.getByRole('button', { name: '对话菜单' }).click();
    await page.getByRole('menuitem', { name: '移动到文件夹' }).click();
    await page.getByRole('menuitem', { name: where }).click();
    // Menu and submenu must both be gone, or they could catch the press that opens the history.
    await expect(page.getByRole('menu')).toHaveCount(0);
    await page.getByRole('button', { name: '对话历史' }).click();
  };

  await move('期末复习');
  await expect(folder).toHaveAttribute('aria-expanded', 'true');
  await chat.click();
  await expect(history).toBeHidden();

  await move('移出文件夹');
  // Folds the folder first: a chat that is still visible then must stand outside it.
  await folder.click();
  await expect(folder).toHaveAttribute('aria-expanded', 'false');
  await expect(chat).toBeVisible();
});

test('an archived chat says so, and who asks on in it has it back in the list', async ({
  page,
}) => {
  await signInNewcomer(page);
  await openAsked(page, '浮力');
  await page.getByRole('button', { name: '对话菜单' }).click();
  await page.getByRole('menuitem', { name: '归档' }).click();
  // Archiving leaves the chat for the home page, so the chat has to be found through the search.
  await expect(page).toHaveURL('/');

  await page.getByRole('button', { name: '搜索' }).first().click();
  await page.getByRole('combobox').fill('archived:true');
  await page.getByRole('option', { name: '浮力' }).click();
  await expect(page.getByText('这段对话已归档')).toBeVisible();
  await page.getByRole('button', { name: '对话菜单' }).click();
  await expect(page.getByRole('menuitem', { name: '取消归档' })).toBeVisible();
  // Closes the menu, which was opened only to read its entry, before the next question is typed.
  await page.keyboard.press('Escape');

  await chatOn(page).ask('那铁呢？');
  await expect(page.getByText('这段对话已归档')).toBeHidden();
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await expect(sidebar(page).getByRole('link', { name: '浮力' })).toBeVisible();
});
