import adapter from '@sveltejs/adapter-static';
import { sveltekit } from '@sveltejs/kit/vite';
import tailwindcss from '@tailwindcss/vite';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './tools/browser.ts';
import { chunks } from './tools/chunks.ts';
import { emojis } from './tools/emojis.ts';
import { exportFonts } from './tools/exportFonts.ts';
import { OLDEST } from './tools/former/oldest.ts';
import { gallery } from './tools/gallery.ts';
import { lateCode } from './tools/lateCode.ts';
import { plainIcons } from './tools/plainIcons.ts';
import { lazyInBrowserOnly, startup } from './tools/startup.ts';
import { texts } from './tools/texts.ts';

/** The same client is built twice: the second time for browsers of former years (`tools/former/`). */
const isFormer = Boolean(process.env.TARNIS_FORMER);

const servicePort = Number(process.env.TARNIS_SERVICE_PORT ?? 4180);

export default defineConfig({
  plugins: [
    texts(),
    emojis(),
    exportFonts(),
    gallery(),
    plainIcons(),
    lateCode(),
    chunks(),
    startup(),
    lazyInBrowserOnly(),
    tailwindcss(),
    sveltekit({
      appDir: isFormer ? '_tarnis/former' : '_tarnis',
      outDir: isFormer ? '.svelte-kit/former' : '.svelte-kit',
      files: { assets: 'public' },
      adapter: adapter({
        pages: isFormer ? '.svelte-kit/former/pages' : 'build',
        fallback: 'index.html',
        precompress: !isFormer,
      }),
      // The page rendered ahead also answers with a slash behind its address.
      paths: { relative: false },
    }),
  ],
  // Several dev servers or test runs in one checkout each need their own cache of prepared packages.
  cacheDir: `node_modules/.vite/${process.env.TARNIS_CACHE ?? 'main'}`,
  build: {
    // The large ones are loaded when they are first needed.
    chunkSizeWarningLimit: 4000,
    // On a slow machine it would tell everybody who starts Tarnis which plugins took long.
    rolldownOptions: { checks: { bundlerTimings: false } },
    // Styles are translated afterwards.
    ...(isFormer
      ? { target: Object.entries(OLDEST).map((one) => one.join('')), cssTarget: 'chrome120' }
      : {}),
  },
  // Packages behind a lazy import are prepared at the start too: found later, they reload the page.
  // Tests prepare them anew each time, since a reload breaks the test that runs.
  optimizeDeps: {
    entries: ['src/**/*.{svelte,ts}', '!src/**/*.test.ts'],
    force: Boolean(process.env.VITEST),
  },
  server: {
    // Component tests have no service; what they ask for stays unanswered.
    proxy: process.env.VITEST
      ? {}
      : {
          '^/tarnis/(platform|system|inference|control)': `http://127.0.0.1:${servicePort}`,
          '/tarnis/realtime': { target: `http://127.0.0.1:${servicePort}`, ws: true },
        },
  },
  test: {
    // On a busy machine things take longer; what never comes fails all the same.
    testTimeout: 120_000,
    retry: process.env.CI ? 1 : 0,
    hookTimeout: 120_000,
    setupFiles: ['./tools/testPatience.ts'],
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'modules',
          environment: 'node',
          // Half the work of processes.
          pool: 'threads',
          include: ['{src,service,tools}/**/*.test.ts'],
          exclude: ['**/*.svelte.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'components',
          include: ['src/**/*.svelte.test.ts'],
          setupFiles: ['./tools/componentTestSetup.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
    ],
  },
});
