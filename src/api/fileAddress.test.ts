/*
 * Pins which addresses `fileAddress` lets through by comparing its result with the exact string or
 * null in one table.
 */
import { expect, test } from 'vitest';
import { fileAddress } from '#api/fileAddress.ts';

const resource = (id: string) => `/tarnis/platform/v2/resources/${id}/content`;

// '..' gives null because an id may not begin with a dot; otherwise it would climb out of the
// resources path.
test.each([
  ['file-7.pdf', 'file', resource('file-7.pdf')],
  ['https://school.test/a.png', 'image', 'https://school.test/a.png'],
  ['data:image/png;base64,AAAA', 'image', 'data:image/png;base64,AAAA'],
  ['data:text/html,<script>', 'image', null],
  ['data:image/png;base64,AAAA', 'file', null],
  ['javascript:alert(1)', 'file', null],
  ['..', 'file', null],
  ['../people/1', 'file', null],
  ['a/b', 'image', null],
  ['//elsewhere.test/a.png', 'image', null],
  ['', 'file', null],
])('%s (%s) leads to %s', (url, type, address) => {
  expect(fileAddress({ url, type })).toBe(address);
});
