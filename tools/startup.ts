import { readdirSync, readFileSync } from 'node:fs';
import { join, parse, resolve } from 'node:path';
import { transform } from 'lightningcss';
import { minifySync, type Plugin } from 'vite';

/**
 * What the start-up page does before any module has loaded stands in `src/app/startup/`, in readable
 * files. `src/app.html` names them (`%startup.theme%`), and the page gets them small, with the syntax
 * and the prefixes of the oldest phones' web views.
 */
const FOLDER = resolve(import.meta.dirname, '../src/app/startup');
const OLDEST_BROWSERS = { chrome: 40 << 16, ios_saf: 8 << 16 };

const squeeze = {
  '.js': (file: string, source: string) =>
    minifySync(file, source, { module: false, compress: { target: 'es2015' } }).code,
  '.css': (file: string, source: string) =>
    transform({
      filename: file,
      code: Buffer.from(source),
      minify: true,
      targets: OLDEST_BROWSERS,
    }).code.toString(),
  '.html': (_file: string, source: string) => source.replace(/\s+/g, ' ').replace(/> </g, '><'),
};

export function startupParts(folder = FOLDER) {
  const parts: Record<string, string> = {};
  for (const file of readdirSync(folder)) {
    const { name, ext } = parse(file);
    if (!(ext in squeeze)) continue;
    const source = readFileSync(join(folder, file), 'utf8');
    parts[name] = squeeze[ext as keyof typeof squeeze](file, source);
  }
  return parts;
}

const ID = 'virtual:startup';

/** Serves `virtual:startup`: the parts by name. */
export function startup(): Plugin {
  return {
    name: 'tarnis-startup',
    resolveId: (id) => (id === ID ? '\0' + ID : undefined),
    load(id) {
      if (id !== '\0' + ID) return;
      for (const file of readdirSync(FOLDER)) this.addWatchFile(join(FOLDER, file));
      return `export default ${JSON.stringify(startupParts())};`;
    },
  };
}

/**
 * Only the first view of the sign-in page is rendered ahead, and that loads nothing lazily. Left in
 * that build, lazily loaded parts would have their stylesheets linked from every start-up page.
 */
export function lazyInBrowserOnly(): Plugin {
  const sources = resolve(import.meta.dirname, '../src/');
  return {
    name: 'tarnis-lazy-in-browser-only',
    apply: 'build',
    enforce: 'pre',
    resolveId(_id, importer, { kind }) {
      const isLazy = kind === 'dynamic-import' && importer?.startsWith(sources);
      if (isLazy && this.environment.name === 'ssr') return { id: 'node:module', external: true };
    },
  };
}
