import type { Links, Marked, Token, Tokens } from 'marked';
import {
  CHUNK_MIN_SPAN,
  hasDisclosure,
  shouldChunkMarkdown,
  splitMarkdownChunks,
} from '#content/growing/chunks.ts';
import { GrowingTokens, settledCount } from '#content/growing/growingTokens.ts';
import { markdownLexer } from '#content/lexer.ts';
import { findBlocks } from '#content/syntax/lexBlocks.ts';

/** A piece of a long text as the page shows it. An unchanged piece is the same object as before. */
export interface MarkdownChunk {
  key: string;
  id: string;
  chunkIndex: number;
  content: string;
  done: boolean;
  tokens: Token[];
  /** How many headings the text holds before this chunk. */
  headingsBefore: number;
  hasDisclosure: boolean;
}

interface Piece {
  content: string;
  reader: GrowingTokens;
  chunk?: MarkdownChunk;
}

const countHeadings = (tokens: Token[]) => tokens.filter(({ type }) => type === 'heading').length;

/** The first blocks that fill the room, at least one. Of a long table or list its first rows or items. */
function fill(tokens: Token[], room: number): Token[] {
  let length = 0;
  const end = tokens.findIndex(({ raw }) => (length += raw.length) > room);
  if (end < 0) return tokens;
  const last = tokens[end];
  const left = room - length + last.raw.length;
  return [...tokens.slice(0, end), beginningOf(last, left / last.raw.length)];
}

function beginningOf(token: Token, share: number): Token {
  const first = (parts: unknown[]) => Math.ceil(parts.length * share) || 1;
  const { type, items, rows } = token as Tokens.Generic;
  if (type === 'list') return { ...token, items: items.slice(0, first(items)) };
  return type === 'table' ? { ...token, shownRows: first(rows) } : token;
}

/**
 * One text in chunks. Cuts stay where they are while the text grows, is finished or changes in one
 * place, so that whatever is on the page stays there.
 */
export class ChunkedText {
  /** Whether all of the text is read, not only as much as there was room for. */
  isComplete = true;
  #id: string;
  #prepare: (text: string) => string;
  #lexer: Marked;
  #links: Links = Object.create(null);
  #pieces: Piece[] = [];
  /** How much of the text is on the page, in characters. */
  #shown = 0;

  /** `prepare` may change a text within its lines, but must keep the lines. */
  constructor(id = '', prepare = (text: string) => text, lexer = markdownLexer) {
    this.#id = id;
    this.#prepare = prepare;
    this.#lexer = lexer;
  }

  /**
   * Reads as many blocks as have room, in characters; a text that was read to its end is so again when
   * it grows. `whole`: the text is never cut into chunks.
   */
  read(text: string, { done = true, whole = false, room = Infinity } = {}): MarkdownChunk[] {
    const contents = whole ? [text] : this.#cut(text, done);
    const grows = this.isComplete && this.#pieces.length > 0;
    const isNew = done && contents.length > this.#pieces.length + 1;
    // What is on the page stays there, however fast the rest comes.
    const space = grows && !isNew ? Infinity : Math.max(room, this.#shown);
    let left = space;

    this.#pieces = contents.map((content, index) => ({
      reader:
        this.#pieces[index]?.reader ?? new GrowingTokens(this.#links, this.#prepare, this.#lexer),
      chunk: this.#pieces[index]?.chunk,
      content,
    }));
    const chunks: MarkdownChunk[] = [];
    let headingsBefore = 0;
    for (let index = 0; index < contents.length && left > 0; index++) {
      const isDone = done || index < contents.length - 1;
      const chunk = this.#readPiece(index, isDone, headingsBefore, left);
      headingsBefore += countHeadings(chunk.tokens);
      left -= contents[index].length;
      chunks.push(chunk);
    }
    this.isComplete = left >= 0;
    this.#shown = this.isComplete ? text.length : space;
    return chunks;
  }

  #readPiece(chunkIndex: number, done: boolean, headingsBefore: number, room: number) {
    const piece = this.#pieces[chunkIndex];
    const { content, reader, chunk: old } = piece;
    const tokens = fill(reader.read(content, done), room);
    const isSame =
      old?.content === content &&
      old.done === done &&
      old.headingsBefore === headingsBefore &&
      old.tokens.length === tokens.length &&
      old.tokens.at(-1) === tokens.at(-1);
    if (isSame) return old;
    const chunk: MarkdownChunk = {
      key: `${this.#id || 'md'}-chunk-${chunkIndex}`,
      id: `${this.#id}-chunk-${chunkIndex}`,
      chunkIndex,
      content,
      done,
      tokens,
      headingsBefore,
      hasDisclosure: hasDisclosure(content),
    };
    piece.chunk = chunk;
    return chunk;
  }

  #cut(text: string, done: boolean): string[] {
    const kept = this.#keptPieces(text);
    const rest = text.slice(kept.reduce((length, content) => length + content.length, 0));
    const last = this.#pieces.at(kept.length);
    if (last && rest.length - last.content.length < CHUNK_MIN_SPAN)
      return [...kept, ...(done ? [rest] : handOver(last, rest))];
    if (!shouldChunkMarkdown(rest, done)) return [...kept, rest];
    const blocks = findBlocks(rest, this.#lexer.defaults);
    const settled = done ? blocks.length : settledCount(blocks, rest);
    return [...kept, ...splitMarkdownChunks(rest, blocks, settled)];
  }

  /** All pieces but the last, as the text holds them now. One that changed ends where the next begins. */
  #keptPieces(text: string): string[] {
    const kept: string[] = [];
    let start = 0;
    for (let index = 0; index < this.#pieces.length - 1; index++) {
      const isLast = index === this.#pieces.length - 2;
      const next = this.#pieces[index + 1].content.slice(0, isLast ? 80 : undefined);
      const expected = start + this.#pieces[index].content.length;
      const end = text.startsWith(next, expected) ? expected : text.indexOf(next, start);
      if (end <= start || !next) break;
      kept.push(text.slice(start, end));
      start = end;
    }
    return kept;
  }
}

/** A growing piece that has become long ends before a block that nobody has seen yet. */
function handOver({ content, reader }: Piece, grown: string): string[] {
  reader.read(grown, false);
  const end = reader.settledLength;
  const isFull = end >= CHUNK_MIN_SPAN || (end > 0 && hasDisclosure(grown.slice(0, end)));
  const isUnseen = content.length <= end;
  return isFull && isUnseen ? [grown.slice(0, end), grown.slice(end)] : [grown];
}
