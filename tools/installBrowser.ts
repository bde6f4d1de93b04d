import { findBrowser } from './browser.ts';
import { run } from './run.ts';

/** Makes sure that there is a browser to test in, and says so when one has to be installed. */
export async function installBrowser(): Promise<string> {
  const found = findBrowser();
  if (found) return found;
  if (process.getuid?.() === 0) {
    console.log('No Chromium found: installing the package "chromium" …');
    const env = { DEBIAN_FRONTEND: 'noninteractive' };
    await run('apt-get', ['update', '-qq'], { env });
    await run('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-cjk'], { env });
  } else {
    console.log('No Chromium found: installing the one that Playwright brings …');
    await run('playwright', ['install', 'chromium']);
    const { chromium } = await import('@playwright/test');
    process.env.TARNIS_BROWSER = chromium.executablePath();
  }
  const installed = findBrowser();
  if (!installed) throw new Error('No browser to test in: name one with TARNIS_BROWSER');
  return installed;
}
