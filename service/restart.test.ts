import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { startService } from './testService.ts';

const data = mkdtempSync(join(tmpdir(), 'tarnis-'));
afterAll(() => rmSync(data, { recursive: true }));

test('sessions, chats, files, settings and keys outlive the service', async () => {
  const before = await startService({ data });
  const token = await before.signIn('admin');
  const admin = before.as(token);
  const form = new FormData();
  form.set('file', new File(['Notes'], 'notes.md'));
  const file = await admin.read('POST', '/resources/?process=false', form);
  const chat = await admin.read('POST', '/conversations/new', { chat: { title: 'Kept' } });
  await admin.read('POST', '/people/user/settings/update', { ui: { textScale: 1.2 } });
  const { api_key } = await admin.read('POST', '/identity/personal-token');
  await before.close();
  expect(readFileSync(join(data, 'tarnis.db')).includes(String(api_key))).toBe(false);

  const after = (await startService({ data })).as(token);
  expect(await after.read('GET', `/conversations/${chat.id}`)).toMatchObject({ title: 'Kept' });
  expect(await (await after.send('GET', `/resources/${file.id}/content`)).text()).toBe('Notes');
  expect(await after.read('GET', '/people/user/settings')).toEqual({ ui: { textScale: 1.2 } });
  expect(await after.read('GET', '/identity/personal-token')).toEqual({ api_key });
});
