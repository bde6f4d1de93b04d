/*
 * Checks the settings for uploads and retrieval by saving them as admin and watching what a
 * teacher can upload or find. The tests share one service and its settings, so a limit set in one
 * holds in the next until it is saved anew.
 */
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { passagesAbout } from './base/passages.ts';
import { startService } from './testService.ts';

const service = await startService();
const { platform } = service;
const admin = service.as(await service.signIn('admin'));
const teacher = service.as(await service.signIn('teacher'));
const save = (settings: Json) => admin.read('POST', '/search/config/update', settings);

async function upload(name: string, text: string) {
  const form = new FormData();
  form.set('file', new File([text], name));
  return teacher.send('POST', '/resources/', form);
}

test('uploads keep to what is allowed, and pages know it before', async () => {
  await save({
    ALLOWED_FILE_EXTENSIONS: [' .PDF', 'txt', ''],
    FILE_MAX_SIZE: 1,
    FILE_MAX_COUNT: 3,
  });
  // The saved ' .PDF' has to work as pdf: the last file gets past its ending and fails by a single
  // byte over 1 MB, with 413 instead of 415.
  const tries = [
    await upload('a.TXT', 'a'),
    await upload('a.exe', 'a'),
    await upload('a', 'a'),
    await upload('a.pdf', 'a'.repeat(2 ** 20 + 1)),
  ];
  expect(tries.map(({ status }) => status)).toEqual([200, 415, 415, 413]);

  // Saves two settings alone; the limits from before must still reach the page.
  await save({ FILE_IMAGE_COMPRESSION_WIDTH: null, FILE_IMAGE_COMPRESSION_HEIGHT: 1080 });
  const { uploads } = await teacher.read('GET', '/tarnis/system/v1/bootstrap');
  expect(uploads).toMatchObject({
    max_size_mb: 1,
    max_items: 3,
    image_resize: { width: null, height: 1080 },
  });
  // Lifts the limits on ending and size for the tests below.
  await save({ ALLOWED_FILE_EXTENSIONS: [], FILE_MAX_SIZE: null });
});

test('the key of the embedding service comes back masked and stays when it is sent so', async () => {
  const cloud = { url: 'https://embed.example/v1', key: 'sk-secret' };
  const shown = await save({ embed_cloud_config: cloud });
  expect(JSON.stringify([shown, platform.settingGroups.all()])).not.toContain('sk-secret');
  // Sends the masked key back with one other change, as a settings page would. The mask must not
  // replace the real key, which is then opened from the vault.
  expect(await save({ ...shown, TOP_K: 4 })).toEqual({ ...shown, TOP_K: 4 });
  expect(platform.vault.open(platform.settings.read('retrieval').embed_cloud_config.key)).toBe(
    'sk-secret',
  );
  expect((await teacher.send('GET', '/search/config')).status).toBe(403);
});

test('an emptied index finds nothing until it is built anew, and then as much as is set', async () => {
  const base = await teacher.read('POST', '/library/create', { name: 'Light' });
  // Nine long paragraphs give more passages than TOP_K allows, so 3 is the limit at work and not
  // all there is.
  const chapter = Array.from({ length: 9 }, (_, at) => `Light ${at} `.repeat(60)).join('\n\n');
  const { id } = await (await upload('light.txt', chapter)).json();
  // Waits for the processing before the file is added; what the stream returns or throws is not
  // needed.
  await teacher.read('GET', `/resources/${id}/process/status?stream=true`).catch(() => {});
  await teacher.read('POST', `/library/${base.id}/file/add`, { file_id: id });
  const found = () =>
    passagesAbout(platform, platform.knowledgeBases.get(String(base.id))!, 'light').length;

  await save({ TOP_K: 3 });
  expect(found()).toBe(3);
  await admin.read('POST', '/search/vectors/reset');
  expect(found()).toBe(0);
  await admin.read('POST', '/library/reindex');
  expect(found()).toBe(3);

  // Pictures of people are no uploads.
  platform.contents.put('picture:teacher', new Uint8Array(3));
  await admin.read('DELETE', '/resources/all');
  expect([found(), platform.resources.count()]).toEqual([0, 0]);
  expect([id, 'picture:teacher'].map((name) => platform.contents.sizeOf(name))).toEqual([null, 3]);
});
