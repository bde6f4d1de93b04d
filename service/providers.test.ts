/*
 * Connects a small local model provider to a started service and checks what passes in both
 * directions. The provider notes each request it reads in `received`, and most tests ask through
 * the chat route and then look at the last entry to see what the model was really told. Service,
 * provider and settings are shared, so tests usually begin with `connect`, and those that exchange
 * the provider's listener or add words put things back before they end.
 */
import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { connectionsOf } from './answers/providers.ts';
import type { Json } from './base/http.ts';
import { CHAT, startService } from './testService.ts';

const KEY = 'sk-secret-0815';
/**
 * In order of arrival, so `at(-1)` is what the provider was asked last. It also holds requests for
 * the list of models, not just chats.
 */
const received: { path?: string; headers: IncomingHttpHeaders; body: Json }[] = [];

/** Lines that the provider closes as soon as they are used again. */
const stale = new WeakSet<object>();

/** More than this the model can't read. */
const CONTEXT = 50_000;

/** A small model service: one model, one answer in three pieces. */
async function answer(request: IncomingMessage, response: ServerResponse) {
  // Comes before anything is noted, so a request on a stale line leaves no trace in `received` and
  // its sender sees only a broken connection.
  if (stale.has(request.socket)) {
    request.socket.destroy();
    return;
  }
  const text = (await request.toArray()).join('');
  const body = text ? JSON.parse(text) : {};
  received.push({ path: request.url, headers: request.headers, body });
  if (request.headers.authorization !== `Bearer ${KEY}`) {
    response.writeHead(401).end(JSON.stringify({ error: { message: `Wrong key ${KEY}` } }));
  } else if (request.url === '/v1/models') {
    // The address is compared exactly, so a doubled slash before 'models' would not get the list.
    response.end(JSON.stringify({ data: [{ id: 'tiny' }] }));
  } else if (text.length > CONTEXT) {
    // Measured in characters of the whole JSON body, not in tokens.
    response.writeHead(400).end(JSON.stringify({ error: { message: 'Too many tokens' } }));
  } else {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' });
    for (const delta of [{ reasoning_content: 'a < b' }, { content: '你' }, { content: '好' }]) {
      response.write(`data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`);
    }
    response.end('data: [DONE]\n\n');
  }
}
const provider = createServer(answer);
// Port 0 takes any free port, which is known only once the server listens; `url` is built after
// that.
await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve));
afterAll(() => provider.close());
const url = `http://127.0.0.1:${(provider.address() as AddressInfo).port}/v1`;

const service = await startService();
const admin = service.as(await service.signIn('admin'));
const student = service.as(await service.signIn('student'));

/**
 * The address is given with a slash at its end, which the service has to cope with. The settings
 * go by position: 0 is this provider, whose prefix turns 'tiny' into 'lab.tiny'. Further addresses
 * get neither a key nor settings.
 */
const connect = (key: string, ...more: string[]) =>
  admin.read('POST', '/tarnis/inference/cloud/config/update', {
    ENABLE_CLOUD_INFERENCE: true,
    CLOUD_INFERENCE_URLS: [`${url}/`, ...more],
    CLOUD_INFERENCE_KEYS: [key],
    CLOUD_INFERENCE_CONFIGS: { 0: { prefix_id: 'lab', headers: { 'X-School': 'yunshan' } } },
  });
const ask = { model: 'lab.tiny', messages: [{ role: 'user', content: 'Hallo' }] };

test('a connected provider joins the catalogue, and its answers pass through', async () => {
  const saved = await connect(KEY);
  const { data } = await student.read<{ data: Json[] }>('GET', '/assistants/catalog');
  expect(data).toContainEqual(
    expect.objectContaining({ id: 'lab.tiny', connection_type: 'external' }),
  );

  // One parameter that the provider is to receive and one that is meant for the service alone.
  const params = { temperature: 0.2, stream_response: true };
  const response = await student.send('POST', CHAT, { ...ask, params, stream: true });
  // Takes the pieces out of the raw events and parses each as a JSON string, so that escaped
  // quotes and line breaks become characters again.
  const text = [...(await response.text()).matchAll(/"content":"(.*?)"\}/g)]
    .map(([, piece]) => JSON.parse(`"${piece}"`))
    .join('');
  expect(text).toBe('<details type="reasoning" done="true">\na &lt; b\n</details>\n\n你好');
  // The prefix is gone from the model's name by the time the provider sees it. Node gives header
  // names in lower case, hence 'x-school'.
  expect(received.at(-1)).toMatchObject({
    headers: { 'x-school': 'yunshan' },
    body: { model: 'tiny', stream: true, temperature: 0.2, messages: ask.messages },
  });
  expect(received.at(-1)!.body).not.toHaveProperty('stream_response');

  // The form gets a stand-in for the key, and may send it back.
  expect(JSON.stringify(saved)).not.toMatch(`${KEY}|yunshan`);
  // What is stored must not show the key or the header's value in plain text either.
  expect(JSON.stringify(service.platform.settings.read('cloud'))).not.toMatch(`${KEY}|yunshan`);
  await admin.read('POST', '/tarnis/inference/cloud/config/update', saved);
  const [shown] = saved.CLOUD_INFERENCE_KEYS as string[];
  await connect(shown);
  expect(connectionsOf(service.platform)[0]).toMatchObject({
    key: KEY,
    config: { headers: { 'X-School': 'yunshan' } },
  });
  // A file of settings that says nothing of keys leaves them as they are.
  const config = { cloud: { ENABLE_CLOUD_INFERENCE: true } };
  await admin.read('POST', '/runtime-settings/import', { config });
  // The provider answers 401 to any other key, so a list of models proves that the import kept it.
  const models = await admin.read('GET', '/tarnis/inference/cloud/models/0');
  expect(models).toEqual({ data: [{ id: 'tiny', name: 'tiny' }] });
});

test('a question on a line that the provider has just closed is asked on a new one', async () => {
  await connect(KEY);
  const spoil = ({ socket }: { socket: object }) => stale.add(socket);
  // The mark is set only after `answer` has looked at the socket. The current request is therefore
  // answered, and the next one on the same line is cut off.
  provider.prependListener('request', (request) => setImmediate(spoil, request));
  // One turn would not do: a line must have been used before it can be found closed.
  for (let turn = 0; turn < 3; turn++) {
    const { choices } = await student.read<{ choices: Json[] }>('POST', CHAT, ask);
    expect(choices).toHaveLength(1);
  }
  // Also takes away the listener that spoils the lines, so that later tests meet the plain
  // provider.
  provider.removeAllListeners('request').on('request', answer);
});

test('a chat that has grown too long for its model goes on with its latest part', async () => {
  await connect(KEY);
  // Each message has a little over 500 characters, so together they exceed 200,000, four times
  // what the provider takes.
  const said = Array.from({ length: 400 }, (_, at) => ({
    role: at % 2 ? 'assistant' : 'user',
    content: `${at} ${'word '.repeat(100)}`,
  }));
  const messages = [...said, { role: 'user', content: 'And now?' }];
  const answer = await student.send('POST', CHAT, { ...ask, messages });
  expect(await answer.text()).toContain('你好');
  const read = received.at(-1)!.body.messages as Json[];
  // Some ninety of these messages fit into 50,000 characters. More than 40 shows that the chat
  // wasn't cut far shorter than needed; it also has to begin with a question and end with the
  // newest one.
  expect(read.length).toBeGreaterThan(40);
  expect(read[0].role).toBe('user');
  expect(read.at(-1)).toEqual(messages.at(-1));

  // The last question alone has 250,000 characters, so leaving out earlier messages can't help.
  const endless = [...messages, { role: 'user', content: 'word '.repeat(CONTEXT) }];
  const refused = await student.send('POST', CHAT, { ...ask, messages: endless });
  expect(await refused.text()).toContain('error');
});

test('what a chat is told before it begins reaches the model, and is no parameter', async () => {
  await connect(KEY);
  await student.read('POST', CHAT, { ...ask, params: { system: 'Answer as notes.' } });
  const { body } = received.at(-1)!;
  // The instructions become a message ahead of the others instead of a field of the request.
  expect(body.messages).toEqual([{ role: 'system', content: 'Answer as notes.' }, ...ask.messages]);
  expect(body).not.toHaveProperty('system');
});

test("a school's words hold for earlier questions, for what is being typed and for merged answers", async () => {
  await connect(KEY);
  const { sensitiveWords } = service.platform;
  const kind = { school_id: 'yunshan', class_id: null, category: '', level: 1, replacement: '*' };
  // One word for each way of matching: at the beginning, anywhere, and by a pattern of a 1 with
  // ten more digits.
  for (const [word, action, match_type] of [
    ['代写', 'block', 'prefix'],
    ['王老师', 'mask', 'contains'],
    ['1\\d{10}', 'mask', 'regex'],
  ] as const)
    sensitiveWords.put({
      id: word,
      word,
      action,
      match_type,
      ...kind,
      is_active: true,
      created_at: 1,
    });
  const told = () => JSON.stringify(received.at(-1)!.body.messages);

  // '代写' would block a new question, but here it stands in an earlier one and is only masked. As
  // the question itself it gets 403 further down.
  const messages = ['代写作文', '王老师的电话是 13800138000', '请回答上面的问题'].map(
    (content) => ({
      role: 'user',
      content,
    }),
  );
  await student.read('POST', CHAT, { ...ask, messages });
  for (const text of ['*作文', '*的电话是 *', '请回答上面的问题'])
    expect(told()).toContain(`"${text}"`);

  const prompt = '王老师说';
  // Text that is still being typed goes to the model by another route, which has to mask it too.
  await student.read('POST', '/jobs/auto/completions', { model: ask.model, prompt });
  expect(told()).toContain('*说"');
  const merge = (question: string) =>
    student.send('POST', '/jobs/moa/completions', { ...ask, prompt: question, responses: ['对'] });
  // The answer is read to its end before `told` looks at what the provider received.
  await (await merge(prompt)).text();
  expect(told()).toContain('Question: *说');
  expect((await merge('代写作文')).status).toBe(403);
  // The words would otherwise hold for the tests that follow.
  sensitiveWords.deleteAll();
});

test('an assistant asks with its instructions, its parameters and what it knows', async () => {
  await connect(KEY);
  const teacher = service.as(await service.signIn('teacher'));
  await teacher.read('POST', '/assistants/create', {
    id: 'buoyancy-tutor',
    name: 'Buoyancy tutor',
    base_model_id: 'lab.tiny',
    meta: { knowledge: [{ type: 'collection', id: 'class-8-3' }] },
    params: { system: 'Ask before you tell', stop: ['END'], stream_delta_chunk_size: 3 },
    access_control: null,
  });
  const { knowledgeBases, resources } = service.platform;
  const base = knowledgeBases.get('class-8-3')!;
  const lines = resources.get(base.file_ids[0])!.data.content!.split('\n');
  // The question repeats a line of the file word for word, so the search has something certain to
  // find. Short lines such as headings are passed over.
  const text = lines.find((line) => line.length > 20)!;
  // The assistant's maker owns the collection at first, so the assistant may use it for a
  // student's question.
  knowledgeBases.change(base.id, { owner: 'teacher', access_control: {} });

  const messages = [{ role: 'user', content: text }];
  const question = { model: 'buoyancy-tutor', messages, stream: true };
  const answer = await (await student.send('POST', CHAT, question)).text();
  const { messages: told, stop, model } = received.at(-1)!.body;
  // The provider gets the base model's own id, not that of the assistant.
  expect({ stop, model }).toEqual({ stop: ['END'], model: 'tiny' });
  const [system] = told as Json[];
  expect(system.content).toContain('Ask before you tell');
  expect(system.content).toContain(text);
  expect(answer).toContain('你好');

  // Nobody lends what isn't theirs.
  knowledgeBases.change(base.id, { owner: 'principal' });
  // The same question again, with the collection now belonging to someone else. The instructions
  // still make up the first message, but the line from the file must be missing.
  await student.send('POST', CHAT, question).then((response) => response.text());
  expect((received.at(-1)!.body.messages as Json[])[0].content).not.toContain(text);
});

test('a refusal tells administrators why, students to try again, and nobody the key', async () => {
  await connect(KEY);
  // Fetches the list while the key is still right, so that the model is known when the key goes
  // wrong.
  await student.read('GET', '/assistants/catalog?refresh=true');
  const complaint = async (person: typeof admin) => {
    const { error } = await person.read<{ error: { message: string } }>('POST', CHAT, ask);
    return error.message;
  };
  const stored = service.platform.settings.read('cloud');
  // Written straight into the store, past the route that takes a plain key, so it has to be sealed
  // here.
  const wrongKey = service.platform.vault.seal('sk-other');
  service.platform.settings.write('cloud', {
    ...stored,
    CLOUD_INFERENCE_KEYS: [wrongKey],
    CLOUD_INFERENCE_CONFIGS: { 0: { prefix_id: 'lab', model_ids: ['tiny'] } },
  });

  expect(await complaint(admin)).toContain('401');
  // Whoever reads Chinese is told in Chinese, whatever they ask in.
  expect(await complaint(student)).toBe('这个模型没有回应，请重试或换一个模型。');
});

test('an address where something else answers is said to list no models', async () => {
  // Without /v1 the request for the list misses the provider's address for it and gets a chat
  // stream instead: a successful answer, but no list.
  const connection = { url: url.replace('/v1', ''), key: KEY, config: {} };
  const refused = await admin.send('POST', '/tarnis/inference/cloud/verify', connection);
  expect(await refused.json()).toMatchObject({
    detail: '这个地址没有列出模型。地址的末尾常常是 /v1。',
  });
});

test('a silent provider holds up no list, and one that fails keeps its last', async () => {
  // Accepts connections and never answers, so only a time limit in the service can end the wait.
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const port = (silent.address() as AddressInfo).port;
  const idsFor = async (query = '') => {
    const started = performance.now();
    const { data } = await student.read<{ data: Json[] }>('GET', `/assistants/catalog${query}`);
    expect(performance.now() - started).toBeLessThan(7000);
    return data.map(({ id }) => id);
  };
  await connect(KEY, `http://127.0.0.1:${port}/v1`);
  expect(await idsFor('?refresh=true')).toContain('lab.tiny');

  const listeners = provider.listeners('request');
  // Now the working provider fails as well, and 'lab.tiny' can only come from the list fetched
  // before.
  provider.removeAllListeners('request').on('request', (_request, response) => {
    response.writeHead(500).end();
  });
  expect(await idsFor('?refresh=true')).toContain('lab.tiny');
  for (const listener of listeners) {
    provider.removeAllListeners('request').on('request', listener as () => void);
  }
  // The unanswered requests are still open and would keep the server from closing.
  silent.closeAllConnections();
  silent.close();
});

test('who took the id of a model before it was connected keeps a model of their own, no more', async () => {
  const own = {
    name: 'Mine',
    base_model_id: 'Tarnis-Max-v1',
    params: { system: 'Speak in riddles' },
  };
  // With no provider connected, the id 'lab.tiny' is free for the student to take.
  await admin.read('POST', '/tarnis/inference/cloud/config/update', { CLOUD_INFERENCE_URLS: [] });
  await student.read('POST', '/assistants/create', { ...own, id: 'lab.tiny' });
  await connect(KEY);

  const teacher = service.as(await service.signIn('teacher'));
  // Emptied so that the entry looked at next can't come from an earlier test.
  received.length = 0;
  await teacher.read('POST', CHAT, ask);
  // No instructions from the student's model have slipped in, although it was created under the
  // same id.
  expect(received.at(-1)?.body.messages).toEqual(ask.messages);
  expect((await student.send('POST', '/assistants/model/toggle?id=lab.tiny')).status).toBe(404);
  const seen = async (person: typeof admin) => {
    const { data } = await person.read<{ data: Json[] }>('GET', '/assistants/catalog');
    // Compares the beginning of the id, because the student's own model may go on under a longer
    // one.
    return data.filter(({ id }) => String(id).startsWith('lab.tiny')).map(({ name }) => name);
  };
  expect([await seen(teacher), await seen(student)]).toEqual([['tiny'], ['tiny', 'Mine']]);

  const described = {
    id: 'lab.tiny',
    name: 'House tutor',
    base_model_id: null,
    access_control: {},
  };
  // Without a base model this entry describes the connected model itself, so its name replaces
  // 'tiny' for others.
  await admin.read('POST', '/assistants/create', described);
  expect(await seen(teacher)).toEqual(['House tutor']);
  // A student may not turn their own model into such a description.
  const update = { ...own, id: 'lab.tiny-2', base_model_id: null };
  expect((await student.send('POST', '/assistants/model/update', update)).status).toBe(403);
});

test('of a long file a model reads the beginning and what fits the question', async () => {
  await connect(KEY);
  // The sentence has 15 characters, so 95 of them make 1,425 for each chapter and over 71,000 for
  // the fifty. The chapters differ only in their number, which leaves the first and last lines as
  // the only ones that stand out.
  const chapter = (number: number) =>
    `第 ${number} 章\n${'长江流域的水文站每天记录水位。'.repeat(95)}`;
  const chapters = Array.from({ length: 50 }, (_, index) => chapter(index + 1));
  const content = ['序言：谨以此书献给外婆。', ...chapters, '灯塔守护人名叫沈望舒。'].join('\n\n');
  expect(content.length).toBeGreaterThan(70_000);
  const form = new FormData();
  form.set('file', new File([content], '长书.txt'));
  const { id } = await student.read('POST', '/resources/', form);
  await (await student.send('GET', `/resources/${id}/process/status?stream=true`)).text();

  const questions = ['灯塔守护人叫什么名字？', '你是怎么知道的？'];
  // The second turn sends both questions. '你是怎么知道的？' names nothing from the book, so the passage
  // has to be found through the question before it.
  for (const [turn, question] of questions.entries()) {
    const messages = questions
      .slice(0, turn + 1)
      .map((asked) => ({ role: 'user', content: asked }));
    const files = [{ type: 'file', id, name: '长书.txt' }];
    const { sources } = await student.read<{ sources: { document: string[] }[] }>('POST', CHAT, {
      ...ask,
      messages,
      files,
    });
    const [{ content: told }] = received.at(-1)!.body.messages as { content: string }[];
    // `[^]` also matches line breaks. The beginning must come first, then the sign for a gap, then
    // the passage from the end; the question is given as a label for a failure.
    expect(told, question).toMatch(/献给外婆[^]*\[…\][^]*沈望舒/);
    expect(told.length).toBeLessThan(25_000);
    if (!turn) expect(sources[0].document[0]).toContain('沈望舒');
  }
});
