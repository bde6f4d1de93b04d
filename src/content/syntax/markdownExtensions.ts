/*
 * Adds to marked the forms that it lacks or reads otherwise, from formulas to mentions. A
 * tokenizer here looks at the beginning of the source and returns undefined when the form isn't
 * its own, which leaves the text to the next rule. The lexer moves on by the length of `raw`, so
 * `raw` has to be exactly what was taken from the source. Where running text would swallow a
 * form's first sign, `start` tells marked where to stop.
 */
import type { Token, TokenizerAndRendererExtension, TokenizerThis, Tokens } from 'marked';
import { matchingDetailsEnd, readDetailsAttributes } from '#content/detailsBlocks.ts';
import { decodeEntitiesOnce, escapeHtml, escapeHtmlAttribute } from '#content/htmlText.ts';
import { lexBlocks } from '#content/syntax/lexBlocks.ts';
import {
  findMarkdownMathStart,
  matchProseMathLine,
  mathSpanAt,
  mayFollow,
  normalizeMathTokenText,
  type MathSpan,
} from '#content/syntax/mathSpans.ts';
import { loneTag } from '#content/syntax/tags.ts';

export interface MarkdownMathToken {
  type: 'inlineKatex' | 'blockKatex';
  raw: string;
  /** The TeX to render. */
  text: string;
  /**
   * Can be true for an inline token as well: `$$x$$` within a line is displayed.
   */
  displayMode: boolean;
}

export interface MarkdownDetailsToken {
  type: 'details';
  raw: string;
  summary: string;
  summaryTokens: Token[];
  text: string;
  attributes: Record<string, string>;
  /**
   * A getter in the tokens made below: spreading or copying the token reads it, and so lexes the
   * body.
   */
  tokens: Token[];
}

export interface MarkdownCitationToken {
  type: 'citation';
  raw: string;
  /**
   * Runs parallel to `citationIdentifiers`: `[1#a, 2][3]` gives 1, 2, 3 beside `1#a`, `2`, `3`.
   */
  ids: number[];
  /** Each entry as written: the number alone, or with "#" and a fragment. */
  citationIdentifiers: string[];
}

export interface MarkdownFootnoteToken {
  type: 'footnote';
  raw: string;
  text: string;
  escapedText: string;
}

export interface MarkdownMentionToken {
  type: 'mention';
  raw: string;
  triggerChar: '@' | '#';
  id: string;
  label: string;
}

const sourceOf = (token: Token): string =>
  token.raw ?? ('text' in token ? String(token.text ?? '') : '');

// Math

function mayBeginMath(source: string, before: Token[]) {
  const last = before.at(-1);
  if (!last) return true;
  // Inside raw HTML such as `<pre>`, dollars stay as they are.
  if ('inRawBlock' in last && last.inRawBlock) return false;
  const character = sourceOf(last).slice(-1);
  return character !== '\\' && mayFollow(character, source);
}

function isLineStart(before: Token[]) {
  // Walks back until a token decides. Blank tokens without a line break are passed over, and
  // running out of tokens means the text begins here.
  for (let at = before.length - 1; at >= 0; at--) {
    if (before[at].type === 'br') return true;
    const source = sourceOf(before[at]);
    if (/\S/.test(source.slice(-1))) return false;
    const lineBreak = Math.max(source.lastIndexOf('\n'), source.lastIndexOf('\r'));
    // The token ends in a blank, so the part after its last break decides: `a`, a break and two
    // blanks leave a line start.
    if (lineBreak >= 0) return source.slice(lineBreak + 1).trim() === '';
    if (source.trim() !== '') return false;
  }
  return true;
}

function tokenizeMath(
  type: MarkdownMathToken['type'],
  source: string,
  before: Token[],
): MarkdownMathToken | undefined {
  const block = type === 'blockKatex';
  if (!mayBeginMath(source, before)) return;
  const mathToken = ({ raw, text }: MathSpan, displayMode: boolean): MarkdownMathToken => ({
    type,
    raw,
    text: normalizeMathTokenText(text),
    displayMode,
  });

  // Tried before the delimited spans, and only where a line begins; a block never takes this way.
  const proseLine = !block && isLineStart(before) ? matchProseMathLine(source) : null;
  if (proseLine) return mathToken(proseLine, false);
  const previous = before.length ? sourceOf(before.at(-1)!).slice(-1) : '';
  const span = mathSpanAt(source, block, previous);
  // An inline span is displayed if its own opening asks for it.
  return span ? mathToken(span, block || /^(?:\$\$|\\\[|\\begin\{)/.test(span.raw)) : undefined;
}

const inlineMath: TokenizerAndRendererExtension = {
  name: 'inlineKatex',
  level: 'inline',
  start: (source) => findMarkdownMathStart(source, false),
  tokenizer: (source, before) => tokenizeMath('inlineKatex', source, before),
};

const blockMath: TokenizerAndRendererExtension = {
  name: 'blockKatex',
  level: 'block',
  start: (source) => findMarkdownMathStart(source, true),
  tokenizer: (source, before) => tokenizeMath('blockKatex', source, before),
};

// Details

/** HTML inside a summary shows as it is written. */
function showTags(token: Token): Token {
  // Becomes a text token, so no tag reaches the page. Entities are decoded first, or their `&`
  // would be escaped a second time.
  if (token.type === 'html') {
    const text = escapeHtmlAttribute(decodeEntitiesOnce(token.raw));
    return { type: 'text', raw: text, text };
  }
  if ('tokens' in token && token.tokens) token.tokens = token.tokens.map(showTags);
  return token;
}

function tokenizeDetails(this: TokenizerThis, source: string): MarkdownDetailsToken | undefined {
  const opening = /^<details\b[^>]*>\s*/i.exec(source)?.[0];
  if (!opening) return;
  // Null means that the block isn't closed, as while an answer streams in; it then takes the whole
  // rest of the source.
  const end = matchingDetailsEnd(source);
  // "<details> 是折叠标签" speaks of it.
  if (end === null && /^<details>[^\S\n]+\S/i.test(source)) return;
  const raw = end === null ? source : source.slice(0, end);
  // `end` lies behind the closing tag, so a closed block loses those ten characters too.
  const body = raw.slice(opening.length, end === null ? undefined : -'</details>'.length).trim();
  const [whole = '', summary = ''] =
    /^<summary\b[^>]*>([\s\S]*?)<\/summary>\s*/i.exec(body)?.map((part) => part) ?? [];

  // Taken out here because `this` inside the getter is the token, not the tokenizer. The links are
  // looked up when the body is read, so definitions that follow the block count too.
  const { options, tokens: lexed } = this.lexer;
  const text = body.slice(whole.length).trim();
  let tokens: Token[] | undefined;
  return {
    type: 'details',
    raw,
    summary: summary.trim(),
    summaryTokens: summary.trim() ? this.lexer.inlineTokens(summary.trim(), []).map(showTags) : [],
    text,
    attributes: readDetailsAttributes(opening.trim()),
    // A closed block is never read, and a streaming one would be lexed again with every word.
    get tokens() {
      return (tokens ??= lexBlocks(text, options, lexed.links));
    },
  };
}

const details: TokenizerAndRendererExtension = {
  name: 'details',
  level: 'block',
  start: (source) => {
    // A paragraph ends at a blank line anyway, so no tag behind it matters. The closing tag may
    // stand further down, hence the search in all of `source`.
    const blankLine = source.indexOf('\n\n');
    const paragraph = blankLine < 0 ? source : source.slice(0, blankLine);
    // Within a line, a tag interrupts only if it is closed: `the <details> tag` stays a sentence.
    for (const { index } of paragraph.matchAll(/<details\b[^>]*>/gi))
      if (source[index - 1] === '\n' || matchingDetailsEnd(source, index) !== null) return index;
    return undefined;
  },
  tokenizer: tokenizeDetails,
  renderer(token) {
    const { attributes, summaryTokens, summary, tokens } = token as MarkdownDetailsToken;
    // Of the attributes only `open` is written out, in whatever case it came.
    const open = Object.keys(attributes).find((name) => name.toLowerCase() === 'open');
    const attribute = open ? ` ${open}="${escapeHtmlAttribute(attributes[open])}"` : '';
    const head = summary ? `<summary>${this.parser.parseInline(summaryTokens)}</summary>` : '';
    return `<details${attribute}>\n  ${head}\n  ${this.parser.parse(tokens)}\n  </details>`;
  },
};

// Citations, footnotes, mentions

const CITATION = /^(?:\[\d+(?:#[^,\]\s]+)?(?:,\s*\d+(?:#[^,\]\s]+)?)*\])+/;

const citation: TokenizerAndRendererExtension = {
  name: 'citation',
  level: 'inline',
  tokenizer(source): MarkdownCitationToken | undefined {
    const raw = CITATION.exec(source)?.[0];
    // `[1](` begins a link, which is left to marked.
    if (!raw || source[raw.length] === '(') return;
    const citationIdentifiers = raw
      .slice(1, -1)
      .split(/,|\]\[/)
      .map((entry) => entry.trim());
    // Parsing stops at the `#`, so `3#p2` counts as 3.
    const ids = citationIdentifiers.map((entry) => Number.parseInt(entry, 10));
    return { type: 'citation', raw, ids, citationIdentifiers };
  },
  renderer: (token) => token.raw,
};

const footnote: TokenizerAndRendererExtension = {
  name: 'footnote',
  level: 'inline',
  tokenizer(source): MarkdownFootnoteToken | undefined {
    const match = /^\[\^\s*([\w-]+)\s*\]/.exec(source);
    if (!match) return;
    return { type: 'footnote', raw: match[0], text: match[1], escapedText: escapeHtml(match[1]) };
  },
  renderer: (token) => `<sup>${token.escapedText}</sup>`,
};

function mention(trigger: '@' | '#'): TokenizerAndRendererExtension {
  const pattern = new RegExp(`^<${trigger}([\\w.:/-]+)(?:\\|([^>]*))?>`);
  return {
    name: 'mention',
    level: 'inline',
    tokenizer(source): MarkdownMentionToken | undefined {
      const match = pattern.exec(source);
      if (!match) return;
      const [raw, id, label] = match;
      return { type: 'mention', raw, triggerChar: trigger, id, label: label || id };
    },
    renderer(token) {
      // Both mentions share one name, and marked finds renderers by name, so the sign must come
      // from the token and not from `trigger`.
      const { id, label, triggerChar } = token as MarkdownMentionToken;
      return (
        `<span class="mention" data-type="mention" data-id="${escapeHtml(id)}" ` +
        `data-mention-suggestion-char="${triggerChar}">${escapeHtml(triggerChar + label)}</span>`
      );
    },
  };
}

// Strikethrough: one tilde on each side is text, as in "5~10".

const strikethrough: TokenizerAndRendererExtension = {
  name: 'del',
  level: 'inline',
  tokenizer(source): Tokens.Del | Tokens.Text | undefined {
    if (source[0] !== '~') return;
    const double = /^~~(?=[^\s~])([\s\S]*?[^\s~])~~(?!~)/.exec(source);
    if (double) {
      const [raw, text] = double;
      return { type: 'del', raw, text, tokens: this.lexer.inlineTokens(text, []) };
    }
    // Returned as text rather than undefined, since marked's own rule would strike out `~10~`.
    const single = /^~(?=\S)([\s\S]*?\S)~/.exec(source)?.[0];
    return single ? { type: 'text', raw: single, text: single } : undefined;
  },
};

// Bare addresses end where Chinese punctuation or words begin: 见https://example.com，然后……

const address: TokenizerAndRendererExtension = {
  name: 'address',
  level: 'inline',
  tokenizer(source): Tokens.Link | undefined {
    if (this.lexer.state.inLink || !/^(?:https?:\/\/|www\.)/i.test(source)) return;
    const [whole] = /^[^\s<]+/.exec(source)!;
    const raw = /^[\x21-\x7e]+/.exec(whole)![0].replace(/[?!.,:;*_'"~)]+$/, '');
    // A run that is ASCII throughout is left to marked's own rule for addresses.
    if (/^[\x21-\x7e]+$/.test(whole) || !/^(?:https?:\/\/|www\.)[\w-]+\./i.test(raw)) return;
    const href = raw.toLowerCase().startsWith('www.') ? `http://${raw}` : raw;
    const tokens: Token[] = [{ type: 'text', raw, text: raw }];
    return { type: 'link', raw, href, text: raw, tokens, autolink: true };
  },
};

// What stands between these tags belongs to them: a script is no text, and a film finds its sources.

const ELEMENT =
  /^<(script|style|template|noscript|iframe|object|svg|math|canvas|video|audio)\b[^>]*>[^]*?<\/\1\s*>/i;

const wholeElement: TokenizerAndRendererExtension = {
  name: 'wholeElement',
  level: 'inline',
  tokenizer(source): Tokens.Generic | undefined {
    // The element goes on as a single `html` token, so nothing inside is read as Markdown. One
    // that isn't closed doesn't match.
    const raw = ELEMENT.exec(source)?.[0];
    return raw ? { type: 'html', raw, text: raw } : undefined;
  },
};

// Exponents and indices: 3×10<sup>8</sup>, H<sub>2</sub>O.

function shifted(name: 'sup' | 'sub'): TokenizerAndRendererExtension {
  // A blank or `>` must follow the name, so `<support>` is no exponent.
  const pattern = new RegExp(`^<${name}(?:\\s[^<>]*)?>([^]*?)</${name}\\s*>`, 'i');
  return {
    name,
    level: 'inline',
    tokenizer(source): Tokens.Generic | undefined {
      const match = pattern.exec(source);
      if (!match) return;
      const [raw, text] = match;
      return { type: name, raw, text, tokens: this.lexer.inlineTokens(text, []) };
    },
    renderer(token) {
      // Written without the attributes of the source.
      return `<${name}>${this.parser.parseInline(token.tokens ?? [])}</${name}>`;
    },
  };
}

/** In the order in which they are tried. */
export const markdownExtensions = [
  inlineMath,
  blockMath,
  details,
  citation,
  footnote,
  strikethrough,
  address,
  wholeElement,
  shifted('sup'),
  shifted('sub'),
  loneTag,
  mention('@'),
  mention('#'),
];
