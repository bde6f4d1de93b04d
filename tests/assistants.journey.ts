/*
 * Plays an administrator who connects a model server, builds an assistant on it and tries the lab,
 * then a student who chats with that assistant. The model server runs inside the test process and
 * repeats the system prompt it was sent, so the final answer proves that the prompt travelled from
 * the form to the model. It must be listening before the connection is filled in, because the
 * address needs its port.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from '@playwright/test';
import { chatOn } from './chat.ts';
import { OwnService } from './ownService.ts';

/** A small model server. One of its models never says a word. */
const server = createServer(async (request, response) => {
  const text = (await request.toArray()).join('');
  // A request without a body has no model either, and gets the list of models below.
  const { model, messages = [] } = text ? JSON.parse(text) : {};
  if (request.headers.authorization !== 'Bearer sk-lab') response.writeHead(401).end('{}');
  else if (!model) response.end(JSON.stringify({ data: [{ id: 'tiny' }, { id: 'silent' }] }));
  else {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' }).flushHeaders();
    // The headers are out but the response is never ended, so the caller waits until it gives up
    // or the connections are closed.
    if (model === 'silent') return;
    const told = messages.find(({ role }: { role: string }) => role === 'system')?.content;
    const choices = [{ delta: { content: `我听说：${told}` }, finish_reason: 'stop' }];
    response.end(`data: ${JSON.stringify({ choices })}\n\ndata: [DONE]\n\n`);
  }
});

// Port 0 lets the system pick a free one, which the test reads back from the server.
test.beforeAll(() => new Promise<void>((done) => void server.listen(0, '127.0.0.1', done)));
let service: OwnService;
test.afterEach(() => service.strikeDown());
test.afterAll(() => {
  // Closing the server alone would wait for open connections, and the silent answer may still hold
  // one.
  server.closeAllConnections();
  server.close();
});

test('a connected model becomes an assistant, which answers in the chat', async ({
  page,
}, test) => {
  service = new OwnService(test.outputPath('data'));
  await service.start();
  const at = (path: string) => service.address + path;
  const signIn = (person: string) =>
    page.request.post(at('/tarnis/control/sign-in'), { data: { person } });

  await signIn('admin@tarnis.local');
  await page.goto(at('/control/settings/models'));
  await page.getByRole('button', { name: '添加连接' }).click();
  const dialog = page.getByRole('dialog');
  const { port } = server.address() as AddressInfo;
  await dialog.getByLabel('地址', { exact: true }).fill(`http://127.0.0.1:${port}/v1/`);
  await dialog.getByLabel('API 密钥').fill('wrong');
  await dialog.getByLabel('ID 前缀').fill('lab');
  await dialog.getByRole('button', { name: '保存' }).click();
  await expect(page.getByText('没有连上')).toBeVisible();
  // Only the key is typed again: after the refusal the dialog has to be open still, with address
  // and prefix kept.
  await dialog.getByLabel('API 密钥').fill('sk-lab');
  await dialog.getByRole('button', { name: '保存' }).click();
  await expect(page.getByText('lab.tiny')).toBeVisible();

  await page.goto(at('/studio/models/create'));
  await page.getByLabel('模型名称').fill('实验搭子');
  await page.getByLabel('基础模型').selectOption('tiny');
  await page.getByLabel('系统提示词').fill('先猜后做');
  await page.getByRole('button', { name: '访问权限' }).click();
  await page.getByLabel('可见范围').selectOption('public');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '保存并创建' }).click();

  await page.getByRole('button', { name: /^实验搭子/ }).click();
  await page.getByLabel('模型名称').fill('物理搭子');
  await page.getByRole('button', { name: '保存并更新' }).click();
  const row = page.getByRole('listitem').filter({ hasText: '物理搭子' });
  await row.getByRole('button', { name: '更多选项' }).click();
  await page.getByRole('menuitem', { name: '隐藏模型' }).click();
  await expect(row.getByText('已隐藏')).toBeVisible();
  await row.getByRole('button', { name: '更多选项' }).click();
  await page.getByRole('menuitem', { name: '显示模型' }).click();
  await expect(row.getByText('已隐藏')).toBeHidden();

  await page.goto(at('/lab'));
  await page.getByRole('combobox', { name: '模型' }).selectOption('silent');
  await page.getByLabel('用户消息').fill('你在吗？');
  await page.getByRole('button', { name: '运行' }).click();
  // The silent model never finishes, so the run cannot end by itself before it is cancelled.
  // Afterwards the list holds one message, the question.
  await page.getByRole('button', { name: '取消' }).click();
  await expect(page.getByRole('button', { name: '运行' })).toBeVisible();
  const messages = page.getByRole('list', { name: '对话' }).getByRole('listitem');
  await expect(messages).toHaveCount(1);
  await page.getByLabel('用户消息').fill('还在吗？');
  await page.getByRole('button', { name: '添加', exact: true }).click();
  await expect(messages).toHaveCount(2);
  // Set up before the reload, which cannot go on until a dialog raised by leaving is answered.
  page.once('dialog', (dialog) => dialog.accept());
  await page.reload();
  await expect(messages).toHaveCount(2);

  // Replaces the administrator's session, as page.request shares its cookies with the page.
  await signIn('student@tarnis.local');
  await page.goto(at('/?model=tarnis-model'));
  await chatOn(page).ask('水会结冰吗？');
  await expect(chatOn(page).thread).toContainText('我听说：先猜后做');
});
