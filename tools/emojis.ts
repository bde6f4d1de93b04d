import { existsSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import type { Plugin } from 'vite';

/**
 * The emojis that people choose from: their short codes and groups, and a picture of each.
 * Both are made from packages here, so that neither is kept in the project by hand.
 */
const NEWEST_VERSION = 15.1;
const GLYPHS = resolve(import.meta.dirname, '../public/tarnis/emoji-glyphs');

/** Emojis for learning have names of their own, the first of them is stored. */
const LEARNING: Record<string, string[]> = {
  '1F393': ['graduation', 'mortar_board'],
  '1F9D1-200D-1F3EB': ['teacher', 'tutor'],
  '1F3EB': ['classroom', 'school'],
  '1F4DA': ['books', 'study_materials'],
  '1F4D6': ['book', 'open_book', 'reading'],
  '1F4DD': ['lesson_notes', 'memo', 'pencil'],
  '1F4A1': ['bulb', 'learning_idea'],
  '1F9EE': ['abacus', 'math'],
  '1F52C': ['microscope', 'science'],
  '1F9EA': ['science_lab', 'test_tube'],
  '1F3AF': ['dart', 'learning_goal'],
  '1F4CA': ['bar_chart', 'learning_progress'],
};

const GROUPS = [
  'Smileys & Emotion',
  'People & Body',
  'Component',
  'Animals & Nature',
  'Food & Drink',
  'Travel & Places',
  'Activities',
  'Objects',
  'Symbols',
  'Flags',
];

/** The artwork has no swatches of the five skin tones. */
const SKIN_TONES: Record<string, string> = {
  '1F3FB': '#f7dece',
  '1F3FC': '#f3d2a2',
  '1F3FD': '#d5ab88',
  '1F3FE': '#af7e57',
  '1F3FF': '#7c533e',
};

const readJson = (name: string) =>
  JSON.parse(readFileSync(resolve(import.meta.dirname, '../node_modules', name), 'utf8'));

interface Emoji {
  hexcode: string;
  label: string;
  tags?: string[];
  version: number;
  order: number;
  group: number;
}

const knownEmojis = () =>
  readJson('emojibase-data/en/data.json').filter(
    (emoji: Emoji) => emoji.version <= NEWEST_VERSION,
  ) as Emoji[];

export function emojiTable() {
  const names: Record<string, string | string[]> = readJson(
    'emojibase-data/en/shortcodes/iamcal.json',
  );
  const emojis = knownEmojis()
    .filter(({ hexcode }) => hexcode in names)
    .sort((a, b) => a.order - b.order);
  const keys = emojis.map(({ hexcode }) => hexcode);
  return {
    shortcodes: Object.fromEntries(keys.map((key) => [key, LEARNING[key] ?? names[key]])),
    groups: Object.fromEntries([
      ['Learning', Object.keys(LEARNING)],
      ...GROUPS.map((name, group) => [
        name,
        keys.filter((_, index) => emojis[index].group === group),
      ]),
    ]),
  };
}

/** What Chinese readers call each emoji, to search by. */
export function chineseNames() {
  const { shortcodes } = emojiTable();
  const emojis: Emoji[] = readJson('emojibase-data/zh/compact.json');
  return Object.fromEntries(
    emojis
      .filter(({ hexcode }) => hexcode in shortcodes)
      .map(({ hexcode, label, tags = [] }) => [hexcode, [label, ...tags].join(' ')]),
  );
}

function drawGlyphs(folder: string) {
  const { icons, aliases, width, height } = readJson('@iconify-json/twemoji/icons.json');
  // The two packages write a sequence apart: with and without its presentation selectors.
  const bare = (sequence: string) =>
    sequence.toLowerCase().replaceAll('-fe0f', '').replace(/^0+/, '');
  const drawings = new Map<string, string>();
  const named: Record<string, string> = readJson('@iconify-json/twemoji/chars.json');
  for (const [sequence, name] of Object.entries(named))
    drawings.set(bare(sequence), (icons[name] ?? icons[aliases[name]?.parent]).body);
  for (const [key, colour] of Object.entries(SKIN_TONES))
    drawings.set(bare(key), `<rect x="3" y="3" width="30" height="30" rx="8" fill="${colour}"/>`);

  for (const key of Object.keys(emojiTable().shortcodes)) {
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${drawings.get(bare(key))}</svg>`;
    writeFileSync(join(folder, `${key.toLowerCase()}.svg`), picture);
  }
  const { name, author, license } = readJson('@iconify-json/twemoji/info.json');
  writeFileSync(
    join(folder, 'LICENSE.txt'),
    `${name}, © ${author.name}\n${license.title}: ${license.url}\n`,
  );
}

/** Fills the folder once. Where another process does the same meanwhile, the first to finish counts. */
function keepGlyphs() {
  if (existsSync(GLYPHS)) return;
  const folder = mkdtempSync(join(dirname(GLYPHS), '.emoji-'));
  drawGlyphs(folder);
  try {
    renameSync(folder, GLYPHS);
  } catch {
    rmSync(folder, { recursive: true });
  }
}

const MODULES: Record<string, () => unknown> = {
  'virtual:emojis': emojiTable,
  'virtual:emojis/chinese': chineseNames,
};

/** Serves `virtual:emojis` (short codes and groups) and `virtual:emojis/chinese` (names to search by). */
export function emojis(): Plugin {
  return {
    name: 'tarnis-emojis',
    buildStart: keepGlyphs,
    resolveId: (id) => (id in MODULES ? `\0${id}` : undefined),
    load(id) {
      const make = id.startsWith('\0') && MODULES[id.slice(1)];
      if (make) return `export default JSON.parse(${JSON.stringify(JSON.stringify(make()))});`;
    },
  };
}
