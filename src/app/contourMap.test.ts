/*
 * Pins what seed 7 draws, so that a change in the number or order of random draws shows up here.
 */
import { expect, test } from 'vitest';
import { buildContourMap } from '#app/contourMap.ts';

test('a seed stands for one sheet', () => {
  const { contours, ...margin } = buildContourMap(7);
  expect(margin).toEqual({
    peaks: [
      { x: 216, y: 228, label: '1238' },
      { x: 916, y: 573, label: '2292' },
    ],
    ticksTop: ['107°E', '108°E', '109°E', '110°E'],
    ticksLeft: ['31°N', '30°N', '29°N'],
    coordinate: 'N 30°05′ · E 108°46′',
  });
  // The four hills have 7, 6, 3 and 3 rings; every third is major, which gives 2 + 2 + 1 + 1.
  expect(contours).toHaveLength(19);
  expect(contours.filter((ring) => ring.major)).toHaveLength(6);
  expect(contours).toEqual(buildContourMap(7).contours);
  expect(contours[0].d).not.toBe(buildContourMap(403).contours[0].d);
});
