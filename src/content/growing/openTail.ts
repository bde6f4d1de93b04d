import { findOpenFence } from '#content/codeFences.ts';
import { isPairTag, mayBecomeTag, tagAt, textOfTag } from '#content/htmlTags.ts';
import {
  DISPLAY_OPENING,
  findMarkdownMathEnd,
  holdsWords,
  mathSpanAt,
  mayFollow,
  scanMath,
} from '#content/syntax/mathSpans.ts';

/**
 * A text that is still being written ends anywhere: inside a formula, a link, an emphasis. Shown as it
 * stands, its signs would flash up and vanish. So the end is finished where that is certain
 * ("**bo" reads "**bo**"), and held back where the next words decide ("$x^").
 */

/** A formula that stays open for longer than this is none; environments are nothing else. */
const OPEN_MATH_LIMIT = 4000;
const OPEN_ENVIRONMENT_LIMIT = 16_000;
const HELD_BACK_LIMIT = 400;

/** Where display math begins that has no end yet, or the text's length. */
export function findOpenDisplayMath(text: string): number {
  if (!/\$\$|\\\[|\\begin\{/.test(text)) return text.length;
  const spans = Array.from(scanMath(text));
  const fence = findOpenFence(text) ?? text.length;
  for (const { index, 0: opening } of text.matchAll(new RegExp(DISPLAY_OPENING))) {
    if (index >= fence) break;
    const isClosed = spans.some(([start, end]) => start <= index && index < end);
    const rest = text.slice(index + opening.length);
    const isMath = opening.startsWith('\\begin')
      ? rest.length < OPEN_ENVIRONMENT_LIMIT
      : rest.length < OPEN_MATH_LIMIT && looksLikeMath(firstLine(rest));
    if (!isClosed && isMath) return index;
  }
  return text.length;
}

const firstLine = (text: string) => text.trimStart().split('\n', 1)[0];

/** "x > 0 且" goes on as a formula, "5 一个" as a price. */
const looksLikeMath = (formula: string) =>
  !holdsWords(formula) || /^\s*[^\d\s].*[\\=<>≤≥^_]/.test(formula);

/** Lines that may still become an item, a heading, a rule, a quote, a title's underline or an address. */
const UNDECIDED_LINE =
  /^(?:[ \t]*>)*[ \t]*(?:[-+*]|\d{1,9}[.)]?|#{1,6}|>(?: \[!?[A-Z]*\]?)?|[-+*] \[[ xX]?\]?|[|:=\- ]+|[`~]{1,2}|(?:`{3,}|~{3,}|\[[^\]^]+\]:).*)[ \t]*$/;

/** The text as it can be shown now. */
export function settleOpenTail(text: string): string {
  const fence = findOpenFence(text);
  if (fence !== null) {
    const hasCode = text.indexOf('\n', fence) >= 0;
    // The next sign may complete the closing fence.
    return hasCode ? text.replace(/\n {0,3}(?:`+|~+)$/, '') : text.slice(0, fence);
  }
  const shown = text
    .slice(0, findOpenDisplayMath(text))
    .replace(/[\ud800-\udbff]$/, '')
    .replace(/<summary\b(?![^]*<\/summary>)[^]*$/i, '');
  const lineStart = shown.lastIndexOf('\n') + 1;
  const line = shown.slice(lineStart);
  const table = openTableStart(shown);
  if (table !== null) return shown.slice(0, table);
  if (UNDECIDED_LINE.test(line)) return settleParagraph(shown.slice(0, lineStart));
  // Without what was held back, the mark of an item would underline a title.
  return settleParagraph(shown).replace(
    /(?<=\n)(?:[ \t]*>)*[ \t]*(?:[-+*]|\d{1,9}[.)])[ \t]*$/,
    '',
  );
}

/** A blank line, or one that begins an item, a heading, a quote or a row: no emphasis reaches over it. */
const BLOCK_LINE = /\n(?=[ \t]*(?:\n|[-+*] |\d+[.)] |#{1,6} |>|\|))/g;

function settleParagraph(text: string): string {
  const lines = Array.from(text.trimEnd().matchAll(BLOCK_LINE), ({ index }) => index + 1);
  const last = lines.at(-1) ?? 0;
  const start = findMarkdownMathEnd(text, last) ?? last;
  return text.slice(0, start) + settleInline(text.slice(start));
}

/** A table shows when the line below its header is complete. */
function openTableStart(text: string): number | null {
  const blankLine = text.lastIndexOf('\n\n');
  const block = blankLine < 0 ? 0 : blankLine + 2;
  const lines = text.slice(block).split('\n');
  return lines.length <= 2 && /^ {0,3}\|/.test(lines[0]) ? block : null;
}

/** Either so much is settled, or this is shown in place of all the rest. */
type Step = { settled: number } | { instead: string };

const HOLD: Step = { instead: '' };

/** The signs at which something may begin or end. */
const SIGNS = /[`$\\![<&*_~]/g;

/** Finishes the last paragraph. `open` holds the marks that end the emphasis around the place that is read. */
function settleInline(line: string): string {
  const open: string[] = [];
  SIGNS.lastIndex = 0;
  for (let sign = SIGNS.exec(line); sign; sign = SIGNS.exec(line)) {
    const at = sign.index;
    const rest = line.slice(at);
    const previous = line[at - 1] ?? '';
    const step =
      readCode(rest) ??
      readMath(line, at) ??
      readLink(rest) ??
      readTag(rest, previous, open) ??
      readEmphasis(rest, previous, open);
    if (step && 'instead' in step) return closeEmphasis(line.slice(0, at) + step.instead, open);
    SIGNS.lastIndex = at + (step?.settled ?? 1);
  }
  return closeEmphasis(line, open);
}

/** Signs that stand deeper than anyone nests emphasis are text: repeated by the thousand, they mark nothing. */
const DEEPEST = 8;

function closeEmphasis(text: string, open: string[]) {
  if (open.length > DEEPEST) return text;
  return open.length ? text.trimEnd() + open.toReversed().join('') : text;
}

const isLineStart = (previous: string) => previous === '' || previous === '\n';

function readCode(rest: string): Step | null {
  const run = /^`+/.exec(rest)?.[0];
  if (!run) return null;
  const code = rest.slice(run.length);
  const closing = new RegExp(`(?<!\`)${run}(?!\`)`).exec(code);
  if (closing) return { settled: run.length * 2 + closing.index };
  const shown = code.trimEnd().replace(/`+$/, '');
  return shown ? { instead: run + shown + run } : HOLD;
}

function readMath(line: string, at: number): Step | null {
  const rest = line.slice(at);
  const previous = line[at - 1] ?? '';
  if (/^\\[a-zA-Z]*$/.test(rest)) return HOLD;
  const isCommand = rest[0] === '\\';
  // A line of bare TeX counts as a whole.
  const mayBeBare = isCommand && /^\\[a-zA-Z]+[^\n]*$/.test(rest);
  if (mayBeBare && !holdsWords(line.slice(line.lastIndexOf('\n', at) + 1))) return HOLD;
  if (!isCommand && rest[0] !== '$') return null;
  // "US$" may be a price, "CO$" the beginning of a formula.
  if (!isCommand && !mayFollow(previous, rest)) return rest.length > 2 ? null : HOLD;
  const span =
    mathSpanAt(rest, false, previous) ??
    (isLineStart(previous) ? mathSpanAt(rest, true, previous) : null);
  // "$5-$" is a formula, "$5-$10" two prices.
  const isDecided =
    span && (span.raw.length < rest.length || mathSpanAt(`${rest}0`, false, previous));
  if (span) return isDecided ? { settled: span.raw.length } : HOLD;
  if (isCommand)
    return /^\\(?:\(|ce\{|pu\{)/.test(rest) && rest.length < HELD_BACK_LIMIT
      ? HOLD
      : { settled: 2 };
  const formula = rest.slice(1);
  const mayClose =
    !/[$\n]/.test(formula) && formula.length < HELD_BACK_LIMIT && looksLikeMath(formula);
  return mayClose ? HOLD : { settled: 1 };
}

function readLink(rest: string): Step | null {
  if (rest === '!') return HOLD;
  const isImage = rest.startsWith('![');
  if (!isImage && rest[0] !== '[') return null;
  const label = /^!?\[((?:\\.|[^\]\\])*)\]/.exec(rest.slice(0, 1000));
  if (!label) return rest.length < HELD_BACK_LIMIT / 4 ? HOLD : { settled: 1 };
  const target = rest.slice(label[0].length);
  if (target === '') return HOLD;
  if (target[0] !== '(') return { settled: label[0].length };
  const address = /^\((?:[^()]|\([^()]*\))*\)/.exec(target)?.[0];
  if (address) return { settled: label[0].length + address.length };
  return { instead: isImage ? '' : label[1] };
}

/** "10<sup>8" would read "108" for a moment. */
const OPEN_EXPONENT = /^<su[bp]>[^<\n]{0,30}(?:<(?:\/\w*)?)?$/i;

function readTag(rest: string, previous: string, open: string[]): Step | null {
  const isOpen =
    /^(?:&#?\w{0,10}|<[!@#][^>]*)$/.test(rest) || mayBecomeTag(rest) || OPEN_EXPONENT.test(rest);
  if (isOpen && rest.length < HELD_BACK_LIMIT) return HOLD;
  const tag = tagAt(rest);
  if (!tag) return null;
  const next = rest[tag.length];
  if (open.at(-1) === tag) open.pop();
  else if (tag[1] !== '/' && isPairTag(tag)) {
    if (next === undefined) return HOLD;
    // "<b>重点" marks its text, "<b> 标签" and "写<div>标签" speak of the tag.
    const marks = /\S/.test(next) && (textOfTag(tag) === '' || isLineStart(previous));
    if (marks) open.push(`</${/\w+/.exec(tag)![0]}>`);
  }
  return { settled: tag.length };
}

function readEmphasis(rest: string, previous: string, open: string[]): Step | null {
  const mark = /^(?:\*{1,3}|_{1,3}|~~?)/.exec(rest)?.[0];
  if (!mark) return null;
  const next = rest[mark.length] ?? '';
  if (open.at(-1) === mark && /\S/.test(previous)) open.pop();
  else if (next === '') return HOLD;
  else if (mark !== '~' && /\S/.test(next) && !isWithinWord(previous, mark, next)) open.push(mark);
  return { settled: mark.length };
}

/** `snake_case`, `2*3` and `x**2` hold no marks; `in**ter**national` does. */
const isWithinWord = (previous: string, mark: string, next: string) =>
  /[\w)]/.test(previous) && (mark !== '**' || /\d/.test(next));
