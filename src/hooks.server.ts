import { existsSync, readFileSync } from 'node:fs';
import type { Handle } from '@sveltejs/kit/hooks';
import { dev } from '$app/env';
import parts from 'virtual:startup';

const STYLESHEET = /<link [^>]*rel="stylesheet"[^>]*>\s*/g;

const DEFAULT_TITLE = '<title>Tarnis</title>';

/** Whether this is the build for browsers of former years. */
const isFormer = Boolean(process.env.TARNIS_FORMER);

/** What the build has written. */
const MANIFEST = `.svelte-kit/${isFormer ? 'former/' : ''}output/client/.vite/manifest.json`;

interface BuiltFile {
  file: string;
  name?: string;
  src?: string;
  css?: string[];
}

/** The routes that most people begin with, and what the router asks for beside them. */
const FIRST_ROUTES =
  /routes\/(?:\+error|\(app\)\/(?:\+layout|\+page|dialogue\/\[id\]\/\+page))\.svelte"/;

const isFirstRoute = ({ src = '' }: BuiltFile) =>
  /\/nodes\/\d+\.js$/.test(src) && FIRST_ROUTES.test(readFileSync(src, 'utf8'));

/**
 * One start-up page serves all addresses but a few, most of all the chats. Their code and texts load
 * beside the client's, which could name them only once it runs.
 */
function pageCode() {
  if (dev || !existsSync(MANIFEST)) return '';
  const built: Record<string, BuiltFile> = JSON.parse(readFileSync(MANIFEST, 'utf8'));
  const files = Object.values(built);
  const stages = files.filter(({ name }) => name === 'frame' || name === 'chat');
  const code = [...stages, ...files.filter(isFirstRoute)];
  const links = [
    ...code.map(({ file }) => `<link rel="modulepreload" href="/${file}">`),
    ...stages.flatMap(({ css = [] }) =>
      css.map((file) => `<link rel="preload" as="style" crossorigin href="/${file}">`),
    ),
  ];
  const [desk, messages] = ['desk', 'messages'].map((stage) =>
    files.find(({ name }) => name === stage),
  );
  const later: Record<string, string | undefined> = {
    'texts.en-US': built['virtual:catalog/chats/en-US'].file,
    'texts.zh-CN': built['virtual:catalog/chats/zh-CN'].file,
    'desk.code': desk?.file,
    'desk.style': desk?.css?.[0],
    'messages.code': messages?.file,
    'messages.style': messages?.css?.[0],
  };
  const script = parts.code.replace(/%([\w.-]+)%/g, (_, name) => `/${later[name]}`);
  return `${links.join('')}<script>${script}</script>`;
}

/** A service elsewhere is asked by the client alone. */
const questions =
  dev || import.meta.env.VITE_SERVICE_ORIGIN ? '' : `<script>${parts.questions}</script>`;

/** Fills the parts of the start-up page in. Stylesheets stand behind the boot scene, which paints without them. */
function assemble(html: string, isRendered: boolean) {
  const [head, body] = html.split('</head>');
  const stylesheets = (head.match(STYLESHEET) ?? []).join('');
  const code = questions + (isRendered ? '' : pageCode());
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
