/*
 * Pins down the crop arithmetic with rectangles worked out by hand: new crops, limits, ratios,
 * handles, pinches, arrow keys and what a pointer takes hold of. The functions are pure, so each
 * case stands alone and needs no setup.
 */
import { expect, test } from 'vitest';
import {
  centeredCropRect,
  clampCropRect,
  cropHandleAt,
  fitCropRectToRatio,
  pinchCropRect,
  resizeCropRect,
  rotatedSize,
  stepCropRect,
  type CropHandle,
} from '#components/common/pictures/cropGeometry.ts';

const photo = { width: 4000, height: 3000 };
const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

// On end the picture is 3000 by 4000. At 16:9 the full width of 3000 gives a height of 1687.5, and
// half of the remaining 2312.5 is the 1156.25 above it.
test.each([
  ['free', photo, null, rect(0, 0, 4000, 3000)],
  ['square', photo, 1, rect(500, 0, 3000, 3000)],
  ['wide, on end', rotatedSize(photo, 90), 16 / 9, rect(0, 1156.25, 3000, 1687.5)],
  ['tiny', { width: 10, height: 8 }, 1, rect(1, 0, 8, 8)],
])('a new crop is as large as it can be: %s', (_, picture, ratio, expected) => {
  expect(centeredCropRect(picture, ratio)).toEqual(expected);
});

test('a picture smaller than the smallest crop is taken whole', () => {
  expect(clampCropRect(rect(3, 3, 1, 1), { width: 10, height: 8 })).toEqual(rect(0, 0, 10, 8));
});

test('a ratio is fitted around the middle, as far as the border lets it', () => {
  // The middle is at 600, 350. Only 350 lies above it, so a square around it can be at most 700
  // wide, although the crop was 1000.
  expect(fitCropRectToRatio(rect(100, 100, 1000, 500), 1, photo)).toEqual(rect(250, 0, 700, 700));
});

// The rows stop at the smallest size, at the border, and at the fixed corner. For `resize-nw` with
// ratio 2 the width grows to 300 and the height to 150, while the bottom right corner stays at
// 300, 200.
test.each<[CropHandle, number, number, number | null, ReturnType<typeof rect>]>([
  ['resize-se', -190, -95, null, rect(100, 100, 20, 20)],
  ['resize-w', 250, 0, null, rect(280, 100, 20, 100)],
  ['resize-w', -500, 0, null, rect(0, 100, 300, 100)],
  ['resize-e', 9000, 0, null, rect(100, 100, 3900, 100)],
  ['resize-n', 0, -50, 2, rect(100, 50, 300, 150)],
  ['resize-w', -100, 0, 2, rect(0, 100, 300, 150)],
  ['resize-nw', -100, 0, 2, rect(0, 50, 300, 150)],
  ['resize-se', 9000, 0, 2, rect(100, 100, 3900, 1950)],
])('%s by %d, %d with ratio %s', (handle, dx, dy, ratio, expected) => {
  expect(resizeCropRect(rect(100, 100, 200, 100), dx, dy, handle, ratio, photo)).toEqual(expected);
});

test('a pinch keeps the middle', () => {
  expect(pinchCropRect(rect(100, 100, 200, 100), 0.5, null, photo)).toEqual(
    rect(150, 125, 100, 50),
  );
});

// With Alt, Shift and a ratio, ten pixels down become 10 × 4/3 in width, from which the height of
// 310 follows. That fraction is why the sides are compared with `toBeCloseTo`.
test.each([
  ['ArrowRight', false, false, null, rect(101, 100, 400, 300)],
  ['ArrowUp', false, true, null, rect(100, 90, 400, 300)],
  ['ArrowRight', true, false, null, rect(100, 100, 401, 300)],
  ['ArrowDown', true, true, 4 / 3, rect(100, 100, 400 + 40 / 3, 310)],
])('%s with Alt %s and Shift %s', (key, altKey, shiftKey, ratio, expected) => {
  const stepped = stepCropRect(rect(100, 100, 400, 300), { key, altKey, shiftKey }, ratio, photo);
  for (const [side, value] of Object.entries(expected))
    expect(stepped[side as 'x']).toBeCloseTo(value);
});

// The box spans 100 to 300. The point 900, 100 lies far to its right but still on the line of its
// top edge, which counts.
test.each([
  [110, 90, 'resize-nw'],
  [900, 100, 'resize-n'],
  [200, 200, 'move'],
  [600, 600, 'none'],
])('a pointer at %d, %d takes %s', (x, y, handle) => {
  expect(cropHandleAt(x, y, rect(100, 100, 200, 200))).toBe(handle);
});
