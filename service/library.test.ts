/*
 * Sends requests to one running service to check who may read a knowledge base and its files, how
 * files are corrected, listed, exported and removed, and what answers and shared chats make of
 * them. The tests share the service and its signed-in people, so records of one test are still
 * there for the next. Those that need a base therefore make their own, mostly through `newBase`,
 * which uploads through `upload`. The last test calls `passagesIn` directly, without any request.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { PAGE_BREAK, passagesIn } from './base/passages.ts';
import { CHAT, startService } from './testService.ts';

const service = await startService();
const [teacher, student, parent] = await Promise.all(
  ['teacher', 'student', 'parent'].map(async (person) => service.as(await service.signIn(person))),
);

test('a knowledge base and its files open to those whom its rule names', async () => {
  const form = new FormData();
  form.set('file', new File(['F = ρgV'], '浮力.txt'));
  const file = await teacher.read('POST', '/resources/?', form);
  // The rule grants reading alone, which is why the student gets the base below with
  // `write_access: false`.
  const access_control = { read: { user_ids: ['student'] } };
  const base = await teacher.read('POST', '/library/create', { name: '浮力', access_control });
  await teacher.read('POST', `/library/${base.id}/file/add`, { file_id: file.id });

  expect(await student.read('GET', `/library/${base.id}`)).toMatchObject({
    write_access: false,
    user: { name: '陈雨桐' },
    files: [{ id: file.id, meta: { name: '浮力.txt' } }],
  });
  // The file carries no rule of its own here: the student reaches its record and its content only
  // because the base that holds it is open to them.
  const paths = [`/library/${base.id}`, `/resources/${file.id}`, `/resources/${file.id}/content`];
  const answers = (person: typeof student) =>
    Promise.all(paths.map(async (path) => (await person.send('GET', path)).status));
  expect(await answers(student)).toEqual([200, 200, 200]);
  // Whoever the rule leaves out gets 404, the same answer as for a base that was deleted.
  expect(await answers(parent)).toEqual([404, 404, 404]);
  // Null replaces the list of readers. `waiting` is refused even so, and with 403 instead of the
  // 404 that the parent got.
  await teacher.read('POST', `/library/${base.id}/update`, { access_control: null });
  const waiting = service.as(await service.signIn('waiting'));
  expect(await answers(waiting)).toEqual([403, 403, 403]);

  // Reading through the base does not include correcting: the same student who got 200 for the
  // content gets 404 for changing it.
  const change = { content: 'F = 0' };
  const path = `/resources/${file.id}/data/content/update`;
  expect((await student.send('POST', path, change)).status).toBe(404);
});

type Row = { id: string; name: string };
const upload = async (person: typeof teacher, name: string, text: string, knowledge_id = '') => {
  const form = new FormData();
  form.set('file', new File([text], name));
  form.set('metadata', JSON.stringify({ knowledge_id }));
  const { id } = await person.read<Row>('POST', '/resources/', form);
  // Reading the text to its end waits until the service closes the stream. Without this, later
  // steps could run while the file is still being processed.
  await (await person.send('GET', `/resources/${id}/process/status?stream=true`)).text();
  return id;
};
/**
 * The default rule `{}` names nobody, so such a base stays with the teacher: the student's
 * requests for it below find nothing. Null would be a different rule.
 */
const newBase = async (name: string, access_control: object | null = {}) => {
  const { id } = await teacher.read<Row>('POST', '/library/create', { name, access_control });
  const add = async (person: typeof teacher, file: string, text: string) => {
    // The base is named twice: in the metadata of the upload, as what the file was uploaded for,
    // and then by adding the file to its list. The test of the emptied base depends on the first.
    const file_id = await upload(person, file, text, id);
    await person.read('POST', `/library/${id}/file/add`, { file_id });
    return file_id;
  };
  return { id, path: `/library/${id}`, add };
};

test('a writer corrects what others uploaded, and a page with an older list loses no file', async () => {
  const { path, add } = await newBase('细胞', { write: { user_ids: ['student'] } });
  // Read before the file is added, so `known.data` is the older list. The update further down
  // sends it back, and the file must survive that.
  const known = await student.read<{ data: object }>('GET', path);
  const id = await add(teacher, '细胞.txt', '细胞核');
  await student.read('POST', `/resources/${id}/data/content/update`, { content: '细胞膜' });
  await student.read('POST', `${path}/update`, { name: '细胞的结构', data: known.data });
  // The update named no `access_control`, so the rule has to be the one the base was made with.
  expect(await teacher.read('GET', path)).toMatchObject({
    name: '细胞的结构',
    access_control: { write: { user_ids: ['student'] } },
    files: [{ id }],
  });
  expect(await teacher.read('GET', `/resources/${id}`)).toMatchObject({
    data: { content: '细胞膜' },
  });
  // A writer can take the file off the list, but it still belongs to the teacher who uploaded it
  // and stays readable for them.
  await student.read('POST', `${path}/file/remove`, { file_id: id });
  expect(await teacher.read('GET', `${path}/files`)).toEqual({ items: [], total: 0 });
  expect((await teacher.send('GET', `/resources/${id}`)).status).toBe(200);
});

test('a question is answered from the passages that speak about it, as they are now', async () => {
  const { id, path, add } = await newBase('地理');
  // Each section repeats 8 characters 80 times, so about 25,600 characters stand before the one
  // sentence on the Yellow River. An answer made from the beginning of the file would miss it.
  const filler = Array.from(
    { length: 40 },
    (_, n) => `第 ${n} 节 ${'长江流域的水文。'.repeat(80)}`,
  );
  await add(teacher, '河流.md', [...filler, '黄河的含沙量最大，因为流经黄土高原。'].join('\n\n'));
  const climate = await add(teacher, '气候.md', '季风带来夏季的雨水。');
  type Answer = { choices: { message: { content: string } }[] };
  // The words expected in the answers do not occur in the questions, so a reply that merely
  // repeats the question would not pass.
  const ask = async (content: string, person = teacher) => {
    const body = {
      model: 'Tarnis-Max-v1',
      messages: [{ role: 'user', content }],
      files: [{ type: 'collection', id }],
    };
    const answer = await person.read<Answer>('POST', CHAT, body);
    return answer.choices[0].message.content;
  };
  expect(await ask('为什么黄河含沙量这么大？')).toContain('黄土高原');
  expect(await ask('夏季的雨水从哪里来')).toContain('季风');
  // Naming the id of a base in the request gives no access to it: the student's answer must do
  // without its passages.
  expect(await ask('夏季的雨水从哪里来', student)).not.toContain('季风');

  const change = { content: '台风也带来夏季的雨水。' };
  await teacher.read('POST', `/resources/${climate}/data/content/update`, change);
  expect(await ask('夏季的雨水从哪里来')).toContain('台风');
  await teacher.read('POST', `${path}/file/remove`, { file_id: climate });
  // Looks for `带来夏季` because the question itself contains `台风`, which an answer may repeat.
  expect(await ask('台风')).not.toContain('带来夏季');
});

test('lists are searched, ordered and read in pages', async () => {
  const { path, add } = await newBase('三十一课');
  // Added one after another, since the order of upload decides the default order. With 31 files,
  // one is left for the second page of 30.
  for (let lesson = 1; lesson <= 31; lesson += 1) await add(teacher, `第${lesson}课.txt`, 'x');
  const names = async (query: string) => {
    const { items, total } = await teacher.read<{ items: Row[]; total: number }>(
      'GET',
      `${path}/files?${query}`,
    );
    return [items.length, total, items[0]?.name];
  };
  expect(await names('page=1')).toEqual([30, 31, '第31课.txt']);
  // Names are ordered by their numbers: as plain text `第9课` would come last, not `第31课`.
  expect(await names('order_by=name&direction=asc&page=2')).toEqual([1, 31, '第31课.txt']);
  // `第3课` is not part of `第13课`, `第30课` or `第31课`, so exactly one file matches.
  expect(await names('query=第3课')).toEqual([1, 1, '第3课.txt']);
  expect(await names('view_option=shared')).toEqual([0, 0, undefined]);

  const found = (person: typeof teacher, query: string) =>
    person.read<{ total: number }>('GET', `/library/search?query=三十一课&${query}`);
  expect(await found(teacher, 'view_option=created')).toMatchObject({ total: 1 });
  expect(await found(teacher, 'view_option=shared')).toMatchObject({ total: 0 });
  expect(await found(student, '')).toMatchObject({ total: 0 });
});

test('an archive holds every file under a name that stays in its folder', async () => {
  // Names are compared without regard to case: `A.txt` is the third of its name and becomes `A
  // (3).txt`, or it would overwrite `a.txt` on a disk that ignores case. The last file loses its
  // leading folders, and `:` and `?` become `-`.
  const { path, add } = await newBase('打包');
  await add(teacher, 'a.txt', 'one');
  await add(teacher, 'a.txt', 'two');
  await add(teacher, 'A.txt', 'three');
  await add(teacher, '../../第3课: 求和?.txt', 'four');
  const response = await teacher.send('GET', `${path}/export`);
  const files = Object.entries(unzipSync(await response.bytes()));
  expect(files.map(([name, bytes]) => [name, Buffer.from(bytes).toString()])).toEqual([
    ['a.txt', 'one'],
    ['a (2).txt', 'two'],
    ['A (3).txt', 'three'],
    ['第3课- 求和-.txt', 'four'],
  ]);
});

test('an emptied base deletes what was uploaded for it, but nothing that stands elsewhere', async () => {
  const { path, add } = await newBase('旧');
  const other = await newBase('新');
  // Both files are uploaded for the first base; only `shared` is then added to the second as well,
  // which is what saves it from the reset.
  const [gone, shared] = [await add(teacher, 'a.txt', 'a'), await add(teacher, 'b.txt', 'b')];
  await teacher.read('POST', `${other.path}/file/add`, { file_id: shared });
  expect((await student.send('POST', `${path}/reset`)).status).toBe(404);
  expect(await teacher.read('POST', `${path}/reset`)).toMatchObject({ data: { file_ids: [] } });
  const status = async (id: string) =>
    (await teacher.send('GET', `/resources/${id}/content`)).status;
  expect([await status(gone), await status(shared)]).toEqual([404, 200]);
  await teacher.send('DELETE', `${path}/delete`);
  expect((await teacher.send('GET', path)).status).toBe(404);
});

test('a file that an answer quotes is open with the chat that is shared, and no longer than that', async () => {
  const { path, add } = await newBase('答案');
  const [kept, removed] = [await add(teacher, 'a.txt', 'a'), await add(teacher, 'b.txt', 'b')];
  // The file ids stand in the metadata of the sources, as in an answer that quotes them. The base
  // itself names no reader, so only the shared chat can open these files to the student.
  const sources = [kept, removed].map((file_id) => ({ document: ['…'], metadata: [{ file_id }] }));
  const messages = { a: { id: 'a', parentId: null, role: 'assistant', content: 'So.', sources } };
  const chat = { title: 'Quotes', history: { messages, currentId: 'a' } };
  const { id } = await teacher.read('POST', '/conversations/new', { chat });
  const { id: share } = await teacher.read('POST', `/conversations/${id}/share`);
  const open = () =>
    Promise.all(
      [kept, removed].map(async (file) => (await student.send('GET', `/resources/${file}`)).status),
    );
  expect(await open()).toEqual([200, 200]);
  // The shared chat still quotes this file, but once it has left the base the quotation no longer
  // opens it.
  await teacher.read('POST', `${path}/file/remove`, { file_id: removed });
  expect(await open()).toEqual([200, 404]);

  // The student's own copy goes on naming `kept`. Once the share is withdrawn, that copy must not
  // keep the file open.
  const taken = await student.read('POST', `/conversations/${share}/clone/shared`);
  expect(JSON.stringify(taken)).toContain(kept);
  await teacher.read('DELETE', `/conversations/${id}/share`);
  expect(await open()).toEqual([404, 404]);
});

test('passages know their page, and lose nothing of a long text', () => {
  // Pages count from 0, and an empty one yields no passage but keeps its number: `密度` is on page
  // 2, not 1.
  const pages = ['浮力', '', '密度'].join(PAGE_BREAK);
  expect(passagesIn(pages, true)).toEqual([
    { page: 0, text: '浮力' },
    { page: 2, text: '密度' },
  ]);
  // 4,000 characters without a space or a full stop to cut at. That the passages join to the same
  // text shows that they neither overlap nor leave gaps.
  const long = '光合作用'.repeat(1000);
  const passages = passagesIn(long).map(({ text }) => text);
  expect(passages.join('')).toBe(long);
});
