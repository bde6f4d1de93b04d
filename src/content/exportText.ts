/*
 * Turns a value of unknown shape into plain text in two stages: `readable` finds the words, then
 * `cleanDocxText` tidies characters and blank lines. `readable` chooses by type and calls itself
 * for what lies inside. A string that holds JSON is parsed and goes back through `readable`, while
 * other strings are read as Markdown blocks. A depth count travels through all these calls and
 * ends the descent, so deeply nested values come out empty.
 */
import type { Tokens } from 'marked';
import { isRecord, type UnknownRecord } from '#base/records.ts';
import { upperFirst } from '#base/text.ts';
import { readBlocks } from '#content/blockText.ts';
import {
  isHiddenExportKey,
  isHiddenPart,
  isPicturePart,
  maskExportMediaUrls,
  stripHiddenExportBlocks,
} from '#content/exportFilters.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { getMarkedCellText } from '#content/tokenText.ts';

/** Whatever a message holds, as text to read in a file. */

const MAX_DEPTH = 5;
/** Fields that say something by themselves, the plainest first. */
const TEXT_KEYS = ['text', 'content', 'value', 'description', 'message', 'reason'];
const KNOWN_KEYS = (
  'text content value description question title name answer correct_answer solution analysis explanation ' +
  'mistake_reason error_reason student_answer user_answer user_response message reason'
).split(' ');

/**
 * The order matters. Vertical tabs and form feeds become line breaks before the other control
 * characters are dropped, and spaces at line ends go before blank lines are counted: 'a\n \n\nb'
 * first becomes 'a\n\n\nb', then 'a\n\nb'. The lookbehind lets a match start only at the beginning
 * of a run of blanks, so a long run is not tried again from each of its characters.
 */
export function cleanDocxText(value: unknown): string {
  return (
    String(value ?? '')
      .replace(/[\v\f]/g, '\n')
      // oxlint-disable-next-line no-control-regex
      .replace(/[\u0000-\u0008\u000e-\u001f]/g, '')
      .replace(/\r\n?/g, '\n')
      .replaceAll('\u00a0', ' ')
      .replaceAll('\t', '    ')
      .replace(/(?<![^\S\n])[^\S\n]+$/gm, '')
      .replace(/\n{3,}/g, '\n\n')
  );
}

export const safeExportText = (value: unknown) => cleanDocxText(readable(value));

/** A name that every file system takes. */
export function sanitizeExportFileName(name: unknown, fallback = 'export'): string {
  const safe = safeExportText(name)
    .trim()
    // oxlint-disable-next-line no-control-regex
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/-+/g, '-');
  // The cut at 120 may leave a space at the end, hence the second trim.
  return safe.slice(0, 120).trim() || fallback;
}

function readable(value: unknown, depth = 0): string {
  if (value == null || depth > MAX_DEPTH) return '';
  if (typeof value === 'string') return readableString(value, depth + 1);
  if (Array.isArray(value)) {
    const items = value.map((item) => readable(item, depth + 1).trim()).filter(Boolean);
    // Empty items are gone by now, so [1, null, 2] gives '1, 2'. One item of several lines puts
    // each item on its own line.
    return items.join(items.some((item) => item.includes('\n')) ? '\n' : ', ');
  }
  return isRecord(value) ? readableRecord(value, depth) : String(value);
}

function readableRecord(record: UnknownRecord, depth: number): string {
  if (isHiddenPart(record)) return '';
  if (isPicturePart(record)) return '[Image]';
  const read = (value: unknown) => readable(value, depth + 1).trim();
  const entries = Object.entries(record).filter(
    ([key, value]) => !isHiddenExportKey(key) && value != null && value !== '',
  );
  if (!entries.length) return '';

  const label = read(record.label ?? record.key ?? record.option);
  const body = read(record.text ?? record.content ?? record.value);
  // `{ label: 'A', text: 'Yes' }` gives 'A. Yes'. An empty `text` still wins over `content` in the
  // `??` chain, and the search further down then finds `content`.
  if (body) return label ? `${label}. ${body}` : body;

  const known = KNOWN_KEYS.filter((key) => key in record);
  // Two or more known keys, such as a question and its answer, need their names to be told apart,
  // so they skip this shortcut.
  if (entries.length === 1 || known.length <= 1) {
    const telling = [...TEXT_KEYS, ...known].map((key) => read(record[key])).find(Boolean);
    if (telling) return telling;
  }
  if (entries.length === 1) return read(entries[0][1]);
  return entries
    .map(([key, value]) => [upperFirst(key.replace(/[_\s-]+/g, ' ').trim()), read(value)])
    .filter(([, text]) => text)
    .map(([name, text]) => `${name}: ${text}`)
    .join('\n');
}

/** Some models answer with a record instead of a text. */
export function parseJsonLikeText(text: string): unknown {
  const bare = text.trim().replace(/;$/, '');
  const inner = /^```(?:jsonc?)?[^\S\n]*\n([^]*?)\n?```$/i.exec(bare)?.[1].trim() ?? bare;
  // Only braces or brackets around the whole text pass, so a parsed result is never null and null
  // can mean "no record".
  if (!/^(?:\{[^]*\}|\[[^]*\])$/.test(inner)) return null;
  try {
    return JSON.parse(inner);
  } catch {
    return null;
  }
}

/** Code stays as it is: its signs are no Markdown. A record in a fence is read like any other. */
function readableString(source: string, depth: number): string {
  const parsed = parseJsonLikeText(source);
  if (parsed !== null) return readable(parsed, depth + 1);

  const row = (cells: Tokens.TableCell[]) => `| ${cells.map(getMarkedCellText).join(' | ')} |`;
  return readBlocks(getMarkdownTokens(stripHiddenExportBlocks(source)), {
    code({ text, lang = '' }) {
      // Only a fence without a language or marked as JSON may hold data.
      const data = /^\s*(?:jsonc?)?\s*$/i.test(lang) ? parseJsonLikeText(text) : null;
      return data === null ? text.replace(/^\n+|\s+$/g, '') : readable(data, depth + 1);
    },
    table: ({ header, rows }) => maskExportMediaUrls([header, ...rows].map(row).join('\n')),
    marks: true,
    prose: maskExportMediaUrls,
  }).replace(/^\n+|\s+$/g, '');
}
