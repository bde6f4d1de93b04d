import { findFenceEnd } from '#content/codeFences.ts';
import { findMarkdownDetailsEnd, hasDisclosure } from '#content/detailsBlocks.ts';
import { findMarkdownMathEnd } from '#content/syntax/mathSpans.ts';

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

/** The end of the fenced block, formula or details block that holds the position, else null. */
function findConstructEnd(text: string, position: number): number | null {
  const ends = [findMarkdownDetailsEnd, findFenceEnd, findMarkdownMathEnd];
  for (const findEnd of ends) {
    const end = findEnd(text, position);
    if (end !== null && end > position) return end;
  }
  return null;
}

/** A line that begins a block of its own. */
const BLOCK_START = /\n(?=\s*(?:#{1,6}\s|[-*+]\s|\d+\.\s|>\s|\$\$\s*(?:\n|$)))/g;

function breaksBetween(text: string, floor: number, end: number): number[] {
  const breaks = Array.from(
    text.slice(floor, end).matchAll(BLOCK_START),
    ({ index }) => floor + index + 1,
  );
  const blankLine = text.lastIndexOf('\n\n', end);
  if (blankLine >= floor) breaks.push(blankLine + 2);
  return breaks.sort((a, b) => b - a);
}

/** Where the chunk that begins at `start` ends: never inside something that belongs together. */
export function findChunkEnd(text: string, start: number, size: number): number {
  const end = start + size;
  if (end >= text.length) return text.length;
  // A chunk begins outside of everything, so what lies before it need not be read again.
  const rest = text.slice(start);
  const opening = findMarkdownDetailsEnd(rest, 1);
  if (opening !== null) return start + opening;
  const crossing = findConstructEnd(rest, size);
  if (crossing !== null) return start + crossing;

  const floor = Math.min(start + CHUNK_MIN_SPAN, end);
  return (
    breaksBetween(text, floor, end).find(
      (candidate) => candidate > start && findConstructEnd(rest, candidate - start) === null,
    ) ?? end
  );
}

/** The text as ranges [start, end) without gaps. */
export function splitMarkdownChunks(text: string): [number, number][] {
  const ranges: [number, number][] = [];
  const next = nextChunkSize(text);
  for (let start = 0, size = firstChunkSize(text); start < text.length; size = next) {
    const end = findChunkEnd(text, start, size);
    if (end <= start) break;
    ranges.push([start, end]);
    start = end;
  }
  return ranges;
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
