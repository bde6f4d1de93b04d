/*
 * Lets signed-in people use ids that belong to somebody else and checks that they learn, reach and
 * change nothing by it, then checks who may create models, libraries and API keys, and when a key
 * stops working. The tokens owner and stranger open sockets, while student and teacher send
 * requests with those same tokens. The tests run against one service and leave chats, models and
 * changed roles behind, so a new test cannot count on a fresh state.
 */
import { expect, test } from 'vitest';
import { CHAT, startService } from './testService.ts';

// Whoever has come to know an id of somebody else gains nothing by it.

const service = await startService();
const [owner, stranger] = [await service.signIn('student'), await service.signIn('teacher')];
const [student, teacher] = [service.as(owner), service.as(stranger)];
const answer = { a: { id: 'a', role: 'assistant', content: 'Nobody else reads this' } };
const chat = { title: 'Private', history: { messages: answer } };

test('a question in the chat of another tells nothing of it', async () => {
  const { id } = await student.read('POST', '/conversations/new', { chat });
  const socket = await service.connect(stranger);
  const heard: string[] = [];
  socket.on('tarnis:conversation', (event) => heard.push(JSON.stringify(event)));

  const messages = [
    { role: 'user', content: 'Go on' },
    { role: 'assistant', content: '' },
  ];
  // The chat and the message are the student's, but the session is the teacher's own socket, where
  // anything given away would arrive.
  const target = { chat_id: id, id: 'a', session_id: socket.id, stream: true };
  await teacher.read('POST', CHAT, { model: 'Tarnis-Max-v1', messages, ...target });

  // Without waiting for the end, the next check could pass because nothing had arrived yet.
  await expect.poll(() => heard.join()).toContain('"done":true');
  expect(heard.join()).not.toMatch(/Private|Nobody else/);
  socket.close();
});

test('a model asks nobody but the person who asked it', async () => {
  const socket = await service.connect(owner);
  const asked: unknown[] = [];
  // push returns the new length, so a question that did come would be recorded and answered at
  // once.
  socket.on('tarnis:conversation', (event, reply) => reply(asked.push(event)));
  const messages = [{ role: 'user', content: 'ask me first' }];
  // The teacher sends this request with the session id of the student's socket.
  const question = { model: 'Tarnis-Max-v1', messages, session_id: socket.id };
  await teacher.read('POST', CHAT, question);
  expect(asked).toEqual([]);
  socket.close();
});

test('a message id cannot reach what all records share', async () => {
  const socket = await service.connect(owner);
  // Listens before the message is sent, so the final event cannot be missed.
  const done = new Promise((resolve) =>
    socket.on('tarnis:conversation', ({ data }) => data.data?.done && resolve(data)),
  );
  const { id } = await student.read('POST', '/conversations/new', { chat });
  const messages = [{ role: 'user', content: 'Hello' }];
  // Used as a key on a plain object, __proto__ leads to Object.prototype. Content written there
  // would appear on objects everywhere, which is why a new empty one is examined at the end.
  const target = { chat_id: id, id: '__proto__', session_id: socket.id, stream: true };
  await student.read('POST', CHAT, { model: 'Tarnis-Max-v1', messages, ...target });
  await done;
  expect({}).not.toHaveProperty('content');
  socket.close();
});

test('a file is not opened by a shared chat of somebody else that names it', async () => {
  const form = new FormData();
  form.set('file', new File(['Diary'], 'diary.txt'));
  const file = await student.read('POST', '/resources/?process=false', form);
  // The title names the file and the chat is shared, but by the teacher, who does not own the
  // file.
  const { id } = await teacher.read('POST', '/conversations/new', { chat: { title: file.id } });
  await teacher.read('POST', `/conversations/${id}/share`);
  expect((await teacher.send('GET', `/resources/${file.id}/content`)).status).toBe(404);
});

test('nobody but administrators describes the models of the house', async () => {
  const model = { id: 'Tarnis-Max-v1', name: 'Mine', base_model_id: 'Tarnis-Standard-v1' };
  // The id is already that of a model of the house, so a student gets a conflict where an
  // administrator may go on.
  expect((await student.send('POST', '/assistants/create', model)).status).toBe(409);
  const admin = service.as(await service.signIn('admin'));
  expect((await admin.send('POST', '/assistants/create', model)).status).toBe(200);
});

test('what a student builds is private, and publishing takes the right to', async () => {
  const model = { id: 'tutor', name: 'Tutor', base_model_id: 'Tarnis-Max-v1' };
  // As a rule, null opens something to everybody, while the empty object expected below keeps it
  // private.
  const everybody = { access_control: null };
  const classmate = { access_control: { read: { user_ids: ['newcomer'] } } };
  for (const [path, form] of [
    ['/assistants/create', model],
    ['/library/create', { name: 'Notes' }],
  ] as const) {
    // Both rules are refused on both paths, even the one that names a single classmate. The same
    // form without a rule is accepted.
    for (const rule of [everybody, classmate]) {
      expect((await student.send('POST', path, { ...form, ...rule })).status).toBe(403);
    }
    expect(await student.read('POST', path, form)).toMatchObject({ access_control: {} });
  }
  expect((await teacher.send('GET', '/assistants/model?id=tutor')).status).toBe(404);
  // The teacher has the right that the student lacks, so the same null is taken and kept.
  expect(
    await teacher.read('POST', '/library/create', { name: 'Unit 3', ...everybody }),
  ).toMatchObject(everybody);
});

test('only whose rights say so gets an API key, which ends with a reset of the password', async () => {
  expect((await student.send('POST', '/identity/personal-token')).status).toBe(403);
  const admin = service.as(await service.signIn('admin'));
  const email = 'teacher@tarnis.local';
  const { id } = service.platform.people.find({ email })!;
  const new_password = 'Another2026';
  // The password is reset once by an administrator and once by its owner with a code sent by mail;
  // either way has to end the key.
  const resets = [
    () => admin.read('POST', `/people/${id}/update`, { password: new_password }),
    async () => {
      await service.as('').read('POST', '/identity/verification/send', { email, purpose: 'reset' });
      const code = await service.codeFor(email);
      const form = { email, code, new_password };
      await service.as('').read('POST', '/identity/verification/reset-password', form);
    },
  ];
  for (const reset of resets) {
    const session = service.as(await service.signIn(email));
    const { api_key } = await session.read<{ api_key: string }>('POST', '/identity/personal-token');
    const works = async () => (await service.as(api_key).send('GET', '/identity/me')).status;
    // Signing out first separates the key from the session: the 200 shows that the key works
    // alone, and the 401 after it is due to the reset.
    await session.read('DELETE', '/identity/session');
    expect(await works()).toBe(200);
    await reset();
    expect(await works()).toBe(401);
  }
});

test('the API key of an administrator opens nothing once they are none', async () => {
  const { people } = service.platform;
  people.change('parent', { role: 'admin' });
  const session = service.as(await service.signIn('parent'));
  const { api_key } = await session.read<{ api_key: string }>('POST', '/identity/personal-token');
  const works = async () => (await service.as(api_key).send('GET', '/identity/me')).status;
  expect(await works()).toBe(200);
  // Between the two answers only the role changes, directly in the store, so the refusal cannot
  // come from a new password or a deleted key.
  people.change('parent', { role: 'user' });
  expect(await works()).toBe(401);
});
