import type { Browser, Page, Request } from 'playwright-core';

/** A school's oldest phone: a sixth of this processor, 1.6 Mbit/s, and 150 ms to the service. */
const SLOWER = 6;
const NETWORK = {
  offline: false,
  latency: 150,
  downloadThroughput: 1_600_000 / 8,
  uploadThroughput: 1_600_000 / 8,
};

export async function openPhone(browser: Browser, token = '') {
  const context = await browser.newContext({
    locale: 'zh-CN',
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
  });
  await context.addInitScript((token) => {
    if (token) localStorage.setItem('tarnis.session.v1', token);
    // Nobody is shown around here.
    localStorage.setItem('tarnis.tour.done', '1');
    localStorage.setItem('tarnis.wrongbook.guide.v1', '1');
  }, token);
  return context.newPage();
}

/** From now on the page is as slow as on that phone. */
export async function slowDown(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Network.enable');
  await session.send('Network.emulateNetworkConditions', NETWORK);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
}

/** Collects what the page asks for from now on, of these kinds: each address once. */
export function requestsOf(page: Page, kinds: string[]) {
  const requests = new Map<string, Request>();
  page.on('request', (request) => {
    if (kinds.includes(request.resourceType())) requests.set(request.url(), request);
  });
  return requests;
}
