import { blankHiddenHtml } from '#content/hiddenHtml.ts';
import { dropTags } from '#content/htmlTags.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';
import { maskEmphasis } from '#content/syntax/emphasisMask.ts';
import { matchProseMathLine, scanMath } from '#content/syntax/mathSpans.ts';

interface PlainTextOptions {
  maxLength?: number;
  suffix?: string;
}

// eslint-disable-next-line no-control-regex
const INVISIBLE = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f\u200b\u200e\u200f\u2060\ufeff]/g;

/** Whichever begins first holds the other. An open block of details takes the rest along. */
const CODE_OR_DETAILS =
  /(`{3,})[\s\S]*?\1|(`{1,2})(?!`)([^\n]*?[^`\n])\2(?!`)|<details\b[\s\S]*?(?:<\/details>|$)/gi;

const TABLE =
  /^.*\|.*\n[ \t]*\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$(?:\n.*\|.*)*/gm;
const LINK =
  /!?\[((?:[^[\]]|\[[^[\]]*\])*)\]\((?:[^()\s]|\([^()\s]*\))*(?:\s+(?:"[^"]*"|'[^']*'))?\s*\)/g;

/** Marks of blocks and links. Numbers of a list stay: they are read. */
const MARKUP: [RegExp, string | ((whole: string) => string)][] = [
  [/^\s{0,3}(?:>\s?)+/gm, ''],
  [/^\s{0,3}#{1,6}\s+/gm, ''],
  [/^\s{0,3}[-*+]\s+(?:\[[ x]\]\s+)?/gim, ''],
  [/^[ \t]*([-*_=])(?:[ \t]*\1){2,}[ \t]*$/gm, ''],
  [TABLE, (table) => table.replace(/^(?=.*-)[ \t|:-]+$/m, '').replaceAll('|', ' ')],
  [LINK, '$1'],
  [/<(https?:\/\/[^\s<>]+)>/g, '$1'],
  [/<([@#])(?:[\w.:/-]+\|(?=[^>]))?([^>|\n]+)\|?>/g, '$1$2'],
];

/** Whatever begins a sign of Markdown, or an address: a text with none of these reads as it is written. */
const SIGNS = /[*_`~$\\[\]<>|#&:@\n]|^\s*(?:[-+]|\d+[.)])\s|^(?:\t| {4})|www\./;

export const mayHaveMarkup = (text: string) => SIGNS.test(text);

const LETTER = String.raw`[\p{L}\p{N}\p{Co}]`;
/** Signs that hold a few words: no mark touches a blank from inside. */
const pairOf = (sign: string, opening: string, closing: string) =>
  new RegExp(
    `(${opening})(?=\\S)(?:[^\\n]|\\n(?!\\s*\\n)){0,1000}?(?<=[^\\s${sign}])(?:${closing})`,
    'gu',
  );
const stars = (mark: string) =>
  pairOf(
    '*',
    `${mark}(?=${LETTER})|(?<!${LETTER})${mark}`,
    `(?<=${LETTER})${mark}|${mark}(?!${LETTER})`,
  );
const lines = (mark: string) => pairOf('_', `(?<!${LETTER})${mark}`, `${mark}(?!${LETTER})`);
/** Browsers take long to read these: each is made for the first text with its mark. */
const PAIRS: [mark: string, make: () => RegExp][] = [
  ['**', () => stars(String.raw`\*\*`)],
  ['__', () => lines('__')],
  ['*', () => stars(String.raw`\*`)],
  ['_', () => lines('_')],
  ['~~', () => /(~~)(?=\S)[^~\n]{0,1000}?\S~~/g],
];
const made = new Map<string, RegExp>();
const GONE = '\0';

function dropEmphasis(text: string): string {
  if (!/[*_~]/.test(text)) return text;
  let masked = maskEmphasis(text);
  for (const [mark, make] of PAIRS) {
    if (!masked.includes(mark)) continue;
    if (!made.has(mark)) made.set(mark, make());
    const gone = GONE.repeat(mark.length);
    masked = masked.replace(
      made.get(mark)!,
      (whole) => gone + whole.slice(mark.length, -mark.length) + gone,
    );
  }
  return text.replace(/[*_~]/g, (sign, at: number) => (masked[at] === GONE ? '' : sign));
}

/** Code, formulas and addresses keep their signs: one of the private plane stands for each meanwhile. */
class Kept {
  readonly #texts: string[] = [];

  put = (text: string) => {
    this.#texts.push(text);
    return String.fromCodePoint(0xf0000 + ((this.#texts.length - 1) % 0xfffe));
  };

  restore = (text: string) =>
    text.replace(
      /[\u{f0000}-\u{fffff}]/gu,
      (sign) => this.#texts[sign.codePointAt(0)! - 0xf0000] ?? sign,
    );
}

function keepFormulas(text: string, kept: Kept): string {
  if (!/[$\\]/.test(text)) return text;
  const put = (tex: string) => kept.put(normalizeMarkdownMathText(tex));
  let result = '';
  let from = 0;
  for (const [start, end] of scanMath(text)) {
    result += text.slice(from, start) + put(text.slice(start, end));
    from = end;
  }
  return (result + text.slice(from)).replace(/(?<=^[^\S\n]*)(?=.*\\[a-z])\S.*/gim, (line) => {
    const formula = matchProseMathLine(line);
    return formula ? put(formula.text) + line.slice(formula.raw.length) : line;
  });
}

/**
 * Markdown or HTML as one line of plain text, for titles, notices and rows of lists. It reads like the
 * tokens, without the lexer: pages that show no Markdown don't load it.
 */
export function markdownToPlainText(
  text: string | null | undefined,
  { maxLength, suffix = '…' }: PlainTextOptions = {},
): string {
  const isLimited = maxLength !== undefined && Number.isFinite(maxLength);
  if (isLimited && maxLength <= 0) return '';

  const kept = new Kept();
  let plain = (text ?? '')
    .replace(CODE_OR_DETAILS, (_, _fence, _tick, code?: string) => (code ? kept.put(code) : ' '))
    // A sign that is written as a reference is no mark: behind an invisible one it begins no line.
    .replace(/^(?=[^\S\n]*&#\d+;)/gm, '\u2060');
  // A row of a list shows a few words, so a very long answer needs no work to its end.
  if (isLimited) plain = cutWhole(plain, Math.max(8192, 16 * maxLength));

  plain = keepFormulas(blankHiddenHtml(decodeMarkdownEntities(plain)), kept).replace(
    /\\([!-/:-@[-`{-~])/g,
    (_, sign: string) => kept.put(sign),
  );
  for (const [markup, replacement] of MARKUP) plain = plain.replace(markup, replacement as string);
  plain = plain.replace(/https?:\/\/[^\s<>]*[*_~][^\s<>]*/g, kept.put);
  plain = decodeMarkdownEntities(kept.restore(dropTags(dropEmphasis(plain))))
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
