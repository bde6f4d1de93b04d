import { expect, test } from 'vitest';
import { startService } from './testService.ts';

const service = await startService();
const [teacher, student, parent] = await Promise.all(
  ['teacher', 'student', 'parent'].map(async (person) => service.as(await service.signIn(person))),
);

test('a knowledge base and its files open to those whom its rule names', async () => {
  const form = new FormData();
  form.set('file', new File(['F = ρgV'], '浮力.txt'));
  const file = await teacher.read('POST', '/resources/?', form);
  const access_control = { read: { user_ids: ['student'] } };
  const base = await teacher.read('POST', '/library/create', { name: '浮力', access_control });
  await teacher.read('POST', `/library/${base.id}/file/add`, { file_id: file.id });

  expect(await student.read('GET', `/library/${base.id}`)).toMatchObject({
    write_access: false,
    user: { name: '陈雨桐' },
    files: [{ id: file.id, meta: { name: '浮力.txt' } }],
  });
  const paths = [`/library/${base.id}`, `/resources/${file.id}`, `/resources/${file.id}/content`];
  const answers = (person: typeof student) =>
    Promise.all(paths.map(async (path) => (await person.send('GET', path)).status));
  expect(await answers(student)).toEqual([200, 200, 200]);
  expect(await answers(parent)).toEqual([404, 404, 404]);

  const change = { content: 'F = 0' };
  const path = `/resources/${file.id}/data/content/update`;
  expect((await student.send('POST', path, change)).status).toBe(404);
});
