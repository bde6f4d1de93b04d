import { NEAREST_CODE } from '#content/codeFences.ts';
import { NEAREST_DETAILS } from '#content/detailsBlocks.ts';
import { blankHiddenHtml } from '#content/hiddenHtml.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

interface PlainTextOptions {
  maxLength?: number;
  suffix?: string;
}

const INLINE_TAGS = new RegExp(
  '</?(?:strong|em|b|i|u|p|br|span|div|a|img|code|pre|ul|ol|li|h[1-6]|table|thead|tbody|tr|td|th|' +
    'blockquote|hr|section|article|header|footer|nav|main|figure|figcaption|summary)\\b[^>]*>',
  'gi',
);
// eslint-disable-next-line no-control-regex
const INVISIBLE = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f\u200b\u200e\u200f\u2060\ufeff]/g;

const FORMULAS = [
  /\$\$([\s\S]*?)\$\$/g,
  /\\\[([\s\S]*?)\\\]/g,
  /\\\(([\s\S]*?)\\\)/g,
  /\$([^$\n]+)\$/g,
];

const MARKUP: [RegExp, string][] = [
  [NEAREST_CODE, ' '],
  [/`([^`]*)`/g, '$1'],
  [/^\s{0,3}#{1,6}\s+/gm, ''],
  [/^\s{0,3}(?:>\s?)+/gm, ''],
  [/^\s{0,3}(?:[-*+]|\d+\.)\s+/gm, ''],
  [/^(?=.*--)[ \t|:-]+$/gm, ' '],
  [/\|/g, ' '],
  [/!\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/(\*\*|__)(?=\S)([\s\S]*?\S)\1/g, '$2'],
  [/\*(?=\S)([^*]*?\S)\*/g, '$1'],
  [/(?<![\p{L}\p{N}])_(?=\S)([^_]*?\S)_(?![\p{L}\p{N}])/gu, '$1'],
];

/** Markdown or HTML as one line of plain text, for titles, notices and rows of lists. */
export function markdownToPlainText(
  text: string | null | undefined,
  { maxLength, suffix = '…' }: PlainTextOptions = {},
): string {
  const isLimited = maxLength !== undefined && Number.isFinite(maxLength);
  if (isLimited && maxLength <= 0) return '';

  let plain = (text ?? '').replace(NEAREST_DETAILS, ' ').replace(/<details\b[\s\S]*$/i, ' ');
  // A row of a list shows a few words, so a very long answer needs no work to its end.
  if (isLimited) plain = cutWhole(plain, Math.max(8192, 16 * maxLength));

  plain = blankHiddenHtml(decodeMarkdownEntities(plain));
  for (const formula of FORMULAS)
    plain = plain.replace(formula, (_, tex: string) => ` ${normalizeMarkdownMathText(tex)} `);
  for (const [markup, replacement] of MARKUP) plain = plain.replace(markup, replacement);
  plain = decodeMarkdownEntities(blankHiddenHtml(plain.replace(INLINE_TAGS, ' ')))
    .replace(INVISIBLE, '')
    .replace(/\s+/g, ' ')
    .trim();
  return isLimited ? shorten(plain, Math.trunc(maxLength), suffix) : plain;
}

function cutWhole(text: string, length: number) {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
}

/** Counts what a reader takes for one character; a flag or a family is one. */
function graphemes(text: string): string[] {
  if (!('Segmenter' in Intl)) return Array.from(text);
  return Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);
}

function shorten(text: string, length: number, suffix: string) {
  if (length <= 0) return '';
  if (text.length <= length) return text;
  const characters = graphemes(text);
  if (characters.length <= length) return text;
  const ending = graphemes(suffix);
  if (ending.length >= length) return ending.slice(0, length).join('');
  return (
    characters
      .slice(0, length - ending.length)
      .join('')
      .trimEnd() + suffix
  );
}
