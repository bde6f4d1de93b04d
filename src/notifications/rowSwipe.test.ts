/*
 * Drives `RowSwipe` with made-up pointer events and checks where the row comes to rest and whether
 * the push removes it.
 */
import { expect, test } from 'vitest';
import { RowSwipe } from '#notifications/rowSwipe.svelte.ts';

const finger = (clientX: number, timeStamp: number, clientY = 0) => ({
  pointerId: 1,
  clientX,
  clientY,
  timeStamp,
});

// With a width of 96, a row stays open when it would land beyond -81.6, so -70 closes and -90
// opens. The flick ends at only -24, so its speed alone removes it. A removed row keeps its
// offset, because `release` returns before settling.
test.each([
  ['a tremble', [-9], 200, false, 0],
  ['a short slow push', [-40, -70], 200, false, 0],
  ['a slow push as wide as what lies behind', [-50, -90], 200, false, -96],
  ['a far push', [-80, -135], 200, true, -135],
  ['a flick', [-12, -24], 0, true, -24],
  ['a pull to the right', [20, 50], 200, false, 0],
])('%s', (_, stops, pause, removes, offset) => {
  const swipe = new RowSwipe();
  swipe.press(finger(0, 0));
  let now = 0;
  for (const x of stops) swipe.move(finger(x, (now += 60)));
  expect(swipe.release(finger(stops.at(-1)!, now + pause))).toBe(removes);
  expect(swipe.offset).toBe(offset);
});

test('a finger that moves down scrolls the page, and a taken one removes nothing', () => {
  const swipe = new RowSwipe();
  swipe.press(finger(0, 0));
  expect(swipe.move(finger(-12, 20, 30))).toBe(false);
  expect(swipe.offset).toBe(0);

  // Letting go at -140 would remove the row, as that is beyond -129.6. `cancel` only settles it,
  // here open at -96.
  swipe.press(finger(0, 0));
  swipe.move(finger(-140, 900));
  swipe.cancel(finger(-140, 900));
  expect(swipe.offset).toBe(-96);
});
