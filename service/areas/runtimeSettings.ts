/*
 * Lets administrators read, change, export and import the service's settings, group by group. The
 * banners can be read by anybody signed in, because that route stands before
 * `.use(administrator)`; every route after it is for administrators. Single saves and imports go
 * through the same checks in `settings`, and banners are completed before they are written.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { saveCloud, shownCloud } from '../answers/connections.ts';
import {
  active,
  administrator,
  bodyOf,
  isRecord,
  now,
  recordOf,
  refuse,
  type Visit,
} from '../base/http.ts';
import { inReadersLanguage } from '../base/ownWords.ts';
import { saveRetrieval } from '../base/retrieval.ts';
import type { Platform } from '../platform.ts';
import type { Banner } from '../settings.ts';

/**
 * The groups that export and import treat alike. 'retrieval' and 'cloud' are not among them, as
 * they have functions of their own for saving.
 */
const GROUPS = ['policy', 'models', 'tasks', 'banners', 'suggestions', 'embedding'] as const;

/** The service-wide settings that administrators change, and the notices that everybody reads. */
export function runtimeSettings(platform: Platform) {
  const { settings } = platform;
  // Banners take two steps, check and then write, because `complete` has to work on a list that
  // has already been checked.
  const save = (c: Context, group: (typeof GROUPS)[number], given: unknown) =>
    group === 'banners'
      ? settings.write(group, complete(settings.check(c, group, given)))
      : settings.save(c, group, given);

  return new Hono<Visit>()
    .get('/banners', active, (c) => c.json(inReadersLanguage(c, settings.read('banners'))))
    .use(administrator)
    .post('/banners', async (c) => {
      const { banners } = await bodyOf(c);
      return c.json(save(c, 'banners', banners));
    })
    .post('/suggestions', async (c) => {
      const { suggestions } = await bodyOf(c);
      return c.json(settings.save(c, 'suggestions', suggestions));
    })
    .get('/models', (c) => c.json(settings.read('models')))
    .post('/models', async (c) => c.json(settings.save(c, 'models', await bodyOf(c))))

    .get('/export', (c) => {
      const groups = GROUPS.map((group) => [group, settings.read(group)]);
      // A file that travels holds no keys: who brings them back here finds them still there.
      const retrieval = { ...settings.read('retrieval'), embed_cloud_config: undefined };
      // JSON leaves out members that are undefined, so embed_cloud_config does not appear in the
      // exported file at all.
      return c.json({ ...Object.fromEntries(groups), retrieval, cloud: shownCloud(platform) });
    })
    .post('/import', async (c) => {
      const { config } = await bodyOf(c);
      // One known group is enough, so a partial file can be imported. recordOf comes first because
      // `in` throws on anything that is not an object.
      const isOurs = [...GROUPS, 'retrieval', 'cloud'].some((group) => group in recordOf(config));
      if (!isRecord(config) || !isOurs) {
        return refuse(c, 400, '请选择导出的配置文件。', 'Please choose an exported configuration.');
      }
      platform.store.together(() => {
        // Groups that the file does not contain keep their present settings.
        for (const group of GROUPS) if (group in config) save(c, group, config[group]);
        if ('retrieval' in config) saveRetrieval(c, platform, config.retrieval);
        if ('cloud' in config) saveCloud(c, platform, config.cloud);
      });
      return c.json(true);
    });
}

/** Pages tell banners apart by their ids; in a file from elsewhere these and more may be missing. */
function complete(banners: Banner[]): Banner[] {
  const known = new Set<string>();
  return banners.map((banner) => {
    // The first banner with an id keeps it; a repeated or empty one gets a new id. Ids 'a', 'a'
    // and none become 'a' and two fresh ones.
    const id = banner.id && !known.has(banner.id) ? banner.id : randomUUID();
    known.add(id);
    const usual = { type: 'info', title: '', content: '', dismissible: true, timestamp: now() };
    // Later spreads win: the banner's own fields replace the usual ones, and the id settled above
    // replaces both.
    return { ...usual, ...banner, id };
  });
}
