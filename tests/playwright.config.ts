import { resolve } from 'node:path';
import { defineConfig } from '@playwright/test';
import { findBrowser } from '../tools/browser.ts';

const port = Number(process.env.TARNIS_TEST_PORT ?? 4290);
const baseURL = `http://localhost:${port}`;

export default defineConfig({
  testDir: '.',
  testMatch: '*.journey.ts',
  outputDir: '../test-results/journeys',
  fullyParallel: true,
  // One service answers all of them, so more of them at once would only wait longer.
  workers: '50%',
  retries: process.env.CI ? 2 : 0,
  // A busy machine is no failure.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  reporter: [['line'], ['json', { outputFile: '../test-results/journeys.json' }]],
  use: {
    baseURL,
    // Everybody has been shown around already.
    storageState: {
      cookies: [],
      origins: [{ origin: baseURL, localStorage: [{ name: 'tarnis.tour.done', value: '1' }] }],
    },
    locale: 'zh-CN',
    trace: 'retain-on-failure',
    launchOptions: { executablePath: findBrowser() },
  },
  webServer: {
    command: 'node service/main.ts',
    cwd: resolve(import.meta.dirname, '..'),
    url: `${baseURL}/tarnis/system/v1/bootstrap`,
    env: { PORT: String(port), TARNIS_DATA: ':memory:', TARNIS_CONTROL: '1' },
  },
});
