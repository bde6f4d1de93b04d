/*
 * Drives chats, their folders and their shared copies through the routes of one running service,
 * as a student who owns nearly everything, a teacher who is a stranger to it, and an
 * administrator. Data stays from test to test, so checks on lists look for particular titles and
 * don't expect an otherwise empty account. Where a route can't bring about a state, such as
 * another role or an older shared copy, the tests change the stores directly.
 */
import { expect, test } from 'vitest';
import { cleanSharedChats } from './answers/chats.ts';
import type { Json } from './base/http.ts';
import { startService } from './testService.ts';

const service = await startService();
const sign = async (person: string) => service.as(await service.signIn(person));
const [student, admin, teacher] = [
  await sign('student'),
  await sign('admin'),
  await sign('teacher'),
];
const titles = (list: Json[]) => list.map(({ title }) => title);

const folder = (name: string, parent_id?: unknown) =>
  student.read('POST', '/collections/', { name, parent_id });
/**
 * Makes a chat of the student's with a single question and no answer. `currentId` must name a
 * message in `messages`, here the only one.
 */
const chat = (title: string, folder_id?: unknown, text = '') => {
  const messages = { a: { id: 'a', parentId: null, role: 'user', content: text } };
  const content = { title, history: { messages, currentId: 'a' } };
  return student.read('POST', '/conversations/new', { chat: content, folder_id });
};

test('a search is narrowed by words', async () => {
  const notes = await folder('My Notes');
  const [plain, filed, old] = [
    await chat('Zebra one'),
    await chat('Zebra two', notes.id),
    await chat('Zebra three'),
  ];
  await student.read('POST', `/conversations/${plain.id}/tags`, { name: 'Big Cats' });
  await student.read('POST', `/conversations/${plain.id}/pin`);
  await student.read('POST', `/conversations/${filed.id}/share`);
  await student.read('POST', `/conversations/${old.id}/archive`);

  // Search texts with the titles they must find. Without `archived:true` the third chat stays out.
  // `big_cats` stands for the tag 'Big Cats', `none` for chats without a tag, and the colon may be
  // the full-width one of a Chinese keyboard.
  const found: Record<string, string[]> = {
    zebra: ['Zebra one', 'Zebra two'],
    'zebra tag:big_cats': ['Zebra one'],
    'tag：big_cats': ['Zebra one'],
    'zebra tag:none': ['Zebra two'],
    'folder:my_notes': ['Zebra two'],
    'zebra pinned:true': ['Zebra one'],
    'zebra shared:true pinned:false': ['Zebra two'],
    'zebra archived:true': ['Zebra three'],
    'zebra folder:other': [],
  };
  for (const [text, expected] of Object.entries(found)) {
    const path = `/conversations/search?page=1&text=${encodeURIComponent(text)}`;
    // The order of the results isn't tested: they are sorted here, and the lists above are written
    // in that order. The second argument names the search that failed.
    expect(titles(await student.read<Json[]>('GET', path)).toSorted(), text).toEqual(expected);
  }
});

test('a chat is pinned or put aside as it was asked, however often; unasked, it is switched over', async () => {
  const { id } = await chat('Switched');
  for (const [path, state] of [
    ['pin', 'pinned'],
    ['archive', 'archived'],
  ]) {
    // Without a body the route switches the state; with one it sets what the body says. The answer
    // carries the new state.
    const send = async (body?: Json) =>
      (await student.read<Json>('POST', `/conversations/${id}/${path}`, body))[state];
    const on = { [state]: true };
    // The calls run from left to right. Setting it twice leaves it on, then the first switch turns
    // it off and the second on again.
    expect([await send(on), await send(on), await send(), await send()]).toEqual([
      true,
      true,
      false,
      true,
    ]);
  }
});

test('a shared chat stays as it was; administrators open one in the same way', async () => {
  const { id } = await chat('Shared', null, 'Before');
  const { id: share } = await student.read('POST', `/conversations/${id}/share`);
  const messages = { a: { id: 'a', parentId: null, role: 'user', content: 'After' } };
  // Changes the chat after it was shared, so that the copy behind the link and the chat itself can
  // be told apart.
  await student.read('POST', `/conversations/${id}`, { chat: { history: { messages } } });

  const anyone = service.as('');
  const shared = JSON.stringify(await anyone.read('GET', `/conversations/share/${share}`));
  expect(shared).toContain('Before');
  // The id of the chat isn't the id of its link, and opens nothing for others.
  for (const stranger of [anyone, teacher])
    expect((await stranger.send('GET', `/conversations/share/${id}`)).status).toBe(404);
  // An administrator may use the chat's own id and sees it as it is now, not the shared copy.
  const reviewed = await admin.read('GET', `/conversations/share/${id}`);
  expect(JSON.stringify(reviewed)).toContain('After');

  await student.read('DELETE', `/conversations/${id}/share`);
  expect((await anyone.send('GET', `/conversations/share/${share}`)).status).toBe(404);
});

test('a shared chat opens its files to everybody; whoever takes it over keeps them without the link', async () => {
  const upload = async () => {
    const form = new FormData();
    form.set('file', new File(['Triangle'], 'task.png', { type: 'image/png' }));
    return (await student.read('POST', '/resources/?process=false', form)).id;
  };
  // The first file hangs on the message itself, the second is known only through the knowledge
  // base.
  const [url, inBase] = [await upload(), await upload()];
  const question = { id: 'q', parentId: null, role: 'user', content: 'Why?' };
  // Details about other people that come along with the knowledge base. They are here so that the
  // check of the taken copy has something to miss.
  const others = { access_control: { read: { user_ids: ['liu'] } }, user: { name: '刘老师' } };
  const base = { type: 'collection', id: 'base', data: { file_ids: [inBase] }, ...others };
  const messages = { q: { ...question, files: [{ type: 'image', url }, base] } };
  const history = { messages, currentId: 'q' };
  const content = { title: 'Task', system: 'I learn slowly', history };
  const { id } = await student.read('POST', '/conversations/new', { chat: content });
  const { id: share } = await student.read('POST', `/conversations/${id}/share`);
  const anyone = service.as('');
  expect(await anyone.read('GET', `/resources/${url}`)).toMatchObject({ id: url });
  // A knowledge base that was asked about isn't given away with the chat, whenever that was shared.
  const opens = async () => (await anyone.send('GET', `/resources/${inBase}/content`)).status;
  expect(await opens()).toBe(401);
  const { platform } = service;
  // Puts the whole chat in place of the shared copy, with its file ids and system prompt, so that
  // taking it over can't rely on what sharing removed.
  platform.sharedChats.change(String(share), { chat: content });
  const files = platform.resources.count();
  const taken = await teacher.read<Json>('POST', `/conversations/${share}/clone/shared`);
  // Exactly one more file: the picture is copied for the teacher, the file of the knowledge base
  // isn't.
  expect(platform.resources.count()).toBe(files + 1);
  // Run on the copy that still names the file of the knowledge base; that file must stay closed
  // afterwards too.
  cleanSharedChats(platform);
  expect(await opens()).toBe(401);
  // The link goes before the teacher opens the picture, so that it can't be what lets the teacher
  // in.
  await student.read('DELETE', `/conversations/${id}/share`);

  expect(taken).toMatchObject({ title: 'Task', user_id: 'teacher' });
  expect(JSON.stringify(taken)).not.toMatch(/I learn slowly|刘老师|liu/);
  // Takes the file id from the first `url` in the copy, wherever it is nested.
  const [, picture] = /"url":"([^"]+)"/.exec(JSON.stringify(taken))!;
  const answer = await teacher.send('GET', `/resources/${picture}/content`);
  expect(await answer.text()).toBe('Triangle');
  // The student's original is closed to the teacher again, so the picture read above was a file of
  // the teacher's own.
  for (const path of [url, `${String(url)}/content`])
    expect((await teacher.send('GET', `/resources/${String(path)}`)).status).toBe(404);
});

test('administrators read and delete what others have asked, but nothing of one another', async () => {
  const { platform } = service;
  const first = await chat('Reviewed');
  // Deleting comes last, because the two reads need the chat to be there.
  const open = (id: unknown) => [
    ['GET', `/conversations/share/${id}`],
    ['GET', `/conversations/${id}`],
    ['DELETE', `/conversations/${id}`],
  ];
  // One call after the other, in the order given. Sent together, the deletion could overtake the
  // reads.
  const answers = async (calls: string[][]) => {
    const statuses: number[] = [];
    for (const [method, path] of calls) statuses.push((await admin.send(method, path)).status);
    return statuses;
  };
  expect(await answers(open(first.id))).toEqual([200, 200, 200]);
  expect(platform.chats.get(String(first.id))).toBeUndefined();

  const second = await chat('Of a colleague');
  // Makes the student an administrator in the store. From here on the same calls concern a
  // colleague.
  platform.people.change('student', { role: 'admin' });
  const all = [...open(second.id), ['GET', '/conversations/list/user/student']];
  // The chats answer as if they didn't exist, four times 404; removing the colleague's account is
  // refused with 409.
  expect(await answers([...all, ['DELETE', '/people/student']])).toEqual([404, 404, 404, 404, 409]);
  // The service is shared, so the role must go back for the tests that follow.
  platform.people.change('student', { role: 'user' });
});

test('a folder holds what its folders hold, and never itself', async () => {
  const outer = await folder('Outer');
  const inner = await folder('Inner', outer.id);
  const innermost = await folder('Innermost', inner.id);
  await chat('Deep down', innermost.id);
  const move = (id: unknown, parent_id: unknown) =>
    student.send('POST', `/collections/${id}/update/parent`, { parent_id });
  // Innermost lies in Inner, which lies in Outer. Outer inside Innermost would close a ring that
  // belongs to no top folder.
  expect((await move(outer.id, innermost.id)).status).toBe(400);
  expect((await move(outer.id, outer.id)).status).toBe(400);

  // The chat lies two levels below and is still listed for the outermost folder.
  const held = await student.read<Json[]>('GET', `/conversations/folder/${outer.id}`);
  expect(titles(held)).toEqual(['Deep down']);
  expect((await teacher.send('GET', `/conversations/folder/${outer.id}`)).status).toBe(404);

  // With `delete_contents=false` the folders go but the chat stays, and turns up in the ordinary
  // list.
  await student.read('DELETE', `/collections/${outer.id}?delete_contents=false`);
  const listed = await student.read<Json[]>('GET', '/conversations/');
  expect(titles(listed)).toContain('Deep down');
});

test('what should go into a folder that is gone stays where it is', async () => {
  const home = await folder('Home');
  const inner = await folder('Inner', home.id);
  const gone = await folder('Gone');
  const { id } = await chat('At home', home.id);
  await student.read('DELETE', `/collections/${gone.id}?delete_contents=false`);

  // One move for a chat and one for a folder, both to an id that was valid until the deletion
  // above.
  const moves = [
    await student.send('POST', `/conversations/${id}/folder`, { folder_id: gone.id }),
    await student.send('POST', `/collections/${inner.id}/update/parent`, { parent_id: gone.id }),
  ];
  expect(moves.map(({ status }) => status)).toEqual([404, 404]);
  // Read back from the service, since a 404 alone doesn't prove that the old place was kept.
  expect(await student.read('GET', `/conversations/${id}`)).toMatchObject({ folder_id: home.id });
  const stayed = await student.read('GET', `/collections/${inner.id}`);
  expect(stayed).toMatchObject({ parent_id: home.id });
});

test('a chat without an answer is named after its first question', async () => {
  // Gives the title that the service settled on, which may differ from the one sent.
  const titleOf = async (title: string, content: string) => {
    const asked = { title, messages: [{ role: 'user', content }] };
    return (await student.read('POST', '/conversations/new', { chat: asked })).title;
  };
  // The opening 请 is dropped, and everything from the question mark on, so the second sentence
  // doesn't get into the title.
  expect(await titleOf('新对话', '请讲讲浮力和深度有关吗？我总是弄错')).toBe(
    '讲讲浮力和深度有关吗',
  );
  expect(await titleOf('New Chat', 'Why is the sky blue?')).toBe('Why is the sky blue');
  // Only the placeholder titles of a new chat are replaced; one that somebody chose stays.
  expect(await titleOf('Mine', 'Why is the sky blue?')).toBe('Mine');
  // An empty question offers no name, so the placeholder remains.
  expect(await titleOf('新对话', '')).toBe('新对话');
});
