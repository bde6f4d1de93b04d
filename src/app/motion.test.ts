/*
 * Pins down how routeDirection names a navigation by section, depth and type.
 */
import { expect, test } from 'vitest';
import { routeDirection } from '#app/motion.ts';

// Going through the history counts as back within a section, even to a deeper page; a trailing
// slash makes no difference.
test.each([
  ['forward', '/wrongbook', '/wrongbook/12', 'link'],
  ['back', '/wrongbook/12', '/wrongbook', 'link'],
  ['replace', '/wrongbook/12', '/wrongbook/13', 'link'],
  ['lateral', '/wrongbook', '/exam', 'link'],
  ['back', '/exam', '/exam/3', 'popstate'],
  ['lateral', '/exam', '/wrongbook', 'popstate'],
  ['replace', '/exam/', '/exam', 'link'],
  ['lateral', '/', '/exam', 'link'],
] as const)('%s from %s to %s by %s', (direction, from, to, type) => {
  expect(routeDirection(from, to, type)).toBe(direction);
});
