/*
 * Hands out the retrieval settings with the embedding key veiled, and takes them back from a form:
 * checked first, then tidied and written, with the stored url and key standing in where the form
 * names none.
 */
import type { Context } from 'hono';
import type { Platform } from '../platform.ts';
import { recordOf } from './http.ts';
import { takeSecret } from './vault.ts';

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
  // Only the url is filled in from what is stored; a key left out stays `undefined`, which the
  // write below tells apart from one that was sent.
  const retrieval = settings.check(c, 'retrieval', {
    ...given,
    embed_cloud_config: { url: stored.url, ...recordOf(cloud) },
  });
  const { url, key } = retrieval.embed_cloud_config;
  // " .PDF" is stored as "pdf"; an entry of only "." or spaces becomes empty and is dropped.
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
const plainExtension = (extension: string) => extension.trim().toLowerCase().replace(/^\./, '');
