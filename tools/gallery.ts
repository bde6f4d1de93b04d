/*
 * Adds a page to Vite's development server, read from disk for each request and passed through
 * Vite's own HTML transforms.
 */
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Plugin } from 'vite';

const PAGE = resolve(import.meta.dirname, '../src/gallery/index.html');

/** Shows every shared component at `/gallery`, on the development server alone. */
export function gallery(): Plugin {
  return {
    name: 'tarnis-gallery',
    apply: 'serve',
    configureServer(server) {
      server.middlewares.use('/gallery', async (request, response, next) => {
        // The mount path is already cut off here: `/` and `/?a=1` get the page, `/x.ts` goes on to
        // the next handler.
        if (!/^\/?(\?|$)/.test(request.url ?? '')) return next();
        const page = await readFile(PAGE, 'utf8');
        response.setHeader('Content-Type', 'text/html');
        response.end(await server.transformIndexHtml('/gallery', page));
      });
    },
  };
}
