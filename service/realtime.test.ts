/*
 * Checks over real socket connections who receives an event and whose usage counts. Events are set
 * off through control routes, which are called without a session.
 */
import { expect, test } from 'vitest';
import { startService } from './testService.ts';

const service = await startService();
const control = (path: string, body: object) =>
  service.as('').read('POST', `/tarnis/control/${path}`, body);

test('events reach their person, over a connection that comes back until the session ends', async () => {
  const [token, other] = [await service.signIn('student'), await service.signIn('teacher')];
  const [socket, stranger] = [await service.connect(token), await service.connect(other)];
  const received: unknown[] = [];
  stranger.on('tarnis:conversation', (event) => received.push(event));
  const send = () => control('event', { person: 'student', payload: { chat_id: 'c' } });
  // Listens for one event only, and has to be called before `send`, or a quick event could be
  // missed. That is why it stands first in each pair.
  const arrives = () => new Promise((resolve) => socket.once('tarnis:conversation', resolve));

  await Promise.all([arrives(), send()]);

  const back = new Promise<void>((resolve) => socket.once('connect', resolve));
  await control('drop-sockets', { person: 'student' });
  await back;
  await Promise.all([arrives(), send()]);

  const gone = new Promise((resolve) => socket.once('disconnect', resolve));
  await service.as(token).read('DELETE', '/identity/session');
  // With this reason a Socket.IO client doesn't connect again by itself, unlike after the dropped
  // connection above.
  expect(await gone).toBe('io server disconnect');
  expect(received).toEqual([]);
});

test('a connection without a session has nothing to say to others', async () => {
  const [somebody, nobody] = [
    await service.connect(await service.signIn('student')),
    await service.connect(''),
  ];
  nobody.emit('tarnis:usage', { model: 'Read my page' });
  somebody.emit('tarnis:usage', { model: 'tarnis-max' });
  const models = async () =>
    (await service.as('').read<{ model_ids: string[] }>('GET', '/tarnis/system/v1/presence'))
      .model_ids;
  // An emitted event gets no confirmation here, so the list is asked for repeatedly until the
  // model appears.
  await expect.poll(models).toContain('tarnis-max');
  expect(await models()).not.toContain('Read my page');
});
