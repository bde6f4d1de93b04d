import { spawnSync } from 'node:child_process';
import { findBrowser } from './browser.ts';
import { run } from './run.ts';

/** Without Chinese letters everything is narrower, and journeys measure what nobody sees. */
const hasChineseFont = () => {
  const { status, stdout } = spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' });
  return status === 0 && !!stdout.trim();
};

/** Installs Debian's packages, where that is possible. */
async function install(...packages: string[]) {
  console.log(`Installing ${packages.join(' and ')} …`);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  await run('apt-get', ['update', '-qq'], { env });
  await run('apt-get', ['install', '-y', '-qq', ...packages], { env });
}

/** Makes sure that there is a browser to test in, and says so when one has to be installed. */
export async function installBrowser(): Promise<string> {
  const isRoot = process.getuid?.() === 0;
  const found = findBrowser();
  if (found) {
    if (isRoot && process.env.CI && !hasChineseFont()) await install('fonts-noto-cjk');
    return found;
  }
  if (isRoot) {
    await install('chromium', 'fonts-noto-cjk');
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
