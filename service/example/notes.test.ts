/*
 * Takes the notes routes through one pass against a started service. One person writes 31 notes,
 * pages and searches through them and changes one, while a second person is refused the same note.
 */
import { expect, test } from 'vitest';
import { startService } from '../testService.ts';
import type { Note } from './notes.ts';

const { as, signIn } = await startService();

test('notes are found page by page and by their words, by the one who wrote them', async () => {
  const [reader, other] = [as(await signIn('student')), as(await signIn('renew'))];
  for (let number = 1; number <= 31; number += 1)
    await reader.read('POST', '/notes', { title: `第 ${number} 章`, text: '差序格局' });
  const titles = async (query: string) =>
    (await reader.read<Note[]>('GET', `/notes/?${query}`)).map(({ title }) => title);

  // With 30 notes to a page, the 31st falls on the second one. The latest come first, so what is
  // left over is the first note written.
  expect(await titles('query=&page=1')).toHaveLength(30);
  expect(await titles('query=&page=2')).toEqual(['第 1 章']);
  expect(await titles('query=格局 31&page=1')).toEqual(['第 31 章']);

  const [{ id }] = await reader.read<Note[]>('GET', '/notes/?query=31&page=1');
  expect((await other.send('GET', `/notes/${id}`)).status).toBe(404);
  await reader.read('PATCH', `/notes/${id}`, { chat_id: 'c1' });
  expect(await reader.read('GET', `/notes/${id}`)).toMatchObject({
    title: '第 31 章',
    chat_id: 'c1',
  });
});
