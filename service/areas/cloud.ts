/*
 * Lets administrators read and save the connections to model services, see what these offer, and
 * try out a connection before saving it. Both routes that ask a single connection go through
 * `list`, which turns a failure into a readable refusal with status 400.
 */
import { type Context, Hono } from 'hono';
import { saveCloud, sealedIn, shownCloud } from '../answers/connections.ts';
import {
  changeHeaders,
  type Connection,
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
  const list = (c: Context, connection: Connection) =>
    listModels(connection).catch((error) => {
      // Without an answer the cause tells more: "connect ECONNREFUSED" instead of "fetch failed".
      const said = String(error.cause?.message || error.message).trim();
      const reason = said.replaceAll(connection.key || '\0', '…');
      // A SyntaxError means that the answer wasn't JSON, so the reader is told that no models were
      // listed instead of getting the parser's message.
      const isList = !(error instanceof SyntaxError);
      // The hint about `/v1` appears after a 404 or an unreadable answer, unless the address
      // already has a part such as `/v1` or `/v2`.
      const isBare = (!isList || /^404\b/.test(reason)) && !/\/v\d/.test(connection.url);
      return refuse(
        c,
        400,
        (isList ? reason : '这个地址没有列出模型') + (isBare ? '。地址的末尾常常是 /v1。' : ''),
        (isList ? reason : 'This address lists no models') +
          (isBare ? '. Most addresses end in /v1.' : ''),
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
      // The index is a position in the present list of connections; one that is out of range or
      // not a number finds nothing.
      const connection = connectionsOf(platform)[Number(c.req.param('index'))] ?? notFound(c);
      return c.json({ data: await list(c, connection) });
    })
    .post('/verify', async (c) => {
      const { url, key, config } = await bodyOf(c);
      const known = sealedIn(settings.read('cloud'));
      const take = (value: string) => vault.open(vault.take(value, known));
      // Built for this one request and not saved. A slash at the end of the address is dropped, so
      // `/v1/` is tried as `/v1`.
      const connection = {
        url: textOf(url).trim().replace(/\/$/, ''),
        key: take(textOf(key)),
        config: changeHeaders(recordOf(config), take),
      };
      return c.json({ data: await list(c, connection) });
    });
}
