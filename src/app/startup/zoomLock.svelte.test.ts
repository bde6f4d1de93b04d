/*
 * Sends two touchend events in quick succession through the zoom lock, once close together and
 * once 48 pixels apart.
 */
import { expect, test } from 'vitest';
import '#app/startup/zoomLock.js';

test.each([
  ['the same place', 110, 405, false],
  ['the next answer', 100, 448, true],
])('a quick second tap on %s counts: %s', (_, clientX, clientY, counts) => {
  const [, second] = [
    [100, 400],
    [clientX, clientY],
  ].map(([x, y]) => {
    const finger = new Touch({ identifier: 1, target: document.body, clientX: x, clientY: y });
    const event = { changedTouches: [finger], bubbles: true, cancelable: true };
    return document.body.dispatchEvent(new TouchEvent('touchend', event));
  });
  // dispatchEvent returns false once a listener has called preventDefault, so false means the tap
  // was swallowed.
  expect(second).toBe(counts);
});
