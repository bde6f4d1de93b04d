import { expect, test } from 'vitest';
import { CompositionGuard } from '#composer/compositionGuard.ts';

const SAFARI = 'Mozilla/5.0 (Macintosh) AppleWebKit/605.1.15 Version/18.0 Safari/605.1.15';
const CHROME = 'Mozilla/5.0 (X11; Linux) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36';

test.each([
  ['Safari', SAFARI, [true, false]],
  ['Chrome', CHROME, [false, false]],
])('in %s the Enter right after a word belongs to it: %s', (_name, userAgent, taken) => {
  const guard = new CompositionGuard(userAgent);
  guard.end({ timeStamp: 1000 });
  const enter = { isComposing: false, timeStamp: 1010 };
  expect([guard.takes(enter), guard.takes(enter)]).toEqual(taken);
  guard.end({ timeStamp: 2000 });
  expect(guard.takes({ isComposing: false, timeStamp: 2500 })).toBe(false);
});
