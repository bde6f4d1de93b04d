import type { HighlightResult, HLJSApi } from 'highlight.js';
import { loadOnce } from '#base/loadOnce.ts';
import { escapeHtml } from '#content/htmlText.ts';

export function normalizeCodeLanguage(language: string): string {
  return language
    .trim()
    .replace(/^language-/i, '')
    .split(/\s/)[0]
    .toLowerCase();
}

const loadCommon = loadOnce(async () => (await import('highlight.js/lib/common')).default);
const loadAll = loadOnce(async () => (await import('highlight.js')).default);

/** The highlighter with the everyday languages; with all of them only where a text asks for more. */
export async function loadHighlighter(language: string): Promise<HLJSApi> {
  const common = await loadCommon();
  const name = normalizeCodeLanguage(language);
  return !name || PLAIN.has(name) || common.getLanguage(name) ? common : loadAll();
}

const PLAIN = new Set(['text', 'txt', 'plain', 'plaintext']);

/** The language to read the code in: the one it names, else the one that its beginning looks like. */
function languageOf(highlighter: HLJSApi, code: string, language: string): string {
  const name = normalizeCodeLanguage(language);
  if (highlighter.getLanguage(name)) return name;
  return highlighter.highlightAuto(code.slice(0, 2000)).language ?? 'plaintext';
}

/** Colours for a file of many thousand lines would keep the reader waiting for seconds. */
const LONGEST = 100_000;

function run(highlighter: HLJSApi, code: string, language: string): HighlightResult | null {
  if (code.length > LONGEST) return null;
  try {
    const name = languageOf(highlighter, code, language);
    return highlighter.highlight(code, { language: name, ignoreIllegals: true });
  } catch {
    return null;
  }
}

export function highlightCode(highlighter: HLJSApi, code: string, language: string): string {
  return run(highlighter, code, language)?.value ?? escapeHtml(code);
}

/** Whether the code ends outside of every string, comment and script. */
const endsOutside = (result: HighlightResult | null) =>
  !(result?._top as { parent?: unknown } | undefined)?.parent;

/** Long enough to seldom be cut, short enough to be coloured anew with every word. */
const PIECE_LENGTH = 1200;
/** What is open for longer, such as a script in a page, is cut all the same until the code is complete. */
const OPEN_LIMIT = 5000;

export interface CodePiece {
  code: string;
  html: string;
}

/** Code that may still be growing, in pieces of whole lines, of which only the last one changes. */
export class HighlightedCode {
  #language: string;
  #highlighter?: HLJSApi;
  #settled: CodePiece[] = [];
  #settledCode = '';
  #isRough = false;

  /** Without a highlighter the code stays plain. */
  constructor(language: string, highlighter?: HLJSApi) {
    this.#language = language;
    this.#highlighter = highlighter;
  }

  read(code: string, done: boolean): CodePiece[] {
    if (!code.startsWith(this.#settledCode) || (done && this.#isRough)) {
      this.#settled = [];
      this.#settledCode = '';
      this.#isRough = false;
    }
    const rest = code.slice(this.#settledCode.length);
    const lines = rest.slice(0, rest.lastIndexOf('\n') + 1);
    if (!done && lines.length > PIECE_LENGTH && this.#settle(lines)) return this.read(code, done);
    return rest
      ? [...this.#settled, { code: rest, html: this.#colour(rest, done) }]
      : this.#settled;
  }

  #settle(lines: string) {
    const result = this.#isKnown ? run(this.#highlighter!, lines, this.#language) : null;
    const isWhole = endsOutside(result);
    if (!isWhole && lines.length < OPEN_LIMIT) return false;
    this.#isRough ||= !isWhole || !this.#isKnown;
    this.#settled = [...this.#settled, { code: lines, html: result?.value ?? escapeHtml(lines) }];
    this.#settledCode += lines;
    return true;
  }

  get #isKnown() {
    const name = normalizeCodeLanguage(this.#language);
    return this.#highlighter?.getLanguage(name) !== undefined;
  }

  /** A language is only guessed once the code is complete: guesses would change with every line. */
  #colour(code: string, done: boolean) {
    return this.#highlighter && (done || this.#isKnown)
      ? highlightCode(this.#highlighter, code, this.#language)
      : escapeHtml(code);
  }
}
