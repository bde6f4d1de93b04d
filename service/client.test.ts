import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { startService } from './testService.ts';

const client = mkdtempSync(join(tmpdir(), 'client-'));
afterAll(() => rmSync(client, { recursive: true }));
mkdirSync(join(client, '_tarnis/immutable'), { recursive: true });
writeFileSync(join(client, 'index.html'), 'start page');
writeFileSync(join(client, 'access.html'), 'sign-in page');
writeFileSync(join(client, '_tarnis/immutable/app.js'), 'script');
const { address } = await startService({ client });

test.each([
  ['/', 200, 'start page', 'no-cache'],
  ['/dialogue/any?q=1', 200, 'start page', null],
  ['/access?redirect=%2F', 200, 'sign-in page', null],
  ['/_tarnis/immutable/app.js', 200, 'script', 'public, max-age=31536000, immutable'],
  ['/_tarnis/immutable/old.js', 404, expect.any(String), null],
  ['/static/gone.png', 404, expect.any(String), null],
])('%s gives %i', async (path, status, text, cache) => {
  const response = await fetch(address + path);
  expect([response.status, await response.text()]).toEqual([status, text]);
  expect(response.headers.get('cache-control')).toBe(cache);
});

test('a player gets the part of a file that it asks for', async () => {
  const response = await fetch(`${address}/access.html`, { headers: { Range: 'bytes=0-3' } });
  expect([response.status, await response.text()]).toEqual([206, 'sign']);
});
