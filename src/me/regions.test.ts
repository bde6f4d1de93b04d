/*
 * Checks region labels from both stored forms, id path and Chinese names, in both languages, and
 * that unknown or empty text comes back unchanged, spaces included.
 */
import { expect, it } from 'vitest';
import { formatRegionLabel } from '#me/regions.ts';

it.each([
  ['guangdong/shenzhen/nanshan', 'zh-CN', '广东省 深圳市 南山区'],
  ['guangdong/shenzhen/nanshan', 'en-US', 'Nanshan, Shenzhen, Guangdong'],
  ['上海市 上海市 浦东新区', 'zh-CN', '上海市 浦东新区'],
  ['上海市 上海市 浦东新区', 'en-US', 'Pudong, Shanghai'],
  [' 云山县 ', 'en-US', ' 云山县 '],
  ['', 'zh-CN', ''],
])('the region “%s” reads in %s as “%s”', (stored, language, label) => {
  expect(formatRegionLabel(stored, language)).toBe(label);
});
