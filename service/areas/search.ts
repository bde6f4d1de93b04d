import { type Context, Hono } from 'hono';
import { administrator, bodyOf, recordOf, type Visit } from '../base/http.ts';
import { emptyIndex } from '../base/passages.ts';
import { takeSecret } from '../base/vault.ts';
import type { Platform } from '../platform.ts';

/** How knowledge bases are searched and what may be uploaded, as administrators set it. */
export function search(platform: Platform) {
  const { settings } = platform;
  return new Hono<Visit>()
    .use(administrator)
    .get('/config', (c) => c.json(shownRetrieval(platform)))
    .post('/config/update', async (c) => {
      saveRetrieval(c, platform, await bodyOf(c));
      return c.json(shownRetrieval(platform));
    })
    .get('/embedding', (c) => c.json(settings.read('embedding')))
    .post('/embedding/update', async (c) => c.json(settings.save(c, 'embedding', await bodyOf(c))))
    .post('/vectors/reset', (c) => {
      emptyIndex(platform);
      return c.json(true);
    });
}

/** The settings as forms and files hold them, with a stand-in for the key. */
export function shownRetrieval({ settings, vault }: Platform) {
  const retrieval = settings.read('retrieval');
  const { url, key } = retrieval.embed_cloud_config;
  return { ...retrieval, embed_cloud_config: { url, key: vault.veil(key) } };
}

export function saveRetrieval(c: Context, platform: Platform, form: unknown) {
  const { settings, vault } = platform;
  const { embed_cloud_config: stored } = settings.read('retrieval');
  const { embed_cloud_config: cloud, ...given } = recordOf(form);
  const retrieval = settings.check(c, 'retrieval', {
    ...given,
    embed_cloud_config: { url: stored.url, ...recordOf(cloud) },
  });
  const { url, key } = retrieval.embed_cloud_config;
  settings.write('retrieval', {
    ...retrieval,
    ALLOWED_FILE_EXTENSIONS: retrieval.ALLOWED_FILE_EXTENSIONS.map(plainExtension).filter(Boolean),
    embed_cloud_config: {
      url: url.trim(),
      key: key === undefined ? stored.key : takeSecret(c, vault, key, stored.key),
    },
  });
}

/** "PDF", ".pdf" and " pdf" are one. */
export const plainExtension = (extension: string) =>
  extension.trim().toLowerCase().replace(/^\./, '');
