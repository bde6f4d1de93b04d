/*
 * Checks real route patterns, with and without a bracketed group folder, and shortcut names
 * against what isBuilt finds.
 */
import { expect, test } from 'vitest';
import { isBuilt } from '#app/coming.ts';

test.each([
  ['/', true],
  ['/dialogue/[id]', true],
  ['/(app)/dialogue/[id]', true],
  ['/nowhere', false],
  ['newChat', true],
  ['attachFile', false],
])('%s is built: %s', (destination, expected) => {
  expect(isBuilt(destination)).toBe(expected);
});
