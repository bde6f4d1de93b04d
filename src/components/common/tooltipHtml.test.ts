/*
 * Pins which declarations `keepLengths` lets through and how it joins them: `calc()`, `rem` and a
 * padding of two values drop out.
 */
import { expect, test } from 'vitest';
import { keepLengths } from '#components/common/tooltipHtml.ts';

test.each([
  ['vertical-align: -0.25em; color: red', 'vertical-align: -0.25em'],
  ['margin-right:-.1667em;top:0', 'margin-right:-.1667em; top:0'],
  ['height: calc(1px); width: 2rem; padding-left: 1px 2px', ''],
])('of the style %s keeps %s', (style, kept) => {
  expect(keepLengths(style)).toBe(kept);
});
