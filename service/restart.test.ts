/*
 * Runs the service on folders under one temporary directory, often closing and reopening it, to
 * check what its database keeps and when a start, a write or a reset has to be refused. A folder
 * admits one service at a time, so a test closes the first before it opens the next on the same
 * data. Refused starts and the reset tool run as child processes, whose exit status tells the
 * outcome.
 */
import { spawnSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll, expect, test, vi } from 'vitest';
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
  // The key must not stand in the file as plain text, although the restarted service has to give
  // the same key back below.
  expect(readFileSync(join(data, 'tarnis.db')).includes(String(api_key))).toBe(false);

  // The old token is used without signing in again, which shows that the session was kept.
  const after = (await startService({ data })).as(token);
  expect(await after.read('GET', `/conversations/${chat.id}`)).toMatchObject({ title: 'Kept' });
  expect(await (await after.send('GET', `/resources/${file.id}/content`)).text()).toBe('Notes');
  expect(await after.read('GET', '/people/user/settings')).toEqual({ ui: { textScale: 1.2 } });
  expect(await after.read('GET', '/identity/personal-token')).toEqual({ api_key });
});

test('a full disk lets people read, and says so when they write; a folder has one service', async () => {
  const folder = join(data, 'full');
  const service = await startService({ data: folder });
  await expect(startService({ data: folder })).rejects.toThrow(/locked/);
  const student = service.as(await service.signIn('student'));
  const { database } = service.platform.store;
  // SQLite does not set this limit below the present size, so 1 means that the file cannot grow.
  // Reading goes on, and a write that needs a new page fails.
  database.exec('PRAGMA max_page_count = 1');
  vi.spyOn(console, 'error').mockImplementation(() => {});

  const [chat] = await student.read<{ id: string }[]>('GET', '/conversations/');
  await student.read('GET', `/conversations/${chat.id}`);
  const long = { ui: { note: 'x'.repeat(1e6) } };
  const response = await student.send('POST', '/people/user/settings/update', long);
  expect([response.status, (await response.json()).detail]).toEqual([
    507,
    expect.stringContaining('磁盘已满'),
  ]);

  const { notices } = service.platform;
  const [notice] = notices.all();
  // The loop has no end of its own; the error thrown by put ends it. By then the room left inside
  // existing pages is used up too, and the summary must still be readable.
  const fill = () => {
    for (let id = 0; ; id++) notices.put({ ...notice, id: `filler ${id}`, owner: 'nobody' });
  };
  expect(fill).toThrow(/full/);
  await student.read('GET', '/notifications/summary');
});

test('the data of a newer release is refused in words, and stays as it is', () => {
  const folder = join(data, 'newer');
  mkdirSync(folder);
  const newer = new DatabaseSync(join(folder, 'tarnis.db'));
  newer.exec('PRAGMA user_version = 99');
  const { status, stderr } = spawnSync(process.execPath, ['service/main.ts'], {
    env: { ...process.env, TARNIS_DATA: folder, PORT: '0' },
  });
  expect([status, `${stderr}`]).toEqual([1, expect.stringContaining('newer release of Tarnis')]);
  // An empty schema shows that the refused start created no table.
  expect(newer.prepare('SELECT * FROM sqlite_schema').all()).toEqual([]);
  newer.close();
});

test('under a name for others nobody is served while the published password opens an account', () => {
  // The list of hosts has spaces and an empty entry after its comma, and School.lan in it must
  // still count as a name for others.
  const { status, stdout, stderr } = spawnSync(process.execPath, ['service/main.ts'], {
    env: {
      ...process.env,
      PORT: '0',
      TARNIS_DATA: ':memory:',
      TARNIS_HOSTS: ' School.lan, ',
      TARNIS_CONTROL: '1',
    },
  });
  const told = expect.stringContaining('with TARNIS_DEMO_PASSWORD');
  expect([status, `${stdout}`, `${stderr}`]).toEqual([1, '', told]);
});

test('a reset deletes what was stored, but nothing that a service is using, and no back-up', async () => {
  const folder = join(data, 'reset');
  const reset = () =>
    spawnSync(process.execPath, ['tools/reset.ts'], {
      env: { ...process.env, TARNIS_DATA: folder },
    }).status;
  const own = join(folder, 'dev-5173');
  const service = await startService({ data: own });
  // The running service sits in a subfolder, so the reset has to notice it there, exit with 1 and
  // leave its database in place.
  expect([reset(), existsSync(join(own, 'tarnis.db'))]).toEqual([1, true]);
  await service.close();
  await (await startService({ data: folder })).close();
  // One back-up differs in the name of the file, the other in the name of its folder.
  const copies = ['tarnis.db.copy', join('dev-5173-copy', 'tarnis.db')];
  mkdirSync(join(folder, 'dev-5173-copy'));
  for (const copy of copies) copyFileSync(join(folder, 'tarnis.db'), join(folder, copy));
  expect([reset(), copies.filter((copy) => existsSync(join(folder, copy)))]).toEqual([0, copies]);
  // What is left is the copied file and the copied folder; dev-5173 itself is gone.
  expect(readdirSync(folder)).toHaveLength(2);
  rmSync(folder, { recursive: true });
  // A folder that does not exist is no failure, and the reset does not create it.
  expect([reset(), existsSync(folder)]).toEqual([0, false]);
});

test('a transaction that nobody ends keeps nothing that people were told is saved', async () => {
  const folder = join(data, 'stray');
  // The search, too, would come across it.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const service = await startService({ data: folder });
  const student = service.as(await service.signIn('student'));
  const save = (title: string) => student.send('POST', '/conversations/new', { chat: { title } });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Opens a transaction on the service's own connection and leaves it open. The first save after
  // it must fail openly with a 500, and the second must really be stored.
  service.platform.store.database.exec('BEGIN');
  expect((await save('Refused')).status).toBe(500);
  expect(console.error).toHaveBeenCalled();
  const { id } = await (await save('Kept')).json();
  vi.useRealTimers();
  await service.close();

  // Only a new service can prove that: the old connection would also read back rows that were
  // never committed.
  const after = await startService({ data: folder });
  expect(after.platform.chats.get(id)).toMatchObject({ title: 'Kept' });
});
