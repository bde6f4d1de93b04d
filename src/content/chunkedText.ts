import type { Links, Token } from 'marked';
import {
  CHUNK_MIN_SPAN,
  hasDisclosure,
  shouldChunkMarkdown,
  splitMarkdownChunks,
} from '#content/chunks.ts';
import { GrowingTokens } from '#content/growingTokens.ts';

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

/**
 * One text in chunks. Cuts stay where they are while the text grows, is finished or changes in one
 * place, so that whatever is on the page stays there.
 */
export class ChunkedText {
  #id: string;
  #prepare: (text: string) => string;
  #links: Links = Object.create(null);
  #pieces: Piece[] = [];
  #shown = 0;

  /** `prepare` may change a text within its lines, but must keep the lines. */
  constructor(id = '', prepare = (text: string) => text) {
    this.#id = id;
    this.#prepare = prepare;
  }

  /** How many chunks the text has, read or not. */
  get length() {
    return this.#pieces.length;
  }

  /**
   * Reads the first `count` chunks of the text, and those that were there before. `whole`: it is never
   * cut.
   */
  read(text: string, { done = true, whole = false, count = Infinity } = {}): MarkdownChunk[] {
    const showedAll = this.#shown > 0 && this.#shown === this.#pieces.length;
    const contents = whole ? [text] : this.#cut(text, done);
    // A text that grows by a chunk shows it at once: there are its newest words.
    const hasNext = showedAll && contents.length === this.#shown + 1;
    this.#shown = Math.min(contents.length, Math.max(count, this.#shown + (hasNext ? 1 : 0)));
    this.#pieces = contents.map((content, index) => ({
      reader: this.#pieces[index]?.reader ?? new GrowingTokens(this.#links, this.#prepare),
      chunk: this.#pieces[index]?.chunk,
      content,
    }));

    const chunks: MarkdownChunk[] = [];
    let headingsBefore = 0;
    for (let index = 0; index < this.#shown; index++) {
      const isLast = index === this.#pieces.length - 1;
      const chunk = this.#readPiece(index, done || !isLast, headingsBefore);
      headingsBefore += countHeadings(chunk.tokens);
      chunks.push(chunk);
    }
    return chunks;
  }

  #readPiece(chunkIndex: number, done: boolean, headingsBefore: number): MarkdownChunk {
    const piece = this.#pieces[chunkIndex];
    const { content, reader, chunk: old } = piece;
    if (old?.content === content && old.done === done && old.headingsBefore === headingsBefore)
      return old;
    piece.chunk = {
      key: `${this.#id || 'md'}-chunk-${chunkIndex}`,
      id: `${this.#id}-chunk-${chunkIndex}`,
      chunkIndex,
      content,
      done,
      tokens:
        old?.content === content && old.done === done ? old.tokens : reader.read(content, done),
      headingsBefore,
      hasDisclosure: hasDisclosure(content),
    };
    return piece.chunk;
  }

  #cut(text: string, done: boolean): string[] {
    const kept = this.#keptPieces(text);
    const rest = text.slice(kept.reduce((length, content) => length + content.length, 0));
    const last = this.#pieces.at(kept.length);
    if (last && rest.length - last.content.length < CHUNK_MIN_SPAN)
      return [...kept, ...(done ? [rest] : handOver(last, rest))];
    if (!shouldChunkMarkdown(rest, done)) return [...kept, rest];
    return [...kept, ...splitMarkdownChunks(rest).map(([start, end]) => rest.slice(start, end))];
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
