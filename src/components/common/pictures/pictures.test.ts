/*
 * Checks the parts of the picture code that need no browser: size limits, file names, the matrices
 * that turn photos, and the three-finger gesture. Most cases are table rows whose last entries are
 * the expected result.
 */
import { expect, test } from 'vitest';
import { imageSizeLimits } from '#components/common/pictures/imageSizeLimits.ts';
import { pictureFile } from '#components/common/pictures/pictureFiles.ts';
import { ThreeFingerSwipe } from '#components/common/pictures/threeFingerSwipe.ts';
import { uprightTransform } from '#components/common/pictures/uprightImage.ts';

const service = (width?: number, height?: number) =>
  ({ file: { image_compression: { width, height } } }) as never;

// In the first row the cap of 1280 beats the wished width of 1600, while the height has no cap and
// keeps 1600. In the second, 0 and an empty text both fall back to the cap.
test.each([
  ['the service caps the user', true, { width: 1600, height: 1600 }, [1280], [1280, 1600]],
  ['0 sets no limit', true, { width: 0, height: '' }, [2048, 2048], [2048, 2048]],
  ['the wish counts only when switched on', false, { width: 100 }, [], [undefined, undefined]],
])('%s', (_, imageCompression, imageCompressionSize, cap, [width, height]) => {
  const settings = { imageCompression, imageCompressionSize } as never;
  expect(imageSizeLimits(settings, service(...cap))).toEqual({ width, height });
});

test.each([
  ['IMG_1.HEIC', 'image/heic', 'image/jpeg', 'IMG_1.jpg'],
  ['shot.webp', 'image/webp', 'image/jpeg', 'shot.jpg'],
  ['shot.PNG', 'image/png', 'image/png', 'shot.png'],
  ['anim.gif', 'image/gif', 'image/jpeg', 'anim.gif'],
])('%s prepared as %s becomes %s', (name, type, newType, newName) => {
  const file = pictureFile(new Blob([], { type: newType }), new File([], name, { type }));
  expect([file.name, file.type]).toEqual([newName, newType]);
});

// Where the first stored row and the first stored column belong in the upright picture.
test.each([
  [1, 'top', 'left'],
  [2, 'top', 'right'],
  [3, 'bottom', 'right'],
  [4, 'bottom', 'left'],
  [5, 'left', 'top'],
  [6, 'right', 'top'],
  [7, 'right', 'bottom'],
  [8, 'left', 'bottom'],
])(
  'orientation %d has its first row at the %s, its first column at the %s',
  (value, row, column) => {
    const [width, height] = [40, 30];
    // Orientations 5 to 8 swap the sides, so 40 × 30 becomes 30 × 40.
    const upright = value >= 5 ? [height, width] : [width, height];
    const [a, b, c, d, e, f] = uprightTransform(value, width, height);
    const sideOf = (x: number, y: number) => {
      // Maps the middle of an edge and divides by the upright size, so one part is 0.5 and the
      // other 0 or 1. For orientation 6 the first row's middle (20, 0) lands on (30, 20), which is
      // (1, 0.5): right.
      const [atX, atY] = [(a * x + c * y + e) / upright[0], (b * x + d * y + f) / upright[1]];
      if (atX === 0.5) return atY === 0 ? 'top' : 'bottom';
      return atX === 0 ? 'left' : 'right';
    };
    expect([sideOf(width / 2, 0), sideOf(0, height / 2)]).toEqual([row, column]);
  },
);

test('three fingers undo once for every 40 px to the left', () => {
  const swipe = new ThreeFingerSwipe();
  // The fingers move in turn and the average passes 40 only with the third, so its answer is the
  // one kept.
  const moveAll = (x: number) => [1, 2, 3].map((finger) => swipe.move(finger, x)).at(-1);
  for (const finger of [1, 2, 3]) swipe.down(finger, 500);
  // From 500, 480 is too little and 455 undoes; counting restarts there, so 410 undoes again at 45
  // px, and 460 redoes at 50 px.
  expect([480, 455, 430, 410, 460].map(moveAll)).toEqual([
    undefined,
    'undo',
    undefined,
    'undo',
    'redo',
  ]);
});
