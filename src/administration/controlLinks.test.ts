/*
 * Checks which link a path belongs to, with a trailing slash, a deeper page and a mere common
 * beginning.
 */
import { expect, test } from 'vitest';
import { currentLink } from '#administration/controlLinks.ts';

const links = ['/control', '/control/users', '/control/settings'].map((href) => ({ href }));

test.each([
  ['/control/', '/control'],
  ['/control/settings/db', '/control/settings'],
  ['/control/usersx', undefined],
])('%s belongs to %s', (path, href) => {
  expect(currentLink(links, path)?.href).toBe(href);
});
