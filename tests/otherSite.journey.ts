/*
 * Runs the built client on one site and the service on another, and takes a person from signing in
 * to signing out. The two need each other's address: the service is told which site may call it,
 * and the client has the service's address written into its code. So the client's server starts
 * first and asks for that address only when a file is requested. Relative addresses in the test
 * lead to the service, while pages of the client are named in full.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { createAdaptorServer } from '@hono/node-server';
import { expect, test as base } from '@playwright/test';
import { client } from '../service/client.ts';
import { chatOn, fillSignIn } from './chat.ts';
import { OwnService } from './ownService.ts';

// To a browser 127.0.0.1 and localhost are two sites: the cookie of one never reaches the other.

/** The built client, with the service's address where the build puts the one that it is given. */
function clientFor(service: () => string) {
  const files = client(resolve(import.meta.dirname, '../build'));
  // Matches only the void 0 between the brackets in (void 0)||(globalThis.location, so the
  // fallback to the page's own location stays in the code but is no longer reached.
  const place = /(?<=\()void 0(?=\)\|\|\(globalThis\.location)/;
  return createAdaptorServer({
    async fetch({ url }) {
      const file = await files.request(url);
      // Everything but scripts goes out as it was built.
      if (!url.endsWith('.js')) return file;
      const code = (await file.text()).replace(place, JSON.stringify(service()));
      // A new response has none of the file's headers, and browsers refuse a module script without
      // a JavaScript type.
      return new Response(code, { headers: { 'Content-Type': 'text/javascript' } });
    },
  });
}

interface Sites {
  site: string;
  service: OwnService;
}

const test = base.extend<{ sites: Sites }>({
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads here what it needs: nothing.
  sites: async ({}, use) => {
    // The function is called only on a request. The service is declared further down, so reading
    // its address right here would throw.
    const server = clientFor(() => service.address).listen(0, '127.0.0.1');
    // Port 0 lets the system choose, and the choice can be read only once the server listens.
    await once(server, 'listening');
    const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const service = new OwnService(':memory:', { TARNIS_ORIGINS: site });
    await service.start();
    await use({ site, service });
    await service.strikeDown();
    server.close();
  },
  // Depends on the sites, so they are up before anything uses the base address.
  baseURL: ({ sites }, use) => use(sites.service.address),
});

test('a client of another site signs in, asks, reads the answer and signs out', async ({
  page,
  sites: { site },
}) => {
  const { ask, thread } = chatOn(page);
  await fillSignIn(page, `${site}/access`, 'student@tarnis.local');
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(`${site}/`);
  await ask('什么是浮力');
  await expect(thread).toContainText('浮力：');
  // These come over the live connection alone.
  await expect(thread.getByRole('heading', { name: '继续追问' })).toBeVisible();

  const account = page.getByRole('button', { name: '李子墨的账号' });
  // A blob address means that the page fetched the picture itself; an img element alone can't send
  // an Authorization header.
  await expect(account.locator('img')).toHaveAttribute('src', /^blob:/);

  const token = await page.evaluate(() => localStorage.getItem('tarnis.session.v1'));
  const headers = { Authorization: `Bearer ${token}` };
  // Asks again at each call with the same token. 200 before and 401 after signing out show that
  // the service has ended the session, not just that the client has forgotten it.
  const me = () => page.request.get('/tarnis/platform/v2/identity/me', { headers });
  expect((await me()).status()).toBe(200);
  await account.click();
  await page.getByRole('menuitem', { name: '退出登录' }).click();
  await expect(page).toHaveURL(`${site}/access`);
  expect((await me()).status()).toBe(401);
});
