import { fenceEnd } from '#content/codeFences.ts';
import { clampPosition } from '#content/detailsBlocks.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/**
 * Where formulas begin and end in running text. Models write them in several notations, people write
 * prices with the same sign, so every candidate must also look like mathematics.
 */
export interface MathSpan {
  raw: string;
  text: string;
}

const ENVIRONMENTS =
  'equation equation* displaymath math align align* flalign flalign* multline multline* gather ' +
  'gather* aligned alignedat gathered split cases dcases rcases CD alignat alignat* array matrix ' +
  'pmatrix bmatrix Bmatrix vmatrix Vmatrix smallmatrix';
const ENVIRONMENT_NAMES = ENVIRONMENTS.split(' ')
  .map((name) => name.replace('*', '\\*'))
  .join('|');

const COMMANDS = new Set(
  (
    'approx arg binom cdot cos cosh cot csc dbinom det dfrac div equiv exp frac gcd ge geq iint iiint ' +
    'in inf infty int le leftarrow leq lim liminf limsup ln log max min mp nabla neq notin oint ' +
    'partial pm prod rightarrow sec sin sinh sqrt sum sup tan tanh tbinom tfrac times to'
  ).split(' '),
);
const FUNCTION_WORDS = new Set(
  'arg cos cot csc det dx dy dz exp gcd inf lim ln log max min mod sec sin sup tan'.split(' '),
);
/** Units, and the right angle of a triangle. */
const NO_WORDS = new Set([...FUNCTION_WORDS, ...'rt cm dm mm km kg mg ml mol hz pa'.split(' ')]);

/** What stands before the dollar of a price, or of a variable: `US$5`, `a$b`. */
const WORD_SIGN = /[\p{Script=Latin}\p{Script=Greek}\p{Nd}]/u;
/** No price and no variable goes on like this: `CO$_2$`, `30$^\circ$`, `AB$\perp$CD`. */
const JOINED_FORMULA = /^(?:\$|\\\()(?:[\^_](?![a-z]{2})|\\[a-z])/i;
/**
 * Stands for a "|" inside a formula while the table around it is read: a sign from the private area,
 * which no author writes.
 */
export const HIDDEN_PIPE = '\uE07C';
const MATH_SIGN = /[=+\-*/^_{}()[\]<>|\uE07C≤≥±×÷∑√∫∞→←↔∈∉∂∇]/;
const FUNCTION_START = /^(?:sin|cos|tan|log|ln|lim|max|min|exp|sqrt|det|gcd)(?:\s|$)/i;
const CJK = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;

const CLOSING_CANDIDATES = 256;
const PROSE_LINE_LIMIT = 8000;
const LONGEST_CHEMISTRY = 4000;

/** Whether a formula that begins the source may stand right behind the character. */
export const mayFollow = (previous: string, source: string) =>
  !WORD_SIGN.test(previous) || JOINED_FORMULA.test(source);

/** Whether an odd number of backslashes stands right before the position. */
function isEscaped(source: string, index: number) {
  let first = index;
  while (source[first - 1] === '\\') first -= 1;
  return (index - first) % 2 === 1;
}

function findUnescaped(source: string, closing: string, from: number) {
  let at = source.indexOf(closing, from);
  while (at >= 0 && isEscaped(source, at)) at = source.indexOf(closing, at + 1);
  return at;
}

/** Nearly all that is not prose is a formula: `90°`, `AB ⊥ CD`, `n!`, `\text{if } x`. */
function isPlausibleMath(content: string, lineBreaks: boolean) {
  const text = decodeMarkdownEntities(content).trim();
  if (!text || (!lineBreaks && /[\r\n]/.test(text))) return false;
  return (
    /\\./.test(text) ||
    MATH_SIGN.test(text) ||
    FUNCTION_START.test(text) ||
    /^[\p{L}\p{N}.,'′]+$/u.test(text) ||
    !holdsWords(text)
  );
}

const AMOUNT = String.raw`[+-]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?`;
const AMOUNT_AND_SIGN = new RegExp(`^${AMOUNT}\\s*[-–—+/|]$`);
const AMOUNT_AND_STOP = new RegExp(`^${AMOUNT}[，。；！？、（]$`);

/** "$5-$ 10", "每本$3，$x$本" and "苹果$3/斤，梨$x$/斤": the second dollar opens something new. */
function isPrice(content: string, rest: string) {
  const text = decodeMarkdownEntities(content).trim();
  if (AMOUNT_AND_STOP.test(text)) return true;
  if (/^\s*\d/.test(rest) && AMOUNT_AND_SIGN.test(text)) return true;
  return /^\d/.test(text) && /[，。；！？]/.test(text) && CJK.test(text);
}

/** A closing dollar has a blank inside where the opening one has, and no amount behind it: `$5 or $6`. */
function mayClose(source: string, end: number) {
  const next = source[end + 1] ?? '';
  const isAmount = /\d/.test(next) && !JOINED_FORMULA.test(source);
  return /\s/.test(source[1]) === /\s/.test(source[end - 1]) && next !== '$' && !isAmount;
}

/** `$…$` at the start of the source. */
function mathDollarSpan(source: string, previous: string): MathSpan | null {
  if (source[0] !== '$' || source[1] === '$' || previous === '$') return null;
  let end = 0;
  for (let candidate = 0; candidate < CLOSING_CANDIDATES; candidate++) {
    end = source.indexOf('$', end + 1);
    if (end < 0) return null;
    if (isEscaped(source, end)) continue;
    const content = source.slice(1, end);
    const closes =
      mayClose(source, end) &&
      isPlausibleMath(content, false) &&
      !isPrice(content, source.slice(end + 1, end + 20));
    // An unescaped dollar that does not close leaves none behind it that could.
    return closes ? { raw: source.slice(0, end + 1), text: content } : null;
  }
  return null;
}

/** `$$…$$` at the start of the source. */
function mathDoubleDollarSpan(source: string): MathSpan | null {
  if (!source.startsWith('$$') || source.startsWith('$$$$')) return null;
  let end = 0;
  for (let candidate = 0; candidate < CLOSING_CANDIDATES; candidate++) {
    end = source.indexOf('$$', end + 2);
    if (end < 0) return null;
    const content = source.slice(2, end);
    if (!isEscaped(source, end) && isPlausibleMath(content, true))
      return { raw: source.slice(0, end + 2), text: content };
  }
  return null;
}

/** `\ce{…}` and `\pu{…}`, whose braces must balance. The command stays: it makes the text chemistry. */
function chemistrySpan(source: string): MathSpan | null {
  if (!source.startsWith('\\ce{') && !source.startsWith('\\pu{')) return null;
  const end = Math.min(source.length, LONGEST_CHEMISTRY);
  for (let at = 4, depth = 1; at < end; at++) {
    if (source[at] === '\\') at += 1;
    else if (source[at] === '{') depth += 1;
    else if (source[at] === '}' && --depth === 0) {
      const raw = source.slice(0, at + 1);
      return { raw, text: raw };
    }
  }
  return null;
}

const ENVIRONMENT_START = new RegExp(`^\\\\begin\\{(${ENVIRONMENT_NAMES})\\}`);
const WHOLE_ENVIRONMENT = new RegExp(
  `^\\\\begin\\{(${ENVIRONMENT_NAMES})\\}([\\s\\S]*)\\\\end\\{\\1\\}$`,
);

function bracketsAt(source: string): { opening: string; closing: string } | null {
  if (source[0] !== '\\') return null;
  if (source[1] === '(') return { opening: '\\(', closing: '\\)' };
  if (source[1] === '[') return { opening: '\\[', closing: '\\]' };
  const name = ENVIRONMENT_START.exec(source)?.[1];
  return name ? { opening: `\\begin{${name}}`, closing: `\\end{${name}}` } : null;
}

/** `\(…\)`, `\[…\]` and environments. As a block, the delimiters stand on lines of their own. */
function mathBracketSpan(source: string, block: boolean): MathSpan | null {
  const brackets = bracketsAt(source);
  if (!brackets) return null;
  const { opening, closing } = brackets;
  const display = opening !== '\\(';
  const startsOnNewLine = source[opening.length] === '\n';
  if (block ? !display || !startsOnNewLine : display && startsOnNewLine) return null;

  let end = findUnescaped(source, closing, opening.length + 1);
  while (block && end >= 0 && (source[end - 1] !== '\n' || end < opening.length + 3))
    end = findUnescaped(source, closing, end + 1);
  if (end < 0) return null;

  const raw = source.slice(0, end + closing.length);
  const content = source.slice(opening.length, end);
  if (!content.trim()) return null;
  return { raw, text: opening.startsWith('\\begin') ? raw : content };
}

function isBalanced(text: string) {
  const open: string[] = [];
  const partners: Record<string, string> = { ')': '(', ']': '[', '}': '{' };
  for (let at = 0; at < text.length; at++) {
    const sign = text[at];
    if (sign === '\\') at += 1;
    else if ('([{'.includes(sign)) open.push(sign);
    else if (partners[sign] && open.pop() !== partners[sign]) return false;
  }
  return open.length === 0;
}

function hasKnownCommand(text: string) {
  for (const match of text.matchAll(/\\([a-zA-Z]+)/g))
    if (COMMANDS.has(match[1]) && !isEscaped(text, match.index)) return true;
  return false;
}

function readsAsProse(text: string) {
  const words = text.replace(/\\[a-zA-Z]+/g, ' ').match(/[a-zA-Z]+/g) ?? [];
  return (
    CJK.test(text) ||
    words.some(
      (word) =>
        word.length > 1 && !FUNCTION_WORDS.has(word.toLowerCase()) && !/^[A-Z]{2}$/.test(word),
    )
  );
}

function outsideBraces(text: string) {
  let depth = 0;
  return text.replace(/[{}]|[^{}]+/g, (part) => {
    if (part === '{') depth += 1;
    else if (part === '}') depth = Math.max(0, depth - 1);
    else if (depth === 0) return part;
    return ' ';
  });
}

/** Whether whole words stand in what might become a formula. In braces stand its own texts. */
export function holdsWords(text: string): boolean {
  const bare = outsideBraces(text)
    .replace(/\\[a-zA-Z]+/g, ' ')
    .replace(/[_^]\S/g, '_');
  const words = bare.match(/(?<!\w)[a-zA-Z]{2,}(?=[\s,.;:!?])/g) ?? [];
  const isWord = (word: string) => /[a-z]/.test(word) && !NO_WORDS.has(word.toLowerCase());
  return CJK.test(bare) || words.some(isWord);
}

/** A whole line of bare TeX, such as `\frac{1}{2} + x.`; the full stop stays text. */
export function matchProseMathLine(source: string): MathSpan | null {
  const lineEnd = source.search(/[\r\n]/);
  const line = lineEnd < 0 ? source : source.slice(0, lineEnd);
  if (!line.includes('\\')) return null;
  const raw = line.trimEnd().replace(/\s*[.,，。;；！？!?：:、]+$/, '');
  if (raw.length > PROSE_LINE_LIMIT * 2) return null;
  const text = decodeMarkdownEntities(raw).trim();
  const isMath =
    text.length > 0 &&
    text.length <= PROSE_LINE_LIMIT &&
    !/[`$]|\*\*|\\\(|\\\[|\\begin\{|\\ce\{|\\pu\{|<\/?[a-zA-Z][^]*>/.test(text) &&
    hasKnownCommand(text) &&
    isBalanced(text) &&
    !readsAsProse(text);
  return isMath ? { raw, text } : null;
}

/**
 * Environments that the renderer lacks become their nearest kin. A bare `%`, which begins a comment to it, is
 * a per cent sign, `~` between figures means "to", and nothing refers to a label.
 */
export function normalizeMathTokenText(text: string): string {
  const decoded = decodeMarkdownEntities(text)
    .replace(/(?<!\\)((?:\\\\)*)%/g, '$1\\%')
    .replace(/\\label\s*\{[^{}]*\}/g, '')
    .replace(/(?<=[\d%°℃])~(?=\d)/g, String.raw`\sim `);
  const [, name, body] = WHOLE_ENVIRONMENT.exec(decoded.trim()) ?? [];
  if (name === 'displaymath' || name === 'math') return body;
  const kin = name?.replace('flalign', 'align').replace('multline', 'gather');
  return kin && kin !== name ? `\\begin{${kin}}${body}\\end{${kin}}` : decoded;
}

const mayBegin = (source: string, at: number) =>
  at === 0 || (!isEscaped(source, at) && mayFollow(source[at - 1], source.slice(at, at + 5)));

/** Where the lexer stops its plain text by itself. */
const STOP = /[\\<[`*\n]/;
export const DISPLAY_OPENING = new RegExp(
  `\\$\\$|\\\\\\[|\\\\begin\\{(?:${ENVIRONMENT_NAMES})\\}`,
  'g',
);

/** The earliest place where a formula may begin, so that the lexer stops its plain text there. */
export function findMarkdownMathStart(source: string, block: boolean): number | undefined {
  const end = block ? source.indexOf('\n\n') : source.search(STOP);
  const opening = block ? DISPLAY_OPENING : /\$/g;
  opening.lastIndex = 0;
  for (let match = opening.exec(source); match; match = opening.exec(source)) {
    const at = match.index;
    if (end >= 0 && at >= end) return undefined;
    if (mayBegin(source, at) && mathSpanAt(source.slice(at), block, source[at - 1] ?? ''))
      return at;
    opening.lastIndex = at + match[0].length;
  }
  return undefined;
}

/** The formula that begins the source, whatever its notation; bare lines are a matter of their own. */
export function mathSpanAt(source: string, block: boolean, previous: string): MathSpan | null {
  if (source.startsWith('$$')) return mathDoubleDollarSpan(source);
  if (!block) {
    const inline = mathDollarSpan(source, previous) ?? chemistrySpan(source);
    if (inline) return inline;
  }
  return mathBracketSpan(source, block);
}

/** The end of the code span or formula that opens at the position, else null. */
function spanEnd(text: string, at: number): { end: number; math: boolean } | null {
  if (text[at] === '`') {
    const run = /^`+/.exec(text.slice(at))![0];
    const closing = new RegExp(`(?<!\`)${run}(?!\`)`, 'g');
    closing.lastIndex = at + run.length;
    const match = closing.exec(text);
    return { end: match ? closing.lastIndex : at + run.length, math: false };
  }
  const source = text.slice(at);
  const brackets = bracketsAt(source);
  if (brackets) {
    const end = findUnescaped(text, brackets.closing, at + brackets.opening.length);
    return end < 0 ? null : { end: end + brackets.closing.length, math: true };
  }
  const span = mathSpanAt(source, false, text[at - 1] ?? '');
  return span && { end: at + span.raw.length, math: true };
}

/** The first line from `lineStart` on that opens no fenced block. */
function afterFences(text: string, lineStart: number) {
  for (let end = fenceEnd(text, lineStart); end !== null; end = fenceEnd(text, lineStart)) {
    if (end >= text.length) return end;
    lineStart = end;
  }
  return lineStart;
}

/** Every formula of a text as [start, end), code left out. */
export function* scanMath(text: string, until = text.length): Generator<[number, number]> {
  const sign = /[`$\\\n]/g;
  let at = afterFences(text, 0);
  while (at <= until) {
    sign.lastIndex = at;
    const match = sign.exec(text);
    if (!match || match.index > until) return;
    at = match.index;
    if (match[0] === '\n') {
      at = afterFences(text, at + 1);
      continue;
    }
    const found = spanEnd(text, at);
    const span = found?.math && !mayBegin(text, at) ? null : found;
    if (span?.math) yield [at, span.end];
    const isPair = match[0] === '\\' ? text[at + 1] !== '\n' : text.startsWith('$$', at);
    at = span?.end ?? at + (isPair ? 2 : 1);
  }
}

/** The end of the formula that holds the position, or null when it lies in none. Code holds none. */
export function findMarkdownMathEnd(
  text: string | null | undefined,
  position: number,
): number | null {
  const source = text ?? '';
  const at = clampPosition(source, position);
  for (const [, end] of scanMath(source, at)) if (end > at) return end;
  return null;
}
