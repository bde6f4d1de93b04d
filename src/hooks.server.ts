import { existsSync, readFileSync } from 'node:fs';
import type { Handle } from '@sveltejs/kit/hooks';
import { dev } from '$app/env';
import parts from 'virtual:startup';

const STYLESHEET = /<link [^>]*rel="stylesheet"[^>]*>\s*/g;

const DEFAULT_TITLE = '<title>Tarnis</title>';

/** What the build has written. */
const MANIFEST = '.svelte-kit/output/client/.vite/manifest.json';

/**
 * One start-up page serves all addresses but a few, most of all the chats. Their code loads beside the
 * client's, which could name it only once it runs.
 */
function pageCode() {
  if (dev || !existsSync(MANIFEST)) return '';
  const built: { name?: string; file: string }[] = Object.values(
    JSON.parse(readFileSync(MANIFEST, 'utf8')),
  );
  return built
    .filter(({ name }) => name === 'frame' || name === 'chat')
    .map(({ file }) => `<link rel="modulepreload" href="/${file}">`)
    .join('');
}

/** Fills the parts of the start-up page in. Stylesheets stand behind the boot scene, which paints without them. */
function assemble(html: string, code: string) {
  const [head, body] = html.split('</head>');
  const stylesheets = (head.match(STYLESHEET) ?? []).join('');
  const hasOwnTitle = head.lastIndexOf('<title>') > head.indexOf(DEFAULT_TITLE);
  return [head.replace(STYLESHEET, '').replace(hasOwnTitle ? DEFAULT_TITLE : '', '') + code, body]
    .join('</head>')
    .replace(/%startup\.(\w+)%/g, (_, name) =>
      name === 'stylesheets' ? stylesheets : parts[name],
    );
}

/** Runs where the pages are built and in development: the client itself has no server. */
export const handle: Handle = ({ event, resolve }) =>
  resolve(event, {
    transformPageChunk: ({ html }) => assemble(html, event.route.id ? '' : pageCode()),
  });
