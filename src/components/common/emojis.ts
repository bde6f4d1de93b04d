import { API_ORIGIN, EMOJI_GLYPHS_PATH } from '#api/origin.ts';
import { loadOnce } from '#base/loadOnce.ts';

/** By emoji key, its code points: one short code or several, the one that is stored first. */
export type EmojiShortcodes = Record<string, string | string[]>;

export const loadEmojis = loadOnce(async () => (await import('virtual:emojis')).default);

/** Words that Chinese readers search by. The picker does without them when they don't arrive. */
export const loadChineseNames = loadOnce(
  async () => (await import('virtual:emojis/chinese')).default,
);

export function emojiGlyphUrl(key: string): string {
  return `${API_ORIGIN}${EMOJI_GLYPHS_PATH}/${key.toLowerCase()}.svg`;
}

/** The emoji key of every short code. */
export function keysByShortcode(shortcodes: EmojiShortcodes): Record<string, string> {
  return Object.fromEntries(
    Object.entries(shortcodes).flatMap(([key, codes]) => [codes].flat().map((code) => [code, key])),
  );
}

/** The keys of all emojis that a person may mean. Without a query that is every one. */
export function searchEmojis(
  shortcodes: EmojiShortcodes,
  text: string,
  names: Record<string, string> = {},
): Set<string> {
  const query = text.trim().toLowerCase();
  const matches = ([key, codes]: [string, string | string[]]) =>
    key.includes(query) ||
    [codes].flat().some((code) => code.includes(query)) ||
    names[key]?.includes(query);
  return new Set(
    Object.entries(shortcodes)
      .filter(matches)
      .map(([key]) => key),
  );
}

export interface EmojiEntry {
  key: string;
  shortCodes: string[];
}

/** A row of the picker: the heading of a group, or up to six emojis. */
export type EmojiRow = { heading: string; emojis?: undefined } | { emojis: EmojiEntry[] };

const ROW_LENGTH = 6;

export function emojiRows(
  groups: Record<string, string[]>,
  shortcodes: EmojiShortcodes,
  found: Set<string>,
): EmojiRow[] {
  return Object.entries(groups).flatMap(([heading, keys]) => {
    const emojis = keys
      .filter((key) => found.has(key))
      .map((key) => ({ key, shortCodes: [shortcodes[key]].flat() }));
    if (!emojis.length) return [];
    const rows: EmojiRow[] = [{ heading }];
    for (let start = 0; start < emojis.length; start += ROW_LENGTH)
      rows.push({ emojis: emojis.slice(start, start + ROW_LENGTH) });
    return rows;
  });
}

export type EmojiPlace = [row: number, column: number];

/** Where an arrow key leads from an emoji. Nowhere above the first and below the last one. */
export function nextEmoji(
  rows: EmojiRow[],
  [row, column]: EmojiPlace,
  arrow: string,
): EmojiPlace | undefined {
  const length = rows[row]?.emojis?.length ?? 0;
  if (arrow === 'ArrowLeft' && column > 0) return [row, column - 1];
  if (arrow === 'ArrowRight' && column < length - 1) return [row, column + 1];

  const step = arrow === 'ArrowDown' || arrow === 'ArrowRight' ? 1 : -1;
  let target = row + step;
  while (rows[target] && !rows[target].emojis) target += step;
  const last = (rows[target]?.emojis?.length ?? 0) - 1;
  if (last < 0) return;
  if (arrow === 'ArrowRight') return [target, 0];
  return [target, arrow === 'ArrowLeft' ? last : Math.min(column, last)];
}

/** "woman-running" is called "woman running". */
export function emojiName(shortCodes: string[]): string {
  const code = shortCodes.find(Boolean) ?? '';
  return code.replace(/[_-]+/g, ' ').trim();
}
