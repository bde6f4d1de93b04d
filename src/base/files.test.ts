/*
 * Checks how a picture's type is found and how its size is fitted into bounds.
 */
import { expect, test } from 'vitest';
import { fittingSize, imageMimeType } from '#base/files.ts';

// `constructor` stands for endings that a plain object would find among its inherited members.
test.each([
  ['image/heic', { name: 'IMG_1.HEIF' }],
  ['image/png', { name: 'scan.jpg', type: 'image/png' }],
  ['', { name: 'png' }],
  ['', { name: 'notes.constructor' }],
])('the picture type %j of %j', (type, file) => {
  expect(imageMimeType(file)).toBe(type);
});

// With both bounds the tighter one wins: a height of 1000 gives 4000 × 1000 / 3000, rounded to
// 1333.
test.each([
  [{ width: 1600, height: 1200 }, 1600, 1600],
  [{ width: 1333, height: 1000 }, 1600, 1000],
  [{ width: 2000, height: 1500 }, null, 1500],
  [null, 4000, 3000],
])('4000 × 3000 becomes %j within %j × %j', (size, width, height) => {
  expect(fittingSize(4000, 3000, width, height)).toEqual(size);
});
