/*
 * Saves the banners of a fresh service from an English page and reads them in Chinese: the
 * built-in notice follows the reader's language, and words that somebody wrote stay as they are.
 */
import { expect, test } from 'vitest';
import { startService } from './testService.ts';

test('the notice of a fresh service is read in either language, whoever saved it; others stay', async () => {
  const service = await startService();
  const authorization = `Bearer ${await service.signIn('admin')}`;
  const reader = (language: string) => service.as({ authorization, 'accept-language': language });
  const noticesIn = (language: string) =>
    reader(language).read<{ content: string }[]>('GET', '/runtime-settings/banners');

  const [notice] = await noticesIn('en-US,en;q=0.9');
  expect(notice.content).toMatch(/^Keep your mistakes/);
  // The first entry goes back with its English text, which must not fix its language.
  const banners = [notice, { ...notice, id: 'own', content: '周五停电' }];
  await reader('en-US').read('POST', '/runtime-settings/banners', { banners });
  const texts = (await noticesIn('zh-CN')).map(({ content }) => content);
  expect(texts).toEqual([expect.stringMatching(/^把做错的题/), '周五停电']);
});
