/*
 * Puts questions to a running service and checks the replies, the events on the socket and what
 * the stored chat holds in the end. A question without a chat gets its answer in the reply. One
 * that names a session, a chat and a message becomes a task: the reply brings just a task_id, and
 * the text follows by events and in the chat. So these tests wait for an event or poll the chat
 * before they compare. The service, the student and one socket are shared, and events are told
 * apart by their chat id.
 */
import { readFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import type { Socket } from 'socket.io-client';
import { expect, test } from 'vitest';
import type { AnswerEvent } from './answers/pieces.ts';
import type { Json } from './base/http.ts';
import { CHAT, startService } from './testService.ts';

// At this pace a slow answer lasts long enough to be stopped.
const service = await startService({ pace: 1 });
const token = await service.signIn('student');
const student = service.as(token);
const socket = await service.connect(token);

/**
 * What comes in more is spread last, so it can replace the messages made from content; some tests
 * pass an empty content for that reason.
 */
const ask = (content: string, more: Json = {}) => ({
  model: 'Tarnis-Max-v1',
  messages: [{ role: 'user', content }],
  ...more,
});

/** A stored chat with a question and an empty answer, as the page saves it before it asks. */
async function newChat() {
  // The ids matter: a question sent with id 'a' is written into the message 'a' here, and a chat
  // without such a message gets nothing.
  const messages = {
    q: { id: 'q', role: 'user', parentId: null, childrenIds: ['a'], content: '…' },
    a: { id: 'a', role: 'assistant', parentId: 'q', childrenIds: [], content: '' },
  };
  const chat = { title: 'New Chat', history: { messages, currentId: 'a' } };
  const { id } = await student.read<{ id: string }>('POST', '/conversations/new', { chat });
  // Fetches the chat anew at each call, so it can be handed to expect.poll.
  const read = async () => {
    const row = await student.read<{ title: string; chat: { history: typeof chat.history } }>(
      'GET',
      `/conversations/${id}`,
    );
    return { title: row.title, answer: row.chat.history.messages.a as Json };
  };
  return { id, read };
}

/** Collects the events of one chat until one of this type (and, for answers, the last) arrives. */
function eventsUntil(chatId: string, last: string) {
  const events: AnswerEvent[] = [];
  // Listening begins with the call, not with the await. Call it before asking, or early events are
  // missed.
  return new Promise<AnswerEvent[]>((resolve) => {
    const listen = ({ chat_id, data }: { chat_id: string; data: AnswerEvent }) => {
      if (chat_id !== chatId) return;
      // Pushed before the type is compared, so the closing event is part of the result.
      events.push(data);
      if (data.type !== last) return;
      // The socket outlives the test; without this the listener would go on collecting.
      socket.off('tarnis:conversation', listen);
      resolve(events);
    };
    socket.on('tarnis:conversation', listen);
  });
}

test('an answer whole, and the same answer streamed', async () => {
  const question = '解方程 3x + 5 = 20';
  const whole = await student.read<{ choices: { message: { content: string } }[] }>(
    'POST',
    CHAT,
    ask(question, { stream: false }),
  );
  const { content } = whole.choices[0].message;
  // 3x + 5 = 20 gives 3x = 15, so x = 5.
  expect(content).toContain('$x = 5$');
  // The playground sends a text to go on with, and no question.
  const messages = [{ role: 'assistant', content: question }];
  // These messages replace the one that ask builds, so no message with the role user is left.
  const more = await student.send('POST', CHAT, ask(question, { stream: false, messages }));
  expect(await more.text()).toContain('$x = 5$');

  const response = await student.send('POST', CHAT, ask(question, { stream: true }));
  const lines = (await response.text()).split('\n').filter((line) => line.startsWith('data: '));
  // Taken off before the parsing below, since [DONE] is not JSON. Each other line loses the six
  // characters of its prefix.
  expect(lines.pop()).toBe('data: [DONE]');
  const chunks = lines.map((line) => JSON.parse(line.slice(6)));
  // A chunk may come without choices or without text and then counts as empty. Joined, the rest
  // must equal the unstreamed answer to the letter.
  expect(chunks.map(({ choices }) => choices?.[0].delta.content ?? '').join('')).toBe(content);
});

test('an answer as a task arrives by events and is kept in the chat', async () => {
  const chat = await newChat();
  // Tags are sent after the follow-ups and the title, so once they arrive the others are in the
  // chat, too.
  const events = eventsUntil(chat.id, 'chat:tags');
  const background_tasks = {
    title_generation: true,
    tags_generation: true,
    follow_up_generation: true,
  };
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  const body = ask('光合作用是什么？搜索一下，再运行代码', { ...target, background_tasks });
  expect(await student.read('POST', CHAT, body)).toEqual({ task_id: expect.any(String) });
  // Whoever reads a link that was made meanwhile gets the whole answer, too.
  const { id: link } = await student.read('POST', `/conversations/${chat.id}/share`);

  // Other types may come in between and the order is free; these three must be among them.
  const types = (await events).map(({ type }) => type);
  expect(types).toEqual(expect.arrayContaining(['status', 'source', 'chat:message:follow_ups']));
  const { title, answer } = await chat.read();
  // The title is the first question cut at a mark with at least four characters before it: here at
  // the question mark after seven.
  expect(title).toBe('光合作用是什么');
  // Arrays have to agree in length, so this asks for exactly two sources and one run of code.
  expect(answer).toMatchObject({
    done: true,
    content: expect.stringContaining('叶绿体'),
    sources: [{ source: { name: expect.any(String) } }, {}],
    code_executions: [{ result: { output: '88.5' } }],
    followUps: { length: 3 },
  });
  // The link was made while the answer was being written. The finished text is copied to it before
  // the afterthoughts begin, so it is there by now. Both sides are compared as JSON, with the same
  // escapes.
  const shared = await student.read<Json>('GET', `/conversations/share/${String(link)}`);
  expect(JSON.stringify(shared)).toContain(JSON.stringify(answer.content));
});

test.each([
  ['nothing', { type: 'collection', id: 'gone' }, { action: 'sources_retrieved', count: 0 }],
  [
    'only a part',
    { type: 'file', name: '长书.txt', content: '很久以前。\n\n'.repeat(5000) },
    { description: expect.stringContaining('“长书.txt”') },
  ],
])('an answer tells when %s of what was sent along can be read', async (_, file, last) => {
  const chat = await newChat();
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  await student.read('POST', CHAT, ask('什么是浮力？', { ...target, files: [file] }));
  // There is no statusHistory before the first status. The last entry counts: the note about a
  // part follows the one with the number of sources.
  const told = async () => ((await chat.read()).answer.statusHistory as Json[])?.at(-1);
  await expect.poll(told).toMatchObject(last);
});

test('whoever asks over a connection that is gone finds the answer in the chat', async () => {
  const chat = await newChat();
  const target = { stream: true, session_id: 'gone', chat_id: chat.id, id: 'a' };
  const reply = await student.read('POST', CHAT, ask('什么是浮力？', target));
  expect(reply).toEqual({ task_id: expect.any(String) });
  await expect.poll(async () => (await chat.read()).answer.done).toBe(true);
});

// Once without thoughts and once with them, as they are stored in front of the text but not sent
// back by the page.
test.each(['', '<details type="reasoning" done="true">\n…\n</details>\n\n'])(
  'an answer that was stopped goes on where its reader saw it end, after the thoughts %j',
  async (thoughts) => {
    const chat = await newChat();
    const question = ask('什么是浮力？', { stream: false });
    const { choices } = await student.read<{ choices: Json[] }>('POST', CHAT, question);
    const { content } = choices[0].message as { content: string };
    // The chat holds 30 characters, but the page saw 20 and sends those below. The answer has to
    // go on from 20; going on from 30 would repeat the ten in between.
    const message = { ...(await chat.read()).answer, content: thoughts + content.slice(0, 30) };
    const history = { messages: { a: message }, currentId: 'a' };
    await student.read('POST', `/conversations/${chat.id}`, { chat: { history } });
    const messages = [...question.messages, { role: 'assistant', content: content.slice(0, 20) }];
    const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a', messages };
    await student.read('POST', CHAT, ask('', target));
    await expect.poll(chat.read).toMatchObject({ answer: { done: true } });
    expect((await chat.read()).answer.content).toBe(thoughts + content);
  },
);

test('a question that is sent again because its reply got lost is answered once, and without the error', async () => {
  const chat = await newChat();
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  const send = () => student.read('POST', CHAT, ask('什么是浮力？', target));
  const first = await send();
  // Meanwhile the page takes it for a failure.
  const message = { ...(await chat.read()).answer, done: true, error: { content: 'No network' } };
  // The page saves its error over the running answer. The task's own message carries error as
  // undefined, which overwrites it at the next save.
  const history = { messages: { a: message }, currentId: 'a' };
  await student.read('POST', `/conversations/${chat.id}`, { chat: { history } });
  // Person, chat and message are the same and the first task still runs, so its id is given again
  // and no second one starts.
  expect(await send()).toEqual(first);
  await expect.poll(chat.read).toMatchObject({ answer: { done: true } });
  const { answer } = await chat.read();
  expect(answer.error).toBeUndefined();
  expect(String(answer.content).match(/容易错在这里/g)).toHaveLength(1);
});

test('a temporary chat that is kept gets the answer that was on its way', async () => {
  const target = { stream: true, session_id: socket.id, chat_id: 'local:1', id: 'a' };
  await student.read('POST', CHAT, ask('什么是浮力？', target));
  // The new chat holds a message 'a', the id that the answer under way was asked for. That is how
  // the two find each other, so the chat must be made before the answer ends.
  const chat = await newChat();
  expect((await chat.read()).answer.done).toBeFalsy();
  await expect.poll(chat.read).toMatchObject({
    answer: { done: true, content: expect.stringContaining('浮力') },
  });
});

test.each([
  ['慢慢说', 'chat:tasks:cancel', undefined],
  ['故意失败', 'chat:message:error', { content: expect.stringContaining('重试') }],
])('%s: what was written stays', async (question, last, error) => {
  const chat = await newChat();
  const events = eventsUntil(chat.id, last);
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  const { task_id } = await student.read('POST', CHAT, ask(question, target));
  // The text reaches the chat by saves about a second apart, so there is something to keep once it
  // is no longer empty.
  await expect.poll(async () => (await chat.read()).answer.content).not.toBe('');
  const running = await student.read('GET', `/jobs/conversation/${chat.id}`);
  // The answer that fails ends by itself and may be over already, so just the other one is looked
  // up and stopped.
  if (!error) {
    expect(running).toEqual({ task_ids: [task_id] });
    // A task can be stopped by the person who asked; for somebody else the reply is the same as
    // for an unknown task.
    const other = service.as(await service.signIn('teacher'));
    expect(await other.read('POST', `/jobs/stop/${task_id}`)).toEqual({ stopped: false });
    expect(await student.read('POST', `/jobs/stop/${task_id}`)).toEqual({ stopped: true });
  }

  // The event goes out shortly before the save, but nothing is awaited between them, so the read
  // below finds the chat written and the task gone.
  await events;
  const { answer } = await chat.read();
  expect(answer).toMatchObject({ done: true, ...(error && { error }) });
  expect(await student.read('GET', `/jobs/conversation/${chat.id}`)).toEqual({ task_ids: [] });
});

test('an answer ends when its chat is deleted, or its person leaves', async () => {
  const { account, session_ticket } = await service
    .as('')
    .read<{ session_ticket: string; account: { id: string } }>('POST', '/tarnis/control/newcomer');
  const newcomer = service.as(session_ticket);
  // Needs a connection of its own, as the shared one belongs to the student.
  const page = await service.connect(session_ticket);
  const { id } = await newcomer.read<{ id: string }>('POST', '/conversations/new', { chat: {} });
  const running = () =>
    [id, 'temporary'].map((chat) => service.platform.answers.tasksOf(chat, account.id).length);
  // One answer belongs to a stored chat and one to a chat that the service has never saved.
  for (const chat_id of [id, 'temporary']) {
    const target = { stream: true, session_id: page.id, chat_id, id: 'a' };
    await newcomer.read('POST', CHAT, ask('保持沉默', target));
  }
  expect(running()).toEqual([1, 1]);
  await newcomer.read('DELETE', `/conversations/${id}`);
  // Stopping just signals the task; it leaves the list when its run has wound up, hence the poll.
  // The other chat's answer goes on until the person leaves.
  await expect.poll(running).toEqual([0, 1]);
  await newcomer.read('POST', '/people/me/deletion', { confirmation: 'DELETE' });
  await expect.poll(running).toEqual([0, 0]);
});

test('an earlier chat is read like a file, alone or with its folder, and only by its owner', async () => {
  const { id: folder_id } = await student.read<{ id: string }>('POST', '/collections/', {
    name: '地理',
  });
  // The thoughts in front must not show up in what is read from the chat.
  const reply = '<details type="reasoning" done="true">\n河……\n</details>\n\n约 5464 千米。';
  const messages = {
    q: { id: 'q', role: 'user', parentId: null, childrenIds: ['a'], content: '黄河有多长？' },
    a: { id: 'a', role: 'assistant', parentId: 'q', childrenIds: [], content: reply },
  };
  const chat = { title: '黄河', history: { messages, currentId: 'a' } };
  const { id } = await student.read<{ id: string }>('POST', '/conversations/new', {
    chat,
    folder_id,
  });
  type Answer = { sources?: { source: Json; document: string[] }[] };
  const read = async (file: Json, person = student) => {
    const body = ask('接着讲', { stream: false, files: [file] });
    const { sources = [] } = await person.read<Answer>('POST', CHAT, body);
    // One list for each source: its name, then its passages.
    return sources.map(({ source, document }) => [source.name, ...document]);
  };
  // The marks for question and answer follow the language of the question.
  const talk = [['黄河', '问：黄河有多长？\n\n答：约 5464 千米。']];
  expect(await read({ type: 'chat', id })).toEqual(talk);
  expect(await read({ type: 'folder', id: folder_id })).toEqual(talk);
  const other = service.as(await service.signIn('teacher'));
  expect(await read({ type: 'chat', id }, other)).toEqual([]);
  expect(await read({ type: 'folder', id: folder_id }, other)).toEqual([]);

  // Of a full folder the latest chats are read, and the reader hears of the rest.
  for (let count = 0; count < 12; count++)
    await student.read('POST', '/conversations/new', { chat, folder_id });
  // The folder holds 13 chats by now, the first and twelve more. Ten are read, so 13 − 10 = 3 are
  // left. This new chat lies outside the folder and does not count.
  const question = await newChat();
  const target = { stream: true, session_id: socket.id, chat_id: question.id, id: 'a' };
  const files = [{ type: 'folder', id: folder_id }];
  await student.read('POST', CHAT, ask('接着讲', { ...target, files }));
  const told = async () => ((await question.read()).answer.statusHistory as Json[])?.at(-1);
  await expect
    .poll(told)
    .toMatchObject({ description: expect.stringContaining('还有 3 段没有读') });
});

test('whoever stops an answer need not wait until their picture has been read', async () => {
  const chat = await newChat();
  const events = eventsUntil(chat.id, 'chat:tasks:cancel');
  const paper = await readFile(new URL('fixtures/paper.png', import.meta.url), 'base64');
  const picture = { type: 'image_url', image_url: { url: `data:image/png;base64,${paper}` } };
  // The second waits for the first.
  const messages = [{ role: 'user', content: [picture, picture] }];
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  const { task_id } = await student.read('POST', CHAT, ask('', { ...target, messages }));
  // Gives the reading of the first picture time to begin, so that the stop falls into it.
  await pause(100);
  await student.read('POST', `/jobs/stop/${task_id}`);
  // The whole list is compared: no text, status or error may come before the cancelling.
  expect(await events).toEqual([{ type: 'chat:tasks:cancel' }]);
});

test.each([
  ['its page', '浮力', (page: Socket) => page.close()],
  ['its answer', '', (_: Socket, task: string) => student.read('POST', `/jobs/stop/${task}`)],
])('a question to the person waits until they answer, and ends with %s', async (_, text, end) => {
  const chat = await newChat();
  // A connection of its own, since one case closes it and the shared one is needed later.
  const page = await service.connect(token);
  const asked = new Promise((resolve) => page.on('tarnis:conversation', resolve));
  const target = { stream: true, session_id: page.id, chat_id: chat.id, id: 'a' };
  const question = ask('先问我：什么是浮力？', target);
  const { task_id } = await student.read<{ task_id: string }>('POST', CHAT, question);
  await asked;
  // The phone has lost its connection for a moment.
  const askedAgain = new Promise((resolve) => page.once('tarnis:conversation', resolve));
  // Naming the former id lets the service know the page again under its new connection.
  page.auth = { session_ticket: token, page: page.id };
  // Closes the transport and not the socket, so the client connects again by itself. The listener
  // above is set first, to catch the question when it is repeated.
  page.io.engine.close();
  await askedAgain;
  expect((await chat.read()).answer.done).toBeFalsy();

  await end(page, task_id);
  await expect.poll(async () => (await chat.read()).answer.done).toBe(true);
  const { content } = (await chat.read()).answer;
  // With an empty text the content must be exactly empty: a stopped question leaves nothing. When
  // the page closes, the answer is written all the same.
  expect(content).toEqual(text && expect.stringContaining(text));
});

test('a page that saves the chat meanwhile does not undo the answer', async () => {
  const chat = await newChat();
  const events = eventsUntil(chat.id, 'chat:message:follow_ups');
  const target = { stream: true, session_id: socket.id, chat_id: chat.id, id: 'a' };
  const background_tasks = { follow_up_generation: true };
  await student.read('POST', CHAT, ask('什么是浮力？', { ...target, background_tasks }));
  await events;

  const { answer } = await chat.read();
  // The page's copy dates from before the follow-ups, so saving it must not remove them.
  const { followUps, ...withoutThem } = answer;
  const history = { messages: { a: withoutThem }, currentId: 'a' };
  await student.read('POST', `/conversations/${chat.id}`, { chat: { history } });
  expect((await chat.read()).answer.followUps).toEqual(followUps);
});
