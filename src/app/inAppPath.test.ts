/*
 * Feeds toInAppPath two tables of addresses with the path or null expected of each, first for a
 * page on a web origin, then for one under the iOS shell's own scheme.
 */
import { expect, test, vi } from 'vitest';

vi.mock('#api/origin.ts', () => ({
  API_ORIGIN: 'https://service.example',
  PUBLIC_WEB_ORIGIN: 'https://service.example',
}));
const { toInAppPath } = await import('#app/inAppPath.ts');

test.each([
  ['/dialogue/abc?x=1#y', '/dialogue/abc?x=1#y'],
  ['https://app.example/exam', '/exam'],
  ['https://service.example/exam', '/exam'],
  ['tarnis://dialogue/abc', '/dialogue/abc'],
  ['TARNIS:///x?y=1#z', '/x?y=1#z'],
  ['com.brevond.tarnis://classroom/5', '/classroom/5'],
  ['tarnis://apix', '/apix'],
  ['https://evil.example/exam', null],
  ['//evil.example/exam', null],
  ['https://app.example//evil.example/x', null],
  ['tarnis:\\evil.example/x', '/evil.example/x'],
  ['tarnis://x/../api/y', null],
  ['tarnis://x/../tarnis/platform/v2', null],
  ['/x/../tarnis/platform/v2', null],
  ['/\\evil.example', null],
  ['javascript:alert(1)', null],
  ['', null],
  [null, null],
])('%s leads to %s', (address, path) => {
  expect(toInAppPath(address, 'https://app.example')).toBe(path);
});

// The origin here is not http, so an address that begins with it has that prefix swapped for a
// placeholder https page before parsing. Another host under the same scheme keeps its scheme, and
// a host that merely starts like the placeholder has another origin.
test.each([
  ['/exam?x=1', '/exam?x=1'],
  ['capacitor://localhost/exam', '/exam'],
  ['tarnis://exam', '/exam'],
  ['https://service.example/exam', '/exam'],
  ['capacitor://elsewhere/exam', null],
  ['https://page.invalid.evil.example/exam', null],
])('on an iPhone %s leads to %s', (address, path) => {
  expect(toInAppPath(address, 'capacitor://localhost')).toBe(path);
});
