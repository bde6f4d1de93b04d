/*
 * Runs gestures through PictureZoom without a browser. Each test opens a fresh zoom whose picture
 * callback computes its box from the zoom's current scale, origin and pan, so every gesture is
 * measured against the result of the one before. Times are passed in by hand, which lets taps
 * count as near or far apart without waiting.
 */
import { expect, test } from 'vitest';
import { PictureZoom, type Point } from '#community/preview/pictureZoom.svelte.ts';

/** A picture that fills a screen of 400 by 400 pixels. */
function open() {
  // The callback can refer to zoom before it is assigned because the constructor only stores it;
  // the first gesture calls it.
  const zoom: PictureZoom = new PictureZoom(
    () => ({ offsetWidth: 400, offsetHeight: 400, getBoundingClientRect: () => boxOf(zoom) }),
    () => ({ width: 400, height: 400 }),
  );
  return zoom;
}

/**
 * The origin is the point that scaling leaves in place: at scale 2.5 around 5 per cent, left is 20
 * * (1 - 2.5) = -30, plus the pan.
 */
function boxOf({ scale, origin, pan }: PictureZoom) {
  const start = (at: number, by: number) => (at / 100) * 400 * (1 - scale) + by;
  const [left, top, size] = [start(origin.x, pan.x), start(origin.y, pan.y), 400 * scale];
  return { left, top, right: left + size, width: size, height: size };
}

const at = (x: number, y = 200): Point => ({ x, y });

test.each([
  ['39 pixels', at(161), 0],
  ['40 pixels to the left', at(160), 1],
  ['60 pixels to the right', at(260), -1],
  ['further down than across', at(260, 280), 0],
])('a finger that moves %s', (_, end, turn) => {
  const zoom = open();
  zoom.touch([at(200)]);
  zoom.move([end]);
  expect(zoom.lift(end, [], 0)).toBe(turn);
  expect(zoom.pan).toEqual({ x: 0, y: 0 });
});

test('a double tap enlarges what lies below it, all of it can be reached, and another one ends it', () => {
  const zoom = open();
  const tap = (time: number) => {
    zoom.touch([at(20)]);
    zoom.lift(at(20), [], time);
  };
  tap(0);
  tap(200);
  expect(zoom.scale).toBe(2.5);
  expect(boxOf(zoom).left).toBeCloseTo(20 - 50);

  // The enlarged picture is 1000 wide, so its middle may move (1000 - 400) / 2 + 24 = 324 either
  // way, which leaves a gap of 24 at the edge.
  for (const [way, edge] of [
    [-900, 'right'],
    [900, 'left'],
  ] as const) {
    zoom.touch([at(200)]);
    zoom.move([at(200 + way)]);
    expect(zoom.lift(at(200 + way), [], 1000)).toBe(0);
    expect(boxOf(zoom)[edge]).toBeCloseTo(edge === 'left' ? 24 : 376);
  }
  tap(2000);
  tap(2200);
  expect(zoom).toMatchObject({ scale: 1, pan: { x: 0, y: 0 } });
});

test('after a pinch the finger that stays moves the picture without a jump, and turns nothing', () => {
  const zoom = open();
  zoom.touch([at(180), at(220)]);
  // The fingers go from 40 to 80 pixels apart, which doubles the scale.
  zoom.move([at(160), at(240)]);
  expect(zoom.scale).toBe(2);
  const { left } = boxOf(zoom);
  zoom.lift(at(240), [at(160)], 0);
  zoom.move([at(150)]);
  expect(boxOf(zoom).left).toBeCloseTo(left - 10);
  expect(zoom.lift(at(150), [], 900)).toBe(0);
});

test('the wheel grows in steps between its limits, around what the pointer shows', () => {
  const zoom = open();
  // Eight steps of 0.25 reach the limit of 3; the other twelve must change nothing.
  for (let turn = 0; turn < 20; turn++) zoom.wheel(true, at(100));
  expect(zoom.scale).toBe(3);
  expect(boxOf(zoom).left).toBeCloseTo(100 - 300);
  for (let turn = 0; turn < 20; turn++) zoom.wheel(false, at(300));
  expect(zoom).toMatchObject({ scale: 1, pan: { x: 0, y: 0 } });
});
