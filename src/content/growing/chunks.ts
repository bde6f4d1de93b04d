import type { Token } from 'marked';
import { hasDisclosure } from '#content/detailsBlocks.ts';

/** Long texts are cut into chunks, so that none of them keeps the page busy for long. */

export const CHUNK_MIN_SPAN = 2800;

const MATH_MARKER = /\$\$|\\\[|\\\(|\\begin\{|\\frac|\\sum|\\int|\\lim|\\sqrt/g;

export const countMathMarkers = (text: string) => text.match(MATH_MARKER)?.length ?? 0;

export function shouldChunkMarkdown(text: string, done: boolean): boolean {
  if (text.length >= (done ? 20000 : 5000)) return true;
  const markers = countMathMarkers(text);
  return markers >= (done ? 16 : 8) || (done && text.length >= 6000 && markers >= 8);
}

export function firstChunkSize(text: string): number {
  const markers = countMathMarkers(text);
  if (markers >= 20) return 3500;
  return markers >= 12 ? 5500 : 12000;
}

export const nextChunkSize = (text: string) => (countMathMarkers(text) >= 20 ? 5000 : 12000);

/**
 * The text in chunks. One ends where a block ends and nowhere else, so a long block makes a long chunk.
 * `settled`: how many of the blocks stay as they are when the text grows.
 */
export function splitMarkdownChunks(
  text: string,
  blocks: Token[],
  settled = blocks.length,
): string[] {
  const chunks = [''];
  const next = nextChunkSize(text);
  let size = firstChunkSize(text);
  let holdsDetails = false;
  for (const [index, { raw, type }] of blocks.entries()) {
    const chunk = chunks.at(-1)!;
    const isFull = chunk.length >= CHUNK_MIN_SPAN && chunk.length + raw.length > size;
    const mayEnd = index <= settled && chunk.endsWith('\n') && type !== 'space';
    if ((isFull || holdsDetails) && mayEnd) {
      chunks.push(raw);
      size = next;
      holdsDetails = false;
    } else chunks[chunks.length - 1] = chunk + raw;
    holdsDetails ||= hasDisclosure(raw);
  }
  return chunks;
}

interface ChunkSight {
  isNearViewport?: boolean;
  forceRender?: boolean;
  isStreamingTail?: boolean;
  hasDisclosure?: boolean;
}

export function shouldRenderChunk(chunk: ChunkSight): boolean {
  return Boolean(
    chunk.forceRender ||
    chunk.isStreamingTail ||
    chunk.hasDisclosure ||
    chunk.isNearViewport !== false,
  );
}

export { hasDisclosure };
