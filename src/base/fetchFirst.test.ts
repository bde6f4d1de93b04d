import { afterEach, expect, test, vi } from 'vitest';
import { fetchFirst } from '#base/fetchFirst.ts';

afterEach(() => vi.unstubAllGlobals());

test('Firefox imports no code before all of its files have come, and each comes once', async () => {
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 Gecko/20100101 Firefox/140.0' });
  const fetch = vi.fn(async (_file: string) => new Response('code'));
  vi.stubGlobal('fetch', fetch);
  const load = vi.fn((module: () => Promise<unknown>) => module());
  const loadCode = fetchFirst(load as Parameters<typeof fetchFirst>[0]);
  const dialog = () => loadCode(async () => 'dialog', ['/a.js', '/b.js'], '');

  fetch.mockRejectedValueOnce(new TypeError('NetworkError'));
  await expect(dialog()).rejects.toThrow();
  fetch.mockResolvedValueOnce(new Response('', { status: 502 }));
  await expect(dialog()).rejects.toThrow();
  expect(load).not.toHaveBeenCalled();

  expect(await dialog()).toBe('dialog');
  fetch.mockClear();
  expect(await dialog()).toBe('dialog');
  expect(fetch).not.toHaveBeenCalled();
});
