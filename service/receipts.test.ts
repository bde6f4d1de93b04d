/*
 * Checks over HTTP that a creating request repeated under the same idempotency key yields the
 * record made the first time. The tests sign in through one helper, which binds a person's token
 * and a key to each request. They then repeat requests at once, after a restart, after a deletion,
 * after 25 hours, after a refusal and beside an upload that stalls.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { startService } from './testService.ts';

const data = mkdtempSync(join(tmpdir(), 'tarnis-'));
afterAll(() => rmSync(data, { recursive: true }));

interface Project {
  id: string;
}

/** Creates projects under a name that the client has given them. */
const asPerson = async (service: Awaited<ReturnType<typeof startService>>, person: string) => {
  const token = await service.signIn(person);
  const named = (name: string) =>
    service.as({ Authorization: `Bearer ${token}`, 'Idempotency-Key': name });
  return {
    create: async (name: string, title = 'Waves') =>
      (await named(name).read<Project>('POST', '/portfolios/', { name: title })).id,
    named,
    projects: async () => (await named('').read<Project[]>('GET', '/portfolios/')).length,
  };
};

test('what is sent twice because its answer got lost is made once, also after a restart', async () => {
  const before = await startService({ data });
  const student = await asPerson(before, 'student');
  // Counted first, so that the later check holds however many projects the account starts with:
  // three requests under "a" must add exactly one.
  const known = await student.projects();

  // Both go out together, so the second can arrive while the first is still being worked on.
  const [id, again] = await Promise.all([student.create('a'), student.create('a')]);
  expect(again).toBe(id);
  await before.close();

  const after = await startService({ data });
  const later = await asPerson(after, 'student');
  expect(await later.create('a')).toBe(id);
  expect(await later.projects()).toBe(known + 1);

  // A new key, or the same key from another person, has to give a project of its own.
  const others = [await later.create('b'), await (await asPerson(after, 'teacher')).create('a')];
  expect(new Set([id, ...others]).size).toBe(3);

  await later.named('').read('DELETE', `/portfolios/${id}`);
  expect(await later.create('a')).not.toBe(id);

  // Only `Date` is faked: the clock jumps 25 hours ahead while real timers and sockets keep
  // running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 25 * 3_600_000 });
  expect(await later.create('b')).not.toBe(others[0]);
  vi.useRealTimers();
});

test('chats that were deleted come back when their file is imported again', async () => {
  const { named } = await asPerson(await startService(), 'student');
  const bring = () =>
    named('a').read<Project[]>('POST', '/conversations/import', { chats: [{ chat: {} }] });
  const [{ id }] = await bring();
  expect((await bring())[0].id).toBe(id);
  await named('').read('DELETE', `/conversations/${id}`);
  expect((await bring())[0].id).not.toBe(id);
});

test('an upload that broke off without a word holds up nobody who sends it again', async () => {
  const service = await startService();
  const student = await asPerson(service, 'student');
  // The raw request below needs a token of the same person, as it has to share both owner and key
  // with `create('a')`.
  const token = await service.signIn('student');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { port } = new URL(service.address);
  const half = connect(Number(port), '127.0.0.1');
  // Announces 100 bytes of body but sends 7, so the service is left waiting for the other 93.
  half.write(
    [
      'POST /tarnis/platform/v2/portfolios/ HTTP/1.1',
      `Host: localhost:${port}`,
      `Authorization: Bearer ${token}`,
      'Idempotency-Key: a',
      'Content-Length: 100',
      '',
      '{"name"',
    ].join('\r\n'),
  );
  await once(half, 'ready');
  const again = { id: '' };
  // Not awaited here: the answer may depend on timeouts that pass only when the loop below
  // advances them.
  void student.create('a').then((id) => (again.id = id));
  while (!again.id) {
    vi.advanceTimersByTime(100);
    // `setImmediate` isn't faked, so each round lets real network events through.
    await new Promise(setImmediate);
  }
  vi.useRealTimers();
  half.destroy();
});

test('what was refused may be tried again under its name', async () => {
  const student = await asPerson(await startService(), 'student');
  const sent = student.named('a');
  expect((await sent.send('POST', '/portfolios/', [])).status).toBe(400);
  expect(await student.create('a')).toBeTruthy();
});
