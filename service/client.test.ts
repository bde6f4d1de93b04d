/*
 * Starts the service on a small made-up client in a temporary folder and fetches from it over
 * HTTP. The files have to be written before the service starts, and each has a short text of its
 * own, so the body shows which file was served. The tests cover pages, caching, ranges,
 * compression and files that have not changed.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { startService } from './testService.ts';

const client = mkdtempSync(join(tmpdir(), 'client-'));
afterAll(() => rmSync(client, { recursive: true }));
mkdirSync(join(client, '_tarnis/immutable'), { recursive: true });
writeFileSync(join(client, 'index.html'), 'start page');
writeFileSync(join(client, 'access.html'), 'sign-in page');
writeFileSync(join(client, '_tarnis/immutable/app.js'), 'script');
// Only this file has a compressed twin beside it, and only in Brotli.
writeFileSync(join(client, '_tarnis/immutable/app.js.br'), brotliCompressSync('script'));
writeFileSync(join(client, 'mark.png'), 'picture');
const { address } = await startService({ client });

// Paths that name no file get the start page, unless they look like a file or lie under a reserved
// folder. Those get 404 without a caching rule, so that a script no longer there is not answered
// with a page.
test.each([
  ['/', 200, 'start page', 'no-cache'],
  ['/dialogue/any?q=1', 200, 'start page', 'no-cache'],
  ['/access?redirect=%2F', 200, 'sign-in page', 'no-cache'],
  ['/_tarnis/immutable/app.js', 200, 'script', 'public, max-age=31536000, immutable'],
  ['/mark.png', 200, 'picture', 'public, max-age=2592000'],
  ['/_tarnis/immutable/old.js', 404, expect.any(String), null],
  ['/static/gone.png', 404, expect.any(String), null],
])('%s gives %i', async (path, status, text, cache) => {
  const response = await fetch(address + path);
  expect([response.status, await response.text()]).toEqual([status, text]);
  expect(response.headers.get('cache-control')).toBe(cache);
});

test('a player gets the part of a file that it asks for', async () => {
  // Both ends of a range count, so 0-3 is four bytes, the 'sign' of 'sign-in page'.
  const response = await fetch(`${address}/access.html`, { headers: { Range: 'bytes=0-3' } });
  expect([response.status, await response.text()]).toEqual([206, 'sign']);
});

test('files and answers travel in the best form that the browser takes', async () => {
  const encodingOf = async (path: string, accepted: string) =>
    (await fetch(address + path, { headers: { 'Accept-Encoding': accepted } })).headers.get(
      'content-encoding',
    );
  expect(await encodingOf('/_tarnis/immutable/app.js', 'gzip, br')).toBe('br');
  // Without br the plain file is sent, since no gzip twin was written. Answers of the service have
  // no twins and are compressed as gzip, even for a browser that also takes br.
  expect(await encodingOf('/_tarnis/immutable/app.js', 'gzip')).toBe(null);
  expect(await encodingOf('/tarnis/system/v1/bootstrap', 'gzip, br')).toBe('gzip');
});

test('a file that has not changed is not sent again', async () => {
  const first = await fetch(`${address}/index.html`);
  const ask = (since: string) =>
    fetch(`${address}/index.html`, { headers: { 'If-Modified-Since': since } });
  const again = await ask(first.headers.get('last-modified')!);
  expect([again.status, await again.text()]).toEqual([304, '']);
  // The date must be exactly the one sent before; any other one, like this, gets the whole file.
  expect((await ask('Mon, 01 Jan 2024 00:00:00 GMT')).status).toBe(200);
});
