import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';

/** The built client. Unknown paths are its own: it shows their page, or says that there is none. */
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
  app.get('*', serveStatic({ path: join(folder, 'index.html') }));
  return app;
}
