import { existsSync, readFileSync } from 'node:fs';

/** Whether this is the build for browsers of former years. */
export const isFormer = Boolean(process.env.TARNIS_FORMER);

/** What the build has written. */
const OUTPUT = `.svelte-kit/${isFormer ? 'former/' : ''}output/client/`;
const MANIFEST = `${OUTPUT}.vite/manifest.json`;
const FOLDER = `_tarnis/${isFormer ? 'former/' : ''}immutable/`;

/** A file that only passes on what another one has. Nobody loads it: see `tools/chunks.ts`. */
export const PASSED_ON = /^export\s*\{([^}]+)\}\s*from\s*["'`]([^"'`]+)["'`];?\s*$/;

interface BuiltFile {
  file: string;
  name?: string;
  src?: string;
  css?: string[];
  imports?: string[];
}

type Built = Record<string, BuiltFile>;

/** All files of code that these need, and their stylesheets. */
function neededBy(keys: string[], built: Built) {
  const needed = new Set(keys);
  for (const key of needed) for (const next of built[key].imports ?? []) needed.add(next);
  const files = [...needed]
    .map((key) => built[key])
    .filter(({ file }) => !PASSED_ON.test(readFileSync(OUTPUT + file, 'utf8')));
  return new Set([...files.map(({ file }) => file), ...files.flatMap(({ css = [] }) => css)]);
}

/** `(app)/wrongbook/[id]` as a pattern for addresses. */
const patternOf = (route: string) =>
  route
    .replace(/\([^)]*\)\//g, '')
    .replace(/\[\.{3}\w+\]/g, '.*')
    .replace(/\[\w+\]/g, '[^/]+');

/**
 * The router names the files of a page only once it runs. Until then the start-up page asks for them: for
 * what stands around all pages, and for what is the address's own.
 */
export function readBuiltFiles() {
  if (!existsSync(MANIFEST)) return undefined;
  const built: Built = JSON.parse(readFileSync(MANIFEST, 'utf8'));
  const nodes = new Map<string, string>();
  for (const [key, { src = '' }] of Object.entries(built)) {
    if (!/\/nodes\/\d+\.js$/.test(src)) continue;
    const [, route] = readFileSync(src, 'utf8').match(/routes\/(.*\+\w+)\.svelte"/) ?? [];
    if (route) nodes.set(route, key);
  }
  const nodesOf = (routes: string[]) => routes.flatMap((route) => nodes.get(route) ?? []);

  const everywhere = neededBy(nodesOf(['+layout', '+error', '(app)/+layout']), built);
  const pages = [...nodes.keys()]
    .filter((route) => route.endsWith('+page') && !route.startsWith('access/'))
    .map((route) => {
      const folders = route.split('/').slice(0, -1);
      const layouts = folders.map((_, end) => [...folders.slice(0, end + 1), '+layout'].join('/'));
      const files = neededBy(nodesOf([...layouts, route]), built).difference(everywhere);
      return [patternOf(folders.map((folder) => `${folder}/`).join('')), ...files];
    })
    // An address of its own comes before one that stands for many.
    .toSorted(([one], [other]) => one.split('[').length - other.split('[').length);

  const later: Record<string, string> = { pages: pages.map((page) => page.join(' ')).join('|') };
  for (const stage of ['desk', 'messages']) {
    const key = Object.keys(built).find((key) => built[key].name === stage);
    const files = key ? neededBy([key], built).difference(everywhere) : [];
    later[stage] = [...files].join(' ');
  }
  for (const part of ['chats', 'others'])
    for (const locale of ['en-US', 'zh-CN'])
      later[`${part}.${locale}`] = built[`virtual:catalog/${part}/${locale}`].file;
  for (const name in later) later[name] = later[name].replaceAll(FOLDER, '');
  later.folder = `/${FOLDER}`;
  return { everywhere: [...everywhere], later };
}
