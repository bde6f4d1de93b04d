/*
 * Checks text lookup against two small catalogues held in memory. Every row builds a fresh
 * translator, loads one language and reads one text, so no row depends on another.
 */
import { expect, test } from 'vitest';
import type { Locale } from '#locales/codes.ts';
import { Translator, type Catalog } from '#locales/translator.ts';

/**
 * Chinese has the single plural category "other", so the `_one` text there must never show: a
 * count of 1 still reads "1 个来源".
 */
const catalogs: Record<Locale, Catalog[]> = {
  'zh-CN': [
    { 'Approx. ': '约 ', 'a.b: c': '点', Empty: '' },
    {
      '{{count}} sources': '{{count}} 个来源',
      '{{count}} sources_one': '不用',
      'Delete {{ name }}?': '删除{{name}}？',
    },
  ],
  'en-US': [{ '{{count}} sources_one': 'One source' }],
};

test.each<[Locale, string, Record<string, unknown> | undefined, string]>([
  ['zh-CN', 'Approx. ', undefined, '约 '],
  ['zh-CN', 'Approx.', undefined, 'Approx.'],
  ['zh-CN', 'a.b: c', undefined, '点'],
  ['zh-CN', 'Empty', undefined, 'Empty'],
  ['zh-CN', '{{count}} sources', { count: 1 }, '1 个来源'],
  ['en-US', '{{count}} sources', { count: 1 }, 'One source'],
  ['en-US', '{{count}} sources', { count: 2 }, '2 sources'],
  ['zh-CN', 'Delete {{ name }}?', { name: '<b>$&</b>' }, '删除<b>$&</b>？'],
])('in %s %j with %j reads %j', async (locale, key, values, expected) => {
  const translator = new Translator(
    async (language) => catalogs[language],
    () => {},
  );
  // Until this resolves the translator has no catalogues, and each key would read as itself.
  await translator.change(locale);
  expect(translator.t(key, values)).toBe(expected);
});
