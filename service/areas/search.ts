/*
 * Lets administrators read and change how knowledge bases are searched and embedded, and empty the
 * index. The administrator check stands ahead of every route, so a new one added to this chain is
 * covered too.
 */
import { Hono } from 'hono';
import { administrator, bodyOf, type Visit } from '../base/http.ts';
import { emptyIndex } from '../base/passages.ts';
import { saveRetrieval, shownRetrieval } from '../base/retrieval.ts';
import type { Platform } from '../platform.ts';

/** How knowledge bases are searched and what may be uploaded, as administrators set it. */
export function search(platform: Platform) {
  const { settings } = platform;
  return new Hono<Visit>()
    .use(administrator)
    .get('/config', (c) => c.json(shownRetrieval(platform)))
    .post('/config/update', async (c) => {
      saveRetrieval(c, platform, await bodyOf(c));
      // Read anew after saving, so the answer shows the settings as they now stand.
      return c.json(shownRetrieval(platform));
    })
    .get('/embedding', (c) => c.json(settings.read('embedding')))
    .post('/embedding/update', async (c) => c.json(settings.save(c, 'embedding', await bodyOf(c))))
    .post('/vectors/reset', (c) => {
      emptyIndex(platform);
      return c.json(true);
    });
}
