import { resolve } from 'node:path';
import adapter from '@sveltejs/adapter-static';
import { sveltekit } from '@sveltejs/kit/vite';
import { defineConfig } from 'vite';

const built = resolve(import.meta.dirname, '../../../node_modules/.cache/bare');

/** The least that the same framework can be: one text field, drawn in the browser. */
export default defineConfig({
  cacheDir: `${built}/vite`,
  plugins: [
    sveltekit({
      appDir: '_tarnis',
      outDir: `${built}/kit`,
      adapter: adapter({ pages: `${built}/site`, fallback: 'index.html', precompress: true }),
    }),
  ],
});
