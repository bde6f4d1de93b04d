import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono, type MiddlewareHandler } from 'hono';

const DAY = 86_400;

/** The built client. It knows its own paths: for every one of them it gets its start-up page. */
export function client(folder: string) {
  /** The build has compressed what gains by it. */
  const serve = (path?: string) =>
    serveStatic({
      ...(path ? { path: join(folder, path) } : { root: folder }),
      precompressed: true,
      onFound(file, c) {
        c.header('Cache-Control', keepingOf(file.slice(folder.length + 1)));
        c.header('Accept-Ranges', 'bytes');
      },
    });

  const app = new Hono();
  app.use(unchanged);
  app.use(serve());
  app.get('/access', serve('access.html'));
  // A missing file must not pass for a page.
  app.get('*', async (c, next) => {
    if (/^\/(tarnis|_tarnis|static)\/|\.\w{1,5}$/.test(c.req.path)) return c.notFound();
    await next();
  });
  app.get('*', serve('index.html'));
  return app;
}

/** How long browsers keep a file without asking for it again. */
function keepingOf(file: string) {
  // Another content has another name.
  if (/^_tarnis.(former.)?immutable/.test(file)) {
    return `public, max-age=${DAY * 365}, immutable`;
  }
  const isPictureOrTypeface = /\.(svg|png|ico|woff2?|ttf)(\.\w+)?$/.test(file);
  return isPictureOrTypeface ? `public, max-age=${DAY * 30}` : 'no-cache';
}

/** Who asks whether a file has changed need not get it again. */
const unchanged: MiddlewareHandler = async (c, next) => {
  await next();
  const changedAt = c.res.headers.get('last-modified');
  if (!changedAt || c.res.status !== 200 || c.req.header('if-modified-since') !== changedAt) return;
  await c.res.body?.cancel();
  c.res = new Response(null, { status: 304, headers: c.res.headers });
};
