import type { Handle } from '@sveltejs/kit/hooks';
import { dev } from '$app/env';
import parts from 'virtual:startup';
import { isFormer, readBuiltFiles } from '#app/startup/builtFiles.ts';

const STYLESHEET = /<link [^>]*rel="stylesheet"[^>]*>\s*/g;

const DEFAULT_TITLE = '<title>Tarnis</title>';

/**
 * One start-up page serves all addresses but a few. Code and texts load beside the client's, which could
 * name them only once it runs.
 */
function pageCode(stylesheets: string) {
  const files = dev ? undefined : readBuiltFiles();
  if (!files) return '';
  const wanted = files.everywhere.filter((file) => !stylesheets.includes(file));
  const links = wanted.map((file) =>
    file.endsWith('.css')
      ? `<link rel="preload" as="style" crossorigin href="/${file}">`
      : `<link rel="modulepreload" href="/${file}">`,
  );
  const script = parts.code.replace(/%([\w.-]+)%/g, (_, name) => files.later[name]);
  return `${links.join('')}<script>${script}</script>`;
}

/** A service elsewhere is asked by the client alone. */
const questions =
  dev || import.meta.env.VITE_SERVICE_ORIGIN ? '' : `<script>${parts.questions}</script>`;

/** Fills the parts of the start-up page in. Stylesheets stand behind the boot scene, which paints without them. */
function assemble(html: string, isRendered: boolean) {
  const [head, body] = html.split('</head>');
  const stylesheets = (head.match(STYLESHEET) ?? []).join('');
  const code = questions + (isRendered ? '' : pageCode(stylesheets));
  // A page that is there finds its own letters, and needs their typeface later than its code.
  const filled: Record<string, string> = {
    ...parts,
    stylesheets,
    ...(isFormer ? { former: '' } : {}),
    ...(isRendered ? { typeface: '', letters: '' } : {}),
  };
  const hasOwnTitle = head.lastIndexOf('<title>') > head.indexOf(DEFAULT_TITLE);
  return [head.replace(STYLESHEET, '').replace(hasOwnTitle ? DEFAULT_TITLE : '', '') + code, body]
    .join('</head>')
    .replace(/%startup\.(\w+)%/g, (_, name) => filled[name]);
}

/** Runs where the pages are built and in development: the client itself has no server. */
export const handle: Handle = ({ event, resolve }) =>
  resolve(event, {
    transformPageChunk: ({ html }) => assemble(html, Boolean(event.route.id)),
  });
