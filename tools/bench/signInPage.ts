/*
 * Loads the sign-in page once and yields a single figure: the gzipped size of its documents,
 * scripts and stylesheets, each compressed by itself, as a share of the budget.
 */
import { gzipSync } from 'node:zlib';
import type { Browser } from 'playwright-core';
import { startClient } from './client.ts';
import type { Figure } from './figure.ts';

/** Compressed, without typefaces and pictures: what stands between a visitor and the sign-in form. */
const BUDGET_KB = 160;

export async function* signInFigures(browser: Browser): AsyncGenerator<Figure> {
  const { address, close } = await startClient();
  const page = await browser.newPage();
  const loads: Promise<number>[] = [];
  // Listens before the page is opened, or the first responses would be missed.
  page.on('response', (response) => {
    if (['document', 'script', 'stylesheet'].includes(response.request().resourceType()))
      loads.push(response.body().then((body) => gzipSync(body).length));
  });
  await page.goto(`${address}/access`);
  await page.locator('form').waitFor();
  await page.waitForLoadState('networkidle');
  const sizes = await Promise.all(loads);
  await page.close();
  await close();

  // A kB is 1,000 bytes here: 120,000 bytes are 120 kB and give a ratio of 0.75.
  const kilobytes = sizes.reduce((sum, size) => sum + size, 0) / 1000;
  const name = `sign-in page: ${kilobytes.toFixed(0)} kB beside its budget of ${BUDGET_KB} kB`;
  yield { name, ratio: kilobytes / BUDGET_KB, limit: 1 };
}
