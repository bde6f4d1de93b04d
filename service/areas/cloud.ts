import { type Context, Hono } from 'hono';
import { saveCloud, sealedIn, shownCloud } from '../answers/connections.ts';
import {
  changeHeaders,
  connectionsOf,
  listModels,
  offersOf,
  providerModels,
} from '../answers/providers.ts';
import {
  administrator,
  bodyOf,
  notFound,
  recordOf,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Platform } from '../platform.ts';

/** The administrators' connections to further model services. */
export function cloud(platform: Platform) {
  const { settings, vault } = platform;
  /** Asks a connection for its models; what goes wrong is for the administrator to read. */
  const list = (c: Context, connection: Parameters<typeof listModels>[0]) =>
    listModels(connection).catch((error) => {
      const reason = String(error.message).replaceAll(connection.key || '\0', '…');
      return refuse(
        c,
        400,
        `连接失败，请检查地址和权限：${reason}`,
        `Could not connect: ${reason}`,
      );
    });

  return new Hono<Visit>()
    .use(administrator)
    .get('/config', (c) => c.json(shownCloud(platform)))
    .post('/config/update', async (c) => {
      saveCloud(c, platform, await bodyOf(c));
      // From now on these ids mean the providers' models.
      await providerModels(platform);
      return c.json(shownCloud(platform));
    })

    .get('/models', async (c) => {
      const lists = connectionsOf(platform).map((connection) =>
        offersOf(platform, connection, true),
      );
      return c.json({ data: (await Promise.all(lists)).flat() });
    })
    .get('/models/:index', async (c) => {
      const connection = connectionsOf(platform)[Number(c.req.param('index'))] ?? notFound(c);
      return c.json({ data: await list(c, connection) });
    })
    .post('/verify', async (c) => {
      const { url, key, config } = await bodyOf(c);
      const known = sealedIn(settings.read('cloud'));
      const take = (value: string) => vault.open(vault.take(value, known));
      const connection = {
        url: textOf(url).trim().replace(/\/$/, ''),
        key: take(textOf(key)),
        config: changeHeaders(recordOf(config), take),
      };
      return c.json({ data: await list(c, connection) });
    });
}
