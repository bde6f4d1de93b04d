import type { Links, Marked, Token, Tokens } from 'marked';
import { findOpenDisplayMath, settleOpenTail } from '#content/growing/openTail.ts';
import { markdownLexer } from '#content/lexer.ts';
import { lexBlocks } from '#content/syntax/lexBlocks.ts';

/**
 * Reads a text that grows at its end. Blocks that can no longer change are settled: they keep their
 * tokens, and with them their place on the page, and only the open end is read again. So a long answer
 * costs no more with each word than a short one.
 */
export class GrowingTokens {
  tokens: Token[] = [];
  /** How much of the source the settled blocks take. */
  settledLength = 0;
  #last?: { source: string; done: boolean };
  #settled: Token[] = [];
  #settledSource = '';
  #table?: GrowingTable;
  #links: Links;
  #prepare: (text: string) => string;
  #lexer: Marked;

  /** `links` may be shared by the pieces of one text. `prepare` may change a text within its lines, but must keep the lines. */
  constructor(
    links: Links = Object.create(null),
    prepare = (text: string) => text,
    lexer = markdownLexer,
  ) {
    this.#links = links;
    this.#prepare = prepare;
    this.#lexer = lexer;
  }

  read(source: string, done = true): Token[] {
    if (this.#last?.source === source && this.#last.done === done) return this.tokens;
    this.#last = { source, done };
    if (!source.startsWith(this.#settledSource)) this.#startAgain();
    const rest = source.slice(this.settledLength);
    if (done || !this.#table?.begins(rest)) this.#table = undefined;
    const tail = this.#table?.shorten(rest, this.#prepare) ?? this.#prepare(rest);
    const links = Object.assign(Object.create(null), this.#links) as Links;
    const open = lexBlocks(done ? tail : settleOpenTail(tail), this.#lexer.defaults, links);
    const whole = this.#table?.complete(open, tail) ?? tail;
    const count = done ? open.length : settledCount(open, whole);
    if (!done && open.length === 1) this.#table = GrowingTable.of(open[0], rest) ?? this.#table;
    if (this.#define(open.slice(0, count)) && (this.#settled.length > 0 || this.#table)) {
      // Links that were read before may point to the new address.
      this.#startAgain();
      this.#last = undefined;
      return this.read(source, done);
    }

    this.tokens = keepKnown(this.tokens, [...this.#settled, ...open]);
    if (count > 0 && !done)
      this.#settle(source, this.#settled.length + count, open.slice(0, count));
    return this.tokens;
  }

  /** Takes over the addresses that the blocks define, and tells whether there were new ones. */
  #define(blocks: Token[]) {
    const definitions = blocks.filter(
      (block): block is Tokens.Def => block.type === 'def' && !this.#links[block.tag],
    );
    for (const { tag, href, title } of definitions) this.#links[tag] = { href, title };
    return definitions.length > 0;
  }

  #startAgain() {
    this.#table = undefined;
    this.#settled = [];
    this.#settledSource = '';
    this.settledLength = 0;
  }

  #settle(source: string, count: number, blocks: Token[]) {
    this.#table = undefined;
    const lines = blocks.reduce((sum, { raw }) => sum + raw.split('\n').length - 1, 0);
    let end = this.settledLength;
    for (let line = 0; line < lines; line++) end = source.indexOf('\n', end) + 1;
    this.settledLength = end;
    this.#settledSource = source.slice(0, end);
    this.#settled = this.tokens.slice(0, count);
  }
}

/** Rows settle like blocks: of a long table only the newest are read again, below its head. */
class GrowingTable {
  readonly #source: string;
  readonly #raw: string;
  readonly #head: string;
  readonly #rows: Tokens.TableCell[][];

  constructor(source: string, raw: string, rows: Tokens.TableCell[][]) {
    this.#source = source;
    this.#raw = raw;
    this.#head = firstLines(raw, 2);
    this.#rows = rows;
  }

  /** The table at the start of the source, if that is one; its last row may still change. */
  static of(token: Token, source: string): GrowingTable | undefined {
    if (token.type !== 'table') return undefined;
    const rows = (token as Tokens.Table).rows.slice(0, -1);
    const lines = rows.length + 2;
    const raw = firstLines(token.raw, lines);
    return rows.length ? new GrowingTable(firstLines(source, lines), raw, rows) : undefined;
  }

  begins(source: string) {
    return source.startsWith(this.#source);
  }

  shorten(source: string, prepare: (text: string) => string) {
    return this.#head + prepare(source.slice(this.#source.length));
  }

  /** Gives the table its settled rows back, and the text as well. */
  complete(open: Token[], shortened: string) {
    const table = open[0] as Tokens.Table;
    table.raw = this.#raw + table.raw.slice(this.#head.length);
    table.rows = [...this.#rows, ...table.rows];
    return this.#raw + shortened.slice(this.#head.length);
  }
}

function firstLines(text: string, count: number) {
  let end = 0;
  for (let line = 0; line < count; line++) end = text.indexOf('\n', end) + 1;
  return text.slice(0, end);
}

/** Blocks that end by themselves; all others end with a blank line. */
const CLOSED = ['space', 'heading', 'hr', 'code', 'details', 'blockKatex'];
/** The beginning of a line that may yet continue the list above it. */
const MAYBE_ITEM = /^(?:[-+*]|\d{1,9}[.)]?)?$/;

/** How many of the open blocks can no longer change, whatever follows. */
export function settledCount(open: Token[], tail: string): number {
  const limit = findOpenDisplayMath(tail);
  let settled = 0;
  let length = 0;
  for (let at = 0; at < open.length - 1; at++) {
    const { raw, type } = open[at];
    if (!tail.startsWith(raw, length)) break;
    length += raw.length;
    if (length > limit) break;
    const next = open[at + 1].raw;
    const startsNewBlock = /^\S/.test(next) && !MAYBE_ITEM.test(next.trim());
    if (CLOSED.includes(type) && raw.endsWith('\n') && startsNewBlock) settled = at + 1;
  }
  return settled;
}

/** The new tokens, with those that say the same as before in their old identity. */
function keepKnown(before: Token[], after: Token[]): Token[] {
  return after.map((token, at) => {
    const old = before[at];
    if (old === token || !old || old.type !== token.type) return token;
    if (old.raw === token.raw && isDeepSame(old, token)) return old;
    if (token.type === 'list') keepKnownItems(old as Tokens.List, token as Tokens.List);
    return token;
  });
}

function keepKnownItems(before: Tokens.List, after: Tokens.List) {
  if (before.loose !== after.loose) return;
  after.items = after.items.map((item, at) => {
    const old = before.items[at];
    return old && old.raw === item.raw && old.loose === item.loose ? old : item;
  });
}

/** Links alone read differently once their address is defined. */
function isDeepSame(old: Token, token: Token) {
  if (!token.raw.includes('[')) return true;
  return JSON.stringify(old) === JSON.stringify(token);
}
