/*
 * Checks what becomes of a conversation when pages save it from different states of knowledge.
 * Small helpers build chats around a single assistant message, so that two saves differ only in
 * the fields a test names. The service and the student's session are shared, while each test
 * creates chats of its own.
 */
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { startService } from './testService.ts';

// What pages save of one chat, each with what it knew.

const service = await startService();
const student = service.as(await service.signIn('student'));

const answer = (fields: Json) => ({ id: 'a', role: 'assistant', childrenIds: [], ...fields });
/**
 * The message always has the id 'a', so every save concerns the same one.
 */
const withAnswer = (fields: Json) => ({ history: { messages: { a: answer(fields) } } });
const create = (chat: Json, key?: string) =>
  student.read<{ id: string; version: number }>('POST', '/conversations/new', { chat, key });

test('messages made from an older conversation are refused, all else passes', async () => {
  const { id, version } = await create(withAnswer({ content: 'One', done: true }));
  // Answers with the new version if the save went through and with the HTTP status if not. Without
  // a known version the field is left out, as JSON.stringify drops undefined.
  const save = async (chat: Json, known?: number) => {
    const response = await student.send('POST', `/conversations/${id}`, { chat, version: known });
    return response.ok ? (await response.json()).version : response.status;
  };
  const newer = withAnswer({ content: 'Two', done: true });
  expect(await save(newer, version)).toBe(version + 1);
  // Names the first version again, which the save before has made out of date, and brings
  // messages: refused.
  expect(await save(withAnswer({ content: 'Old', done: true }), version)).toBe(409);
  // The same old version passes with a title alone. The result is still version + 1, so renaming
  // does not raise the version.
  expect(await save({ title: 'Renamed' }, version)).toBe(version + 1);
  expect(await student.read('GET', `/conversations/${id}`)).toMatchObject({
    title: 'Renamed',
    chat: newer,
  });
  // Programs that know no versions replace what is there.
  expect(await save(withAnswer({ content: 'Three', done: true }))).toBe(version + 2);
});

test('a new chat that is sent twice is one chat, and each person has their own', async () => {
  const first = await create({ title: 'Mine' }, 'new-1');
  // The second title is dropped: the same key gives back the chat that exists. For the teacher
  // below the same key makes a new one, since keys count per person.
  expect(await create({ title: 'Again' }, 'new-1')).toMatchObject({ id: first.id, title: 'Mine' });
  const teacher = service.as(await service.signIn('teacher'));
  const theirs = { chat: { title: 'Theirs' }, key: 'new-1' };
  expect(await teacher.read('POST', '/conversations/new', theirs)).toMatchObject({
    title: 'Theirs',
  });
});

// The shorter text wins only if the page calls it done and reports no error; otherwise the
// complete answer stays.
test.each([
  ['has seen only its beginning', { content: 'Who', done: false }, 'Whole'],
  ['has lost the connection', { content: 'Who', done: true, error: { content: 'x' } }, 'Whole'],
  ['has shortened it', { content: 'Who', done: true }, 'Who'],
])('of a complete answer, a page that %s leaves %j as %s', async (_, sent, kept) => {
  const { id } = await create(withAnswer({ content: 'Whole', done: true, followUps: ['More?'] }));
  // Sent without a version, so nothing is refused as outdated and the message's own fields decide.
  await student.read('POST', `/conversations/${id}`, { chat: withAnswer(sent) });
  const { chat } = await student.read<{ chat: Json }>('GET', `/conversations/${id}`);
  // The follow-ups are kept in every case, although no page sends them back.
  const expected = { content: kept, done: true, followUps: ['More?'] };
  expect(chat).toMatchObject(withAnswer(expected));
});
