/*
 * Checks which Enter belongs to a word just completed: in Safari one within half a second after
 * the word's end is taken, once, while Chrome's goes through, though its user agent names Safari
 * too.
 */
import { expect, test } from 'vitest';
import { CompositionGuard } from '#composer/compositionGuard.ts';

const SAFARI = 'Mozilla/5.0 (Macintosh) AppleWebKit/605.1.15 Version/18.0 Safari/605.1.15';
const CHROME = 'Mozilla/5.0 (X11; Linux) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36';

test.each([
  ['Safari', SAFARI, 229, [true, false]],
  ['Safari without its code', SAFARI, 13, [true, false]],
  ['Chrome', CHROME, 13, [false, false]],
])('the Enter right after a word: %s', (_name, userAgent, keyCode, taken) => {
  const guard = new CompositionGuard(userAgent);
  guard.end({ timeStamp: 1000 });
  const enter = { isComposing: false, keyCode: 13, timeStamp: 1010 };
  expect([guard.takes({ ...enter, keyCode }), guard.takes(enter)]).toEqual(taken);
  // A gap of exactly 500 is already outside.
  guard.end({ timeStamp: 2000 });
  expect(guard.takes({ ...enter, timeStamp: 2500 })).toBe(false);
});
