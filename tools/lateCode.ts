import { resolve } from 'node:path';
import type { Plugin } from 'vite';

const EXPORT = 'export const __vitePreload = ';
const FETCH_FIRST = resolve(import.meta.dirname, '../src/base/fetchFirst.ts');

/** Code that did not arrive can be asked for again, in Firefox too: see `src/base/fetchFirst.ts`. */
export function lateCode(): Plugin {
  return {
    name: 'tarnis-late-code',
    apply: 'build',
    transform: {
      filter: { id: /^\0vite\/preload-helper\.js$/ },
      handler(code) {
        if (!code.includes(EXPORT)) this.error('Vite has another way to load code.');
        return `import { fetchFirst } from ${JSON.stringify(FETCH_FIRST)};
          ${code.replace(EXPORT, 'const load = ')};
          export const __vitePreload = fetchFirst(load);`;
      },
    },
  };
}
