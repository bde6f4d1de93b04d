/*
 * Checks that two chats of one person don't mix when one is opened or answered while the other is
 * still busy. Before each test, a newcomer gets two stored chats about two rivers. Their answers
 * name different seas, so the sea on the screen tells which chat is shown. The tests then switch
 * between them through the sidebar.
 */
import { expect, test, type Page } from '@playwright/test';
import { chatOn, signInNewcomer } from './chat.ts';

/** Stores a chat with one question and its answer, and gives its id. */
async function storeChat(page: Page, title: string, content: string, model: string) {
  // The two messages point at each other by id, parent to child and back, and currentId names the
  // answer as the end of the thread.
  const question = { id: 'q', parentId: null, childrenIds: ['a'], role: 'user', content: title };
  const answer = {
    id: 'a',
    parentId: 'q',
    childrenIds: [],
    role: 'assistant',
    done: true,
    content,
  };
  const history = { messages: { q: question, a: answer }, currentId: 'a' };
  const chat = { title, models: [model], history };
  const stored = await page.request.post('/tarnis/platform/v2/conversations/new', {
    data: { chat },
  });
  return (await stored.json()).id as string;
}

let rivers: string;

test.beforeEach(async ({ page }) => {
  await signInNewcomer(page);
  // The two chats name different models, so the model button can show later which chat the page
  // has settled on.
  rivers = await storeChat(page, '长江', '长江流入东海。', 'Tarnis-Standard-v1');
  await storeChat(page, '黄河', '黄河流入渤海。', 'Tarnis-Max-v1');
  await page.goto('/');
});

async function open(page: Page, title: string) {
  await page.getByRole('button', { name: '展开侧边栏' }).click();
  await page.getByRole('link', { name: title }).click();
}

test('of two chats opened in a hurry, the last one stays, and each keeps its own words', async ({
  page,
}) => {
  const { ask, send, thread } = chatOn(page);
  const address = `**/conversations/${rivers}`;
  const slow = Promise.withResolvers<void>();
  await page.route(address, async (route) => {
    await slow.promise;
    await route.continue();
  });
  await open(page, '长江');
  await open(page, '黄河');
  await expect(thread).toContainText('渤海');

  // The listener is set before the release, and the late answer is awaited to its end. The
  // question comes after it, so it is asked when both chats have been loaded.
  const late = page.waitForResponse(address);
  slow.resolve();
  await (await late).finished();
  await ask('讲讲浮力');
  await expect(thread).toContainText('排开的体积没有变');
  await expect(send).toBeVisible();
  await expect(page).toHaveTitle(/黄河/);
  await expect(page.getByRole('button', { name: 'Tarnis Max' })).toBeVisible();

  await page.reload();
  await expect(thread).toContainText('排开的体积没有变');
  await expect(thread).toContainText('渤海');
  await open(page, '长江');
  await expect(thread).toContainText('东海');
  await expect(thread).not.toContainText('浮力');
});

test('an answer goes on in its own chat while another one is read', async ({ page }) => {
  const { ask, send, stop, thread } = chatOn(page);
  await open(page, '长江');
  await expect(thread).toContainText('东海');
  await ask('慢慢说，什么是浮力');
  await expect(thread).toContainText('浮力：');

  await open(page, '黄河');
  await expect(thread).toContainText('渤海');
  await ask('讲讲勾股定理');
  await expect(thread).toContainText('没有直角，就先作高');
  await expect(thread).not.toContainText('浮力');
  await expect(send).toBeVisible();

  await open(page, '长江');
  await expect(thread).toContainText('浮力：浸在液体里的物体');
  // There is something to stop only if the answer went on while the other chat was open.
  await stop.click();
  await expect(thread).not.toContainText('勾股');
});
