import { Hono } from 'hono';
import { active, administrator, bodyOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Banner, Suggestion } from '../settings.ts';

const listOf = <T>(value: unknown) => (Array.isArray(value) ? (value as T[]) : []);

/** What administrators change while the service runs. */
export function runtimeSettings({ settings }: Platform) {
  return new Hono<Visit>()
    .get('/banners', active, (c) => c.json(settings.read('banners')))
    .use(administrator)
    .post('/banners', async (c) =>
      c.json(settings.write('banners', listOf<Banner>((await bodyOf(c)).banners))),
    )
    .post('/suggestions', async (c) =>
      c.json(settings.write('suggestions', listOf<Suggestion>((await bodyOf(c)).suggestions))),
    )
    .get('/models', (c) => c.json(settings.read('models')))
    .post('/models', async (c) => c.json(settings.merge('models', await bodyOf(c))));
}
