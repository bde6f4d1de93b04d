import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';

/** The built client. It knows its own paths: for every one of them it gets its start-up page. */
export function client(folder: string) {
  const app = new Hono();
  app.use(
    serveStatic({
      root: folder,
      onFound(path, c) {
        const unchanging = path.startsWith(join(folder, '_tarnis', 'immutable'));
        c.header('Cache-Control', unchanging ? 'public, max-age=31536000, immutable' : 'no-cache');
        c.header('Accept-Ranges', 'bytes');
      },
    }),
  );
  app.get('/access', serveStatic({ path: join(folder, 'access.html') }));
  // A missing file must not pass for a page.
  app.get('*', async (c, next) => {
    if (/^\/(tarnis|_tarnis|static)\/|\.\w{1,5}$/.test(c.req.path)) return c.notFound();
    await next();
  });
  app.get('*', serveStatic({ path: join(folder, 'index.html') }));
  return app;
}
