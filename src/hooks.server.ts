import type { Handle } from '@sveltejs/kit/hooks';
import parts from 'virtual:startup';

const STYLESHEET = /<link [^>]*rel="stylesheet"[^>]*>\s*/g;

const DEFAULT_TITLE = '<title>Tarnis</title>';

/** Fills the parts of the start-up page in. Stylesheets stand behind the boot scene, which paints without them. */
function assemble(html: string) {
  const [head, body] = html.split('</head>');
  const stylesheets = (head.match(STYLESHEET) ?? []).join('');
  const hasOwnTitle = head.lastIndexOf('<title>') > head.indexOf(DEFAULT_TITLE);
  return [head.replace(STYLESHEET, '').replace(hasOwnTitle ? DEFAULT_TITLE : '', ''), body]
    .join('</head>')
    .replace(/%startup\.(\w+)%/g, (_, name) =>
      name === 'stylesheets' ? stylesheets : parts[name],
    );
}

/** Runs where the pages are built and in development: the client itself has no server. */
export const handle: Handle = ({ event, resolve }) =>
  resolve(event, { transformPageChunk: ({ html }) => assemble(html) });
