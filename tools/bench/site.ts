/*
 * Runs a Vite build of the page folder into a cache folder under node_modules, then answers
 * requests from there over a local HTTP server. The server starts only once the build is done. The
 * caller gets its address, and a close function to end it with.
 */
import { createServer } from 'node:http';
import { readFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { extname, join, resolve } from 'node:path';
import { svelte } from '@sveltejs/vite-plugin-svelte';
import tailwindcss from '@tailwindcss/vite';
import { build } from 'vite';
import { emojis } from '../emojis.ts';
import { plainIcons } from '../plainIcons.ts';
import { texts } from '../texts.ts';

const PAGE = resolve(import.meta.dirname, 'page');
const BUILT = resolve(import.meta.dirname, '../../node_modules/.cache/bench');
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
};

/** Builds the page that shows single components as the client ships them, and serves it. */
export async function openBenchSite() {
  // One module answers for both $app imports, which SvelteKit's own plugin would supply; that
  // isn't among the plugins below.
  const standIn = join(PAGE, 'navigation.ts');
  await build({
    configFile: false,
    root: PAGE,
    logLevel: 'error',
    plugins: [texts(), emojis(), plainIcons(), tailwindcss(), svelte({ configFile: false })],
    resolve: { alias: { '$app/navigation': standIn, '$app/state': standIn } },
    build: { outDir: BUILT, emptyOutDir: true, chunkSizeWarningLimit: Infinity },
  });
  const server = createServer(async (request, response) => {
    const path = new URL(request.url!, 'http://localhost').pathname;
    const file = join(BUILT, path === '/' ? 'index.html' : path);
    // A file that can't be read becomes null, hence a 404 with an empty body.
    const content = await readFile(file).catch(() => null);
    response.writeHead(content ? 200 : 404, {
      'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
    });
    response.end(content);
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, close: () => server.close() };
}
