/*
 * Checks the estimate of the iOS insets against a table of phones in both orientations, a tablet
 * and an Android screen.
 */
import { expect, test } from 'vitest';
import { estimateIosSafeAreaInsets } from '#app/native/safeArea.ts';

test.each([
  ['ios', 393, 852, [59, 0, 34, 0]],
  ['ios', 852, 393, [0, 59, 21, 59]],
  ['ios', 780, 360, [0, 50, 21, 50]],
  ['ios', 844, 380, [0, 47, 21, 47]],
  ['ios', 812, 375, [0, 44, 21, 44]],
  ['ios', 667, 375, [0, 0, 0, 0]],
  ['ios', 375, 667, [20, 0, 0, 0]],
  ['ios', 820, 1180, [24, 0, 20, 0]],
  ['android', 393, 852, [0, 0, 0, 0]],
])('%s hides of %i × %i: %j', (platform, width, height, expected) => {
  // With an empty user agent only the short side can tell a tablet, as the 820 in 820 × 1180 does.
  const phone = { platform, width, height, userAgent: '', touchPoints: 5, statusBar: 0 };
  const { top, right, bottom, left } = estimateIosSafeAreaInsets(phone);
  expect([top, right, bottom, left]).toEqual(expected);
});
