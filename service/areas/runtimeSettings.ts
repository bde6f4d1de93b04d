import { Hono } from 'hono';
import { active, administrator, bodyOf, isRecord, refuse, type Visit } from '../base/http.ts';
import { inReadersLanguage } from '../base/ownWords.ts';
import type { Platform } from '../platform.ts';
import type { Banner, Suggestion } from '../settings.ts';
import { saveCloud, shownCloud } from './cloud.ts';

/** The service-wide settings that administrators change, and the notices that everybody reads. */
export function runtimeSettings(platform: Platform) {
  const { settings } = platform;
  return new Hono<Visit>()
    .get('/banners', active, (c) => c.json(inReadersLanguage(c, settings.read('banners'))))
    .use(administrator)
    .post('/banners', async (c) =>
      c.json(settings.write('banners', listOf<Banner>((await bodyOf(c)).banners))),
    )
    .post('/suggestions', async (c) =>
      c.json(settings.write('suggestions', listOf<Suggestion>((await bodyOf(c)).suggestions))),
    )
    .get('/models', (c) => c.json(settings.read('models')))
    .post('/models', async (c) => c.json(settings.merge('models', await bodyOf(c))))

    .get('/export', (c) => {
      return c.json({
        policy: settings.read('policy'),
        models: settings.read('models'),
        tasks: settings.read('tasks'),
        banners: settings.read('banners'),
        suggestions: settings.read('suggestions'),
        // A file that travels holds no keys: who brings them back here finds them still there.
        cloud: shownCloud(platform),
      });
    })
    .post('/import', async (c) => {
      const { config } = await bodyOf(c);
      if (!isRecord(config)) {
        return refuse(c, 400, '请选择导出的配置文件。', 'Please choose an exported configuration.');
      }
      for (const group of ['policy', 'models', 'tasks'] as const) {
        if (isRecord(config[group])) settings.merge(group, config[group]);
      }
      if (Array.isArray(config.banners)) settings.write('banners', config.banners);
      if (Array.isArray(config.suggestions)) settings.write('suggestions', config.suggestions);
      if (isRecord(config.cloud)) saveCloud(platform, { ...shownCloud(platform), ...config.cloud });
      return c.json(true);
    });
}

const listOf = <T>(value: unknown) => (Array.isArray(value) ? (value as T[]) : []);
