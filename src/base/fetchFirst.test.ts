/*
 * Plays Firefox with a stubbed browser and network, and follows one piece of code through two
 * failed attempts to a successful one and a repeated one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fetchFirst } from '#base/fetchFirst.ts';

afterEach(() => vi.unstubAllGlobals());

test('Firefox imports no code before all of its files have come, and each comes once', async () => {
  // Has to come before `fetchFirst` is called, which reads the user agent once and otherwise hands
  // `load` back unchanged.
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 Gecko/20100101 Firefox/140.0' });
  const fetch = vi.fn(async (_file: string) => new Response('code'));
  vi.stubGlobal('fetch', fetch);
  const load = vi.fn((module: () => Promise<unknown>) => module());
  const loadCode = fetchFirst(load as Parameters<typeof fetchFirst>[0]);
  // As it stands in the built code: a real import would ask for the file.
  const module = Object.assign(async () => 'dialog', { toString: () => '()=>import(`./a.js`)' });
  const dialog = () => loadCode(module, ['/code/b.js'], 'https://tarnis.test/code/page.js');

  fetch.mockRejectedValueOnce(new TypeError('NetworkError'));
  await expect(dialog()).rejects.toThrow();
  fetch.mockResolvedValueOnce(new Response('', { status: 502 }));
  await expect(dialog()).rejects.toThrow();
  expect(load).not.toHaveBeenCalled();

  fetch.mockClear();
  expect(await dialog()).toBe('dialog');
  expect(await dialog()).toBe('dialog');
  // Only `b.js` is left to fetch: `a.js`, found in the text of the import, had already arrived
  // during the failed attempts. The second call finds both there.
  expect(fetch.mock.calls.map(([file]) => file)).toEqual(['https://tarnis.test/code/b.js']);
});
