/*
 * Sends real touch events to a nav element to show that its class decides whether a pull counts.
 */
import { expect, test, vi } from 'vitest';
import { watchPullToRefresh } from '#app/viewportPull.ts';

test.each([
  ['the top bar', 'tn-nav', true],
  ["an answer's map", 'tn-response-answer-map', false],
])('pulling %s down refreshes the page: %s', (_, className, expected) => {
  const nav = document.body.appendChild(document.createElement('nav'));
  nav.className = className;
  const onReady = vi.fn();
  const stop = watchPullToRefresh(onReady);
  // 600 px is enough in any window: even the smallest span of 120 gives 600 * 66 / 450 = 88, above
  // 64.
  for (const [type, clientY] of [
    ['touchstart', 0],
    ['touchmove', 600],
  ] as const) {
    const touches = [new Touch({ identifier: 1, target: nav, clientY })];
    nav.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  }
  expect(onReady.mock.calls.flat().includes(true)).toBe(expected);
  stop();
  nav.remove();
});
