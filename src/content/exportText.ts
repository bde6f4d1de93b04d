import { isRecord, type UnknownRecord } from '#base/records.ts';
import { upperFirst } from '#base/text.ts';
import {
  isHiddenExportKey,
  isHiddenPart,
  isPicturePart,
  maskExportMediaUrls,
  stripHiddenExportBlocks,
} from '#content/exportFilters.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

/** Whatever a message holds, as text to read in a file. */

const MAX_DEPTH = 5;
/** Fields that say something by themselves, the plainest first. */
const TEXT_KEYS = ['text', 'content', 'value', 'description', 'message', 'reason'];
const KNOWN_KEYS = (
  'text content value description question title name answer correct_answer solution analysis explanation ' +
  'mistake_reason error_reason student_answer user_answer user_response message reason'
).split(' ');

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
  return safe.slice(0, 120).trim() || fallback;
}

function readable(value: unknown, depth = 0): string {
  if (value == null || depth > MAX_DEPTH) return '';
  if (typeof value === 'string') return readableString(value, depth + 1);
  if (Array.isArray(value)) {
    const items = value.map((item) => readable(item, depth + 1).trim()).filter(Boolean);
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
  if (body) return label ? `${label}. ${body}` : body;

  const known = KNOWN_KEYS.filter((key) => key in record);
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
function parseJsonLikeText(text: string): unknown {
  const bare = text.trim().replace(/;$/, '');
  const inner = /^```(?:jsonc?)?[^\S\n]*\n([^]*?)\n?```$/i.exec(bare)?.[1].trim() ?? bare;
  if (!/^(?:\{[^]*\}|\[[^]*\])$/.test(inner)) return null;
  try {
    return JSON.parse(inner);
  } catch {
    return null;
  }
}

const math = (_: string, tex: string) => normalizeMarkdownMathText(tex);

const HTML: [RegExp, string][] = [
  [/<(script|style)\b[^]*?<\/\1\s*>/gi, ''],
  [/<br\s*\/?>|<\/(?:p|div|section|article|li|tr|h[1-6]|blockquote)\s*>/gi, '\n'],
  [/<li\b[^>]*>/gi, '- '],
  [/<\/?[a-z][^>]*>/gi, ''],
];
const MARKDOWN: [RegExp, string | typeof math][] = [
  [/!\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/^ {0,3}#{1,6}[^\S\n]+/gm, ''],
  [/^ {0,3}> ?/gm, ''],
  [/^(?=.*---)(?=.*\|)[ \t|:-]+$/gm, ''],
  [/^[^\S\n]*(?:-{3,}|\*{3,}|_{3,})[^\S\n]*$/gm, ''],
  [/^([^\S\n]*)[-*+][^\S\n]+\[[ x]\][^\S\n]+/gim, '$1- '],
  [/(\*\*|__)(?=\S)([^]*?\S)\1/g, '$2'],
  [/(?<![\w*])\*(?=\S)([^*\n]*\S)\*(?![\w*])/g, '$1'],
  [/(?<!\w)_(?=\S)([^_\n]*\S)_(?!\w)/g, '$1'],
  [/`([^`\n]+)`/g, '$1'],
  [/\\\(([^]*?)\\\)/g, math],
  [/\\\[([^]*?)\\\]/g, math],
  [/\$\$([^]*?)\$\$/g, math],
  [/\$([^$\n]+)\$/g, math],
];

const replaceAll = (rules: [RegExp, string | typeof math][], text: string) =>
  rules.reduce((rest, [mark, by]) => rest.replace(mark, by as string), text);

const readableProse = (text: string) =>
  maskExportMediaUrls(replaceAll(MARKDOWN, decodeEntitiesOnce(replaceAll(HTML, text))));

const FENCE = /^ {0,3}(`{3,}|~{3,})([^\n]*)\n(?:([^]*?)\n)? {0,3}\1[^\S\n]*$/gm;

/** Code stays as it is: its signs are no Markdown. */
function readableString(source: string, depth: number): string {
  const parsed = parseJsonLikeText(source);
  if (parsed !== null) return readable(parsed, depth + 1);

  const text = stripHiddenExportBlocks(source);
  let result = '';
  let from = 0;
  for (const { 0: block, 2: info, 3: code = '', index } of text.matchAll(FENCE)) {
    const data = /^\s*(?:jsonc?)?\s*$/i.test(info) ? parseJsonLikeText(code) : null;
    result += readableProse(text.slice(from, index));
    result += data === null ? code.replace(/^\n+|\s+$/g, '') : readable(data, depth + 1);
    from = index + block.length;
  }
  return result + readableProse(text.slice(from));
}
