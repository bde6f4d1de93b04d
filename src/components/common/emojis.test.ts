/*
 * Checks the emoji data and the functions that look up, search, group and walk through it. The
 * data is loaded once, before the tests, and shared by them; exact counts make a lost or doubled
 * entry visible.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import {
  emojiName,
  emojiRows,
  keysByShortcode,
  loadChineseNames,
  loadEmojis,
  nextEmoji,
  searchEmojis,
} from '#components/common/emojis.ts';

const { shortcodes, groups } = await loadEmojis();
/**
 * The same chain for each query: the search finds keys, and the groups turn them into rows of
 * headings and emojis.
 */
const rowsFor = (query: string, names = {}) =>
  emojiRows(groups, shortcodes, searchEmojis(shortcodes, query, names));

test('every emoji has a picture, a group and short codes of its own', () => {
  const keys = Object.keys(shortcodes);
  expect(keys).toHaveLength(1903);
  // Short codes become property names here, so a code used by two emojis would lower the count.
  expect(Object.keys(keysByShortcode(shortcodes))).toHaveLength(1976);
  const drawn = (key: string) => existsSync(`public/tarnis/emoji-glyphs/${key.toLowerCase()}.svg`);
  expect(keys.filter((key) => !drawn(key))).toEqual([]);
});

test.each([
  ['+1', '1F44D'],
  ['thumbsup', '1F44D'],
  ['uk', '1F1EC-1F1E7'],
  ['skin-tone-2', '1F3FB'],
  ['heart', '2764'],
  ['Smile', undefined],
])('the short code %s means %s', (code, key) => {
  expect(keysByShortcode(shortcodes)[code]).toBe(key);
});

test('without a query all groups show, the learning emojis twice', () => {
  const rows = rowsFor('  ');
  expect(rows.filter((row) => 'heading' in row)).toHaveLength(11);
  // The 12 above 1903 are the learning emojis, counted again in their usual groups.
  expect(rows.flatMap((row) => row.emojis ?? [])).toHaveLength(1915);
});

test('a search keeps the groups and their order', () => {
  // Blanks and capitals in the query don't matter. Each emoji is shown by its first short code,
  // and groups without a hit lose their heading.
  const shown = rowsFor(' Learning ').map((row) =>
    row.emojis ? row.emojis.map(({ shortCodes }) => shortCodes[0]) : row.heading,
  );
  expect(shown).toEqual([
    'Learning',
    ['bulb', 'dart', 'bar_chart'],
    'Activities',
    ['dart'],
    'Objects',
    ['bulb', 'bar_chart'],
  ]);
});

test('emojis are found by their digits and by their Chinese names', async () => {
  expect(searchEmojis(shortcodes, '2764')).toHaveLength(9);
  expect(searchEmojis(shortcodes, '1f600')).toHaveLength(0);
  expect(searchEmojis(shortcodes, '毕业', await loadChineseNames())).toContain('1F393');
});

test.each([
  [['woman-running'], 'woman running'],
  [['-1', 'thumbsdown'], '1'],
  [[''], ''],
])('%j is called "%s"', (codes, name) => {
  expect(emojiName(codes)).toBe(name);
});

test.each([
  ['ArrowDown', [-1, 0], [1, 0]],
  ['ArrowDown', [1, 4], [2, 1]],
  ['ArrowDown', [2, 1], [4, 1]],
  ['ArrowRight', [1, 5], [2, 0]],
  ['ArrowLeft', [4, 0], [2, 1]],
  ['ArrowUp', [1, 3], undefined],
  ['ArrowDown', [4, 2], undefined],
] as const)('%s leads from %j to %j', (arrow, from, to) => {
  // A position is a row and a place in it. Rows 0 and 3 are headings, which the arrows skip. Down
  // from place 4 of six lands on place 1, the last of the two below; beyond either end there is no
  // position.
  const row = (length: number) => ({ emojis: Array(length).fill({ key: '', shortCodes: [] }) });
  const rows = [{ heading: 'A' }, row(6), row(2), { heading: 'B' }, row(3)];
  expect(nextEmoji(rows, [...from], arrow)).toEqual(to);
});
