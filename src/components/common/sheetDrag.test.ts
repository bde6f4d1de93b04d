/*
 * Plays pulls with made-up times, 40 ms between moves.
 */
import { expect, test } from 'vitest';
import { SheetDrag } from '#components/common/sheetDrag.svelte.ts';

// At 400 px the limit is 112 px (0.28 × 400): a slow 100 stays and 120 closes, while a flick of 40
// needs its speed.
test.each([
  ['a tremble', [8], 200, false],
  ['a slow short pull', [50, 100], 200, false],
  ['a slow long pull', [60, 120], 200, true],
  ['a flick', [20, 40], 0, true],
  ['a pull that turns upwards', [130, -30], 0, false],
])('%s of a sheet 400 px high', (_, stops, pause, closes) => {
  const drag = new SheetDrag(() => 400);
  drag.press(0, 0);
  let now = 0;
  for (const y of stops) drag.move(y, (now += 40));
  expect(drag.release(now + pause)).toBe(closes);
  expect(drag.offset > 0).toBe(closes);
});
