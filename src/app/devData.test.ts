/*
 * Opens a page under an address, then a second one without the query, which must get its mode from
 * the session storage.
 */
import { expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';

test.each([
  ['http://127.0.0.1:5173/?data=worst', 'worst'],
  ['http://127.0.0.1:5173/?data=none', 'demo'],
  ['http://localhost:4180/?data=worst', 'demo'],
])('%s shows %s data, and so does the next page of the tab', async (address, expected) => {
  fakeStorage('sessionStorage');
  // The host is read on import, so each case needs a fresh module.
  vi.resetModules();
  vi.stubGlobal('location', new URL(address));
  const { devDataMode } = await import('#app/devData.ts');
  expect(devDataMode()).toBe(expected);
  vi.stubGlobal('location', new URL('/exam', address));
  expect(devDataMode()).toBe(expected);
});
