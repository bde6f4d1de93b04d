import { type Context, Hono } from 'hono';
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
import type { CloudSettings } from '../settings.ts';

/** The connections as forms and files hold them: with a stand-in for each key, and for what headers say. */
export function shownCloud({ settings, vault }: Platform): CloudSettings {
  const config = settings.read('cloud');
  return {
    ...config,
    CLOUD_INFERENCE_KEYS: config.CLOUD_INFERENCE_KEYS.map((key) => vault.veil(key)),
    CLOUD_INFERENCE_CONFIGS: withHeaders(
      config.CLOUD_INFERENCE_CONFIGS,
      (value) => vault.veil(value) || value,
    ),
  };
}

/** Each connection's options with other values in their headers. */
const withHeaders = (
  configs: CloudSettings['CLOUD_INFERENCE_CONFIGS'],
  change: (value: string) => string,
) =>
  Object.fromEntries(
    Object.entries(configs).map(([place, config]) => [
      place,
      changeHeaders(recordOf(config), change),
    ]),
  );

/** Everything that the vault has sealed for the connections. */
function sealedIn({ CLOUD_INFERENCE_KEYS: keys, CLOUD_INFERENCE_CONFIGS: configs }: CloudSettings) {
  const headers = Object.values(configs).map((config) =>
    Object.values(recordOf(recordOf(config).headers)),
  );
  return [...keys, ...headers.flat().map(String)];
}

/** Takes over what a form or a file holds. A key that comes back as its stand-in stays as it was. */
export function saveCloud(c: Context, platform: Platform, form: unknown) {
  const { settings, vault } = platform;
  const known = sealedIn(settings.read('cloud'));
  const shown = { ...shownCloud(platform), ...recordOf(form) };
  const { CLOUD_INFERENCE_KEYS: keys, ...cloud } = settings.check(c, 'cloud', shown);
  const urls = cloud.CLOUD_INFERENCE_URLS.map((url) => url.trim().replace(/\/$/, ''));
  settings.write('cloud', {
    ...cloud,
    CLOUD_INFERENCE_CONFIGS: withHeaders(cloud.CLOUD_INFERENCE_CONFIGS, (value) =>
      vault.take(value, known),
    ),
    CLOUD_INFERENCE_URLS: urls,
    CLOUD_INFERENCE_KEYS: urls.map((_, index) => vault.take(keys[index] ?? '', known)),
  });
}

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
