/*
 * Calls the utility routes over HTTP: formatting code, turning a conversation into a PDF and
 * downloading the database. The first two tests share one service, while the export test starts
 * its own on a data folder. Files that come back are opened and read again instead of being
 * compared byte by byte.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll, expect, test } from 'vitest';
import { textIn } from './base/fileText.ts';
import { startService } from './testService.ts';

const service = await startService();

test('code is put in order in its language, and left alone in others', async () => {
  const { read, send } = service.as(await service.signIn('student'));
  const format = async (language: string, code: string) =>
    (await read('POST', '/utilities/code/format', { code, language })).code;

  expect(await format('python', 'x = [1,2 ]')).toBe('x = [1, 2]\n');
  expect(await format('ts', 'let a:number=1')).toBe('let a: number = 1;\n');
  expect(await format('json', '{"a":1}')).toBe('{ "a": 1 }\n');
  // The request itself succeeds, as read would throw otherwise; the answer merely holds no code.
  expect(await format('ruby', 'a  = 1')).toBeUndefined();

  const broken = { code: 'def f(:', language: 'python' };
  expect((await send('POST', '/utilities/code/format', broken)).status).toBe(422);
  // The same broken code without a session gives 401 instead of 422, so the session is checked
  // before the code.
  expect((await service.as('').send('POST', '/utilities/code/format', broken)).status).toBe(401);
});

test('a conversation becomes a PDF whose Chinese can be copied out', async () => {
  const { send } = service.as(await service.signIn('student'));
  const messages = [
    { role: 'user', content: '水的化学式是什么？' },
    {
      role: 'assistant',
      content: '是 H<sub>2</sub>O。\n\n| 元素 | 个数 |\n|---|---|\n| 氢 | 10<sup>2</sup> |',
    },
  ];
  const answer = await send('POST', '/utilities/pdf', { title: '化学', messages });
  const text = await textIn('chat.pdf', '', new Uint8Array(await answer.arrayBuffer()));
  // The sub tag has to come out as the character ₂, since copied text carries no layout.
  for (const words of ['化学', '用户', '水的化学式是什么？', '是 H₂O。'])
    expect(text).toContain(words);
  // Cells must follow each other row by row; how much space lies between them is left to the
  // extraction.
  expect(text).toMatch(/元素\s+个数\s+氢\s+10²/);
});

test('administrators take everything along: each chat, and the database as it is by now', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tarnis-export-'));
  afterAll(() => rmSync(data, { recursive: true, force: true }));
  const { as, platform, signIn, close } = await startService({ data });
  const admin = as(await signIn('admin'));
  const chats = await admin.read<object[]>('GET', '/conversations/all/db');
  // Compares with the count of the whole platform, so chats of other people must be included, not
  // just the administrator's own.
  expect(chats).toHaveLength(platform.chats.count());
  expect(chats[0]).toHaveProperty('chat.history.messages');

  // Changed just before the download: a copy made from an earlier state would still hold the old
  // name.
  platform.people.change('student', { name: '刚改的名字' });
  const answer = await admin.send('GET', '/utilities/db/download');
  const file = join(data, 'copy.db');
  writeFileSync(file, new Uint8Array(await answer.arrayBuffer()));
  const copy = new DatabaseSync(file);
  const found = copy.prepare('SELECT data FROM records WHERE collection = ? AND id = ?');
  // Looks at the stored JSON text itself, which works because JSON.stringify leaves Chinese
  // characters unescaped.
  expect(found.get('people', 'student')?.data).toContain('刚改的名字');
  copy.close();
  // Closed here already, so that the service no longer uses the folder when afterAll removes it.
  await close();
});
