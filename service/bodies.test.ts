/*
 * Sends broken, slow and oversized requests to one running service, then checks both the answers
 * and what is stored afterwards. All tests share that service and its data, so what one of them
 * saves may still be there for the next. Bodies that need an exact text or timing go out raw
 * through `post`; the others go through signed-in clients, whose `send` gives the response and
 * whose `read` gives its parsed content. The last test also writes to the stores directly, to set
 * up lengths that the routes refuse.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { API, startService } from './testService.ts';

// What is sent may be cut off, of another shape or far too long, and nothing that is stored suffers by it.

const service = await startService();
const [token, owner] = [await service.signIn('admin'), await service.signIn('student')];
const [admin, student] = [service.as(token), service.as(owner)];

/**
 * Sends the body exactly as given, so that it can be half an object or a stream. Paths that start
 * with `/tarnis` stand outside the API prefix and follow the bare address. Node's fetch demands
 * `duplex: 'half'` for a stream; for other bodies the spread of `false` adds nothing.
 */
const post = (path: string, body: BodyInit, who = token) =>
  fetch(service.address + (path.startsWith('/tarnis') ? path : API + path), {
    method: 'POST',
    headers: { Authorization: `Bearer ${who}` },
    body,
    ...(body instanceof ReadableStream && { duplex: 'half' }),
  });

test('what nobody could read again is refused, and everybody can still sign in', async () => {
  // The brackets balance, 2000 arrays inside one another, so this is valid JSON and a syntax error
  // cannot be the reason for the 400.
  const deep = `{"ui":${'['.repeat(2000)}${']'.repeat(2000)}}`;
  expect((await post('/people/user/settings/update', deep, owner)).status).toBe(400);
  const login = { email: 'teacher@tarnis.local', password: 'Tarnis2026' };
  const body = { ...login, ...(await service.captcha()) };
  expect((await service.as('').send('POST', '/identity/session', body)).status).toBe(200);
});

test('a body that is cut off or lacks what it is about changes nothing', async () => {
  await admin.read('POST', '/tarnis/inference/cloud/config/update', {
    CLOUD_INFERENCE_URLS: ['http://127.0.0.1:9/v1'],
    CLOUD_INFERENCE_KEYS: ['sk-kept'],
  });
  const form = new FormData();
  form.set('file', new File(['F = ρgV'], 'notes.txt'));
  const file = await admin.read('POST', '/resources/?', form);
  const paths = [
    '/runtime-settings/banners',
    '/tarnis/inference/cloud/config/update',
    `/resources/${file.id}/data/content/update`,
  ];
  // A snapshot of the exported settings and of the uploaded file, taken before and after, so that
  // a change made by any of the three paths to either of them shows.
  const stored = () =>
    Promise.all(
      ['/runtime-settings/export', `/resources/${file.id}`].map((path) => admin.read('GET', path)),
    );

  const before = await stored();
  for (const path of paths) {
    // The first body breaks off inside a string; the other two parse without an error but aren't
    // objects with fields.
    for (const body of ['{"banners":[{"id"', '[]', 'null']) {
      expect((await post(path, body)).status).toBe(400);
    }
    // The status is left open here, since an empty object may be accepted or refused. Only the
    // comparison below counts: missing fields must not empty what is stored.
    await post(path, '{}');
  }
  expect(await stored()).toEqual(before);
});

test('what is saved while a slow request arrives is still there after it', async () => {
  const folder = await student.read('POST', '/collections/', { name: 'Physics' });
  const chat = await student.read('POST', '/conversations/new', { chat: { title: 'Lift' } });
  for (const [path, slow, quick] of [
    ['/people/user/settings/update', { ui: { slow: 1 } }, { quick: 1 }],
    ['/people/user/info/update', { slow: 1 }, { quick: 1 }],
    [`/collections/${folder.id}/update`, { data: { slow: 1 } }, { data: { quick: 1 } }],
    [`/conversations/${chat.id}/tags`, { name: 'slow' }, { name: 'quick' }],
  ] as const) {
    // The test holds the writing end of the body and so decides when each piece arrives.
    const body = new TransformStream<Uint8Array, Uint8Array>();
    const writer = body.writable.getWriter();
    // Not awaited yet: the body is still open, and waiting here for its answer would keep the test
    // from ever finishing it.
    const answer = post(path, body.readable, owner);
    // White space may stand before a JSON value, so this opens the request without spoiling what
    // follows.
    await writer.write(new TextEncoder().encode(' '));
    // By now the service waits for the rest.
    await pause(50);
    await student.read('POST', path, quick);
    await writer.write(new TextEncoder().encode(JSON.stringify(slow)));
    await writer.close();
    // Both values must be in the slow request's answer, the quick one first. A service that read
    // the record before the body was complete would write its old state back and lose `quick`.
    expect(await (await answer).text()).toMatch(/quick.*slow/);
  }
});

test('settings cannot grow piece by piece until they hold everybody up', async () => {
  const piece = 'x'.repeat(3e6);
  // Each call uses another field name, so the second piece would be added to the first and not
  // replace it.
  const save = (name: string) =>
    post('/people/user/settings/update', `{"${name}":"${piece}"}`, owner);
  // The calls run one after the other. Both bodies have the same size, so the 413 comes from the
  // sum: 3 million characters fit, 6 million don't.
  expect([(await save('one')).status, (await save('two')).status]).toEqual([200, 413]);
});

// Each row holds a path, a body with one wrong value, and a piece of text that the refusal must
// contain, so that the reader learns which field is meant.
test.each([
  ['/identity/admin/policy', { ENABLE_SIGNUP: 'no' }, 'ENABLE_SIGNUP'],
  ['/identity/admin/policy', { DEFAULT_USER_ROLE: 'root' }, 'DEFAULT_USER_ROLE'],
  ['/runtime-settings/models', { MODEL_ORDER_LIST: 'a,b' }, 'MODEL_ORDER_LIST'],
  ['/runtime-settings/banners', { banners: [{ content: 7 }] }, 'content'],
  ['/runtime-settings/import', { config: { chats: [] } }, '配置文件'],
])('%s refuses %j, which no page could show', async (path, body, name) => {
  const response = await admin.send('POST', path, body);
  expect([response.status, (await response.json()).detail]).toEqual([
    400,
    expect.stringContaining(name),
  ]);
});

test('emptied and typed number fields give numbers', async () => {
  // An emptied field arrives as null and a typed one as a string. Here null comes back as 100 and
  // '12' as the number 12.
  const limits = { BATCH_REGISTRATION_IP_LIMIT: null, FOLDER_MAX_FILE_COUNT: '12' };
  const policy = await admin.read('POST', '/identity/admin/policy', limits);
  expect(policy).toMatchObject({ BATCH_REGISTRATION_IP_LIMIT: 100, FOLDER_MAX_FILE_COUNT: 12 });
  // For this field null is a value of its own: it replaces the 12 from before and isn't turned
  // into a number.
  const unlimited = await admin.read('POST', '/identity/admin/policy', {
    FOLDER_MAX_FILE_COUNT: null,
  });
  expect(unlimited.FOLDER_MAX_FILE_COUNT).toBeNull();
});

test('a long chat and a whole export pass; what has no end is stopped by what arrives', async () => {
  // 7 characters 600 times make 4200; 2000 such messages make 8.4 million in one chat, and the
  // import below carries five of them, about 42 million.
  const message = { role: 'assistant', content: 'Energy '.repeat(600) };
  const messages = Object.fromEntries(
    Array.from({ length: 2000 }, (_, index) => [`m${index}`, { ...message, id: `m${index}` }]),
  );
  const chat = { title: 'Long', history: { messages } };
  await student.read('POST', '/conversations/new', { chat });
  const chats = Array.from({ length: 5 }, () => ({ chat }));
  expect(await student.read<Json[]>('POST', '/conversations/import', { chats })).toHaveLength(5);

  const megabyte = new TextEncoder().encode(' '.repeat(2 ** 20));
  let sent = 0;
  // Goes on once its connection is cut, and would until the memory is full.
  const endless = new ReadableStream({
    // `sent` counts the pieces asked for. The stream closes after 1000 of them, so that the test
    // ends even if nothing stops it.
    pull: (stream) => (sent++ < 1000 ? stream.enqueue(megabyte) : stream.close()),
  });
  // The service may answer while the upload still runs, or the connection may break first and make
  // fetch reject. Both count as stopped.
  const status = await post('/people/user/settings/update', endless, owner).then(
    (response) => response.status,
    () => 'cut',
  );
  expect([413, 'cut']).toContain(status);
  // Some pieces wait in buffers on the way, so the bound is loose, yet far below the 1000 that the
  // stream could give.
  expect(sent).toBeLessThan(150);
});

test('banners of a file from elsewhere can be told apart, and keep what else they hold', async () => {
  // Two banners have no id and two share one. After the import all four ids must differ, while
  // `audience`, which the service has no default for here, stays.
  const banners = [
    { content: 'Snow', audience: '8-3' },
    { content: 'Rain' },
    { id: 'a' },
    { id: 'a' },
  ];
  await admin.read('POST', '/runtime-settings/import', { config: { banners } });
  const stored = await student.read<Json[]>('GET', '/runtime-settings/banners');
  expect(new Set(stored.map(({ id }) => id)).size).toBe(4);
  expect(stored[0]).toMatchObject({ type: 'info', content: 'Snow', audience: '8-3' });
});

test('a text that others read has an end, and one from before may stay and become shorter', async () => {
  const { id: room } = await admin.read('POST', '/learning/classrooms', { name: 'Physics' });
  const exam = await admin.read('POST', '/learning/exams', {
    title: 'Lift',
    questions: [{ question: 'Why?' }, { question: 'How?' }],
  });
  const { id: notebook } = await student.read('POST', '/corrections', { name: 'Mistakes' });
  const { id: attempt } = await admin.read('POST', `/learning/exams/${exam.id}/attempts`);
  const { questions } = await admin.read<{ questions: Json[] }>(
    'GET',
    `/learning/exams/${exam.id}`,
  );
  // Only the first answer varies in length. The second stays short, to show below what becomes of
  // it beside one that is too long.
  const answers = (first: string) => ({
    answers: { [`${questions[0].id}`]: first, [`${questions[1].id}`]: 'The pressure differs.' },
  });
  // Who sends, where to, how a text becomes a body, and the greatest length that still passes.
  const cases: [typeof admin, string, (text: string) => Json, number][] = [
    [student, '/identity/profile', (name) => ({ name }), 100],
    [student, '/corrections', (name) => ({ name }), 100],
    [student, '/people/user/status/update', (status_message) => ({ status_message }), 160],
    [admin, '/learning/classrooms', (name) => ({ name }), 100],
    [admin, `/learning/classrooms/${room}/notifications`, (title) => ({ title }), 300],
    [
      admin,
      `/learning/classrooms/${room}/assignments`,
      (instructions) => ({ title: 'a', instructions }),
      20_000,
    ],
    [admin, '/learning/exams', (title) => ({ title }), 300],
    [student, `/corrections/${notebook}/items`, (question) => ({ data: { question } }), 19_992],
    [admin, `/learning/exams/${exam.id}/attempts/${attempt}/autosave`, answers, 20_000],
  ];
  for (const [who, path, body, most] of cases) {
    // This character takes one place in a string but three bytes in UTF-8, so a limit counted in
    // bytes would fail the exact length that must pass below.
    const refused = await who.send('POST', path, body('长'.repeat(most + 1)));
    expect([path, refused.status, await refused.text()]).toEqual([
      path,
      413,
      expect.stringMatching(/最多 [\d,]+ 个字/),
    ]);
    expect([path, (await who.send('POST', path, body('长'.repeat(most)))).status]).toEqual([
      path,
      200,
    ]);
  }

  const { platform } = service;
  // Stored past the route, which takes at most 300 characters for a title.
  platform.exams.change(`${exam.id}`, { title: 'x'.repeat(900) });
  const rename = async (length: number) =>
    (await admin.send('PATCH', `/learning/exams/${exam.id}`, { title: 'y'.repeat(length) })).status;
  // The order matters, since the stored length moves the bound. Against 900, a title of 901 is
  // refused and 900 passes; 600 passes as a shorter one and is now the stored length, so 700 is
  // refused.
  expect([await rename(901), await rename(900), await rename(600), await rename(700)]).toEqual([
    413, 200, 200, 413,
  ]);
  // The loop has saved answers in this attempt. They are emptied so that the check below sees only
  // what the next autosave writes.
  platform.examAttempts.change(`${attempt}`, { answers: {}, written_at: {} });
  await admin.send(
    'POST',
    `/learning/exams/${exam.id}/attempts/${attempt}/autosave`,
    answers('长'.repeat(20_001)),
  );
  // The answer of 20,001 characters is left out, and the short one that came with it is kept.
  expect(Object.values(platform.examAttempts.get(`${attempt}`)!.answers)).toEqual([
    'The pressure differs.',
  ]);
});
