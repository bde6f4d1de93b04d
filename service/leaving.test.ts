import { expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { startService } from './testService.ts';

const service = await startService();
const { platform } = service;

/** All that the database holds, as text. */
function everything() {
  const tables = platform.store.database
    .prepare("select name from sqlite_schema where type = 'table'")
    .all()
    .map(({ name }) => String(name));
  return JSON.stringify(
    tables.map((name) => platform.store.database.prepare(`select * from "${name}"`).all()),
    (_, value) => (value instanceof Uint8Array ? Buffer.from(value).toString() : value),
  );
}

test('a deleted account leaves nothing behind, and one that could not be deleted has lost nothing', async () => {
  const session = await service
    .as('')
    .read<{ session_ticket: string; account: { id: string } }>('POST', '/tarnis/control/newcomer');
  const { id } = session.account;
  const me = service.as(session.session_ticket);
  const { id: chat } = await me.read<Json>('POST', '/conversations/new', {
    chat: { title: '只有我知道' },
  });
  await me.read('POST', `/conversations/${String(chat)}/share`);
  const file = new FormData();
  file.append('file', new File(['只有我知道'], 'notes.txt', { type: 'text/plain' }));
  await me.read('POST', '/resources/', file);
  platform.memberships.put({
    id: 'm1',
    school_id: 's1',
    class_id: null,
    user_id: id,
    role: 'staff',
    status: 'active',
  });
  await me.read('POST', '/identity/personal-token');

  const leave = () => me.send('POST', '/people/me/deletion', { confirmation: 'DELETE' });
  const before = everything();
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  vi.spyOn(platform.people, 'delete').mockImplementationOnce(() => {
    throw new Error('The disk is full');
  });
  expect((await leave()).status).toBe(500);
  expect(everything()).toBe(before);
  expect(await me.read('GET', `/conversations/${String(chat)}`)).toMatchObject({ id: chat });

  expect(await (await leave()).json()).toEqual({ success: true, identity_revoked: true });
  expect((await me.send('GET', '/identity/me')).status).toBe(401);
  expect(everything()).not.toContain(id);
  expect(everything()).not.toContain('只有我知道');
});

test('the last administrator stays', async () => {
  const admin = service.as(await service.signIn('admin'));
  const preflight = await admin.read('GET', '/people/me/deletion');
  expect(preflight).toMatchObject({ allowed: false, blocked_reason: 'last_admin' });
  const form = { confirmation: 'DELETE', password: 'Tarnis2026' };
  expect((await admin.send('POST', '/people/me/deletion', form)).status).toBe(409);
});
