/** The one place that knows where a fenced code block begins and ends. */

/** A line of up to three spaces and at least three backticks or tildes. */
const FENCE_LINE = /^ {0,3}(`{3,}|~{3,})(.*)$/;

interface OpenFence {
  sign: string;
  length: number;
}

function openingFence(line: string): OpenFence | null {
  const match = FENCE_LINE.exec(line);
  // "```js```" is code within a line.
  if (!match || (match[1][0] === '`' && match[2].includes('`'))) return null;
  return { sign: match[1][0], length: match[1].length };
}

function closes(line: string, fence: OpenFence) {
  const match = FENCE_LINE.exec(line);
  return Boolean(
    match &&
    match[1][0] === fence.sign &&
    match[1].length >= fence.length &&
    match[2].trim() === '',
  );
}

/** For every line whether it belongs to a fenced block; the fence lines themselves do. */
export function flagFencedLines(lines: string[]): boolean[] {
  let fence: OpenFence | null = null;
  return lines.map((line) => {
    if (fence) {
      if (closes(line, fence)) fence = null;
      return true;
    }
    fence = openingFence(line);
    return fence !== null;
  });
}

/** The fenced block that opens at `start`, the beginning of a line, or null when none does. */
function readFence(text: string, start: number): { end: number; isClosed: boolean } | null {
  // Most lines are no fence, and need no closer look.
  if (!/^ {0,3}(?:```|~~~)/.test(text.slice(start, start + 6))) return null;
  const lineEnd = text.indexOf('\n', start);
  const fence = openingFence(text.slice(start, lineEnd < 0 ? undefined : lineEnd));
  if (!fence) return null;
  const closing = new RegExp(`\\n {0,3}${fence.sign}{${fence.length},}[^\\S\\n]*(?:\\n|$)`, 'g');
  closing.lastIndex = start;
  const isClosed = closing.test(text);
  return { end: isClosed ? closing.lastIndex : text.length, isClosed };
}

/**
 * The position after the fenced block that opens at `start` (the beginning of a line), or null when
 * none opens there. An unclosed block reaches to the end of the text.
 */
export const fenceEnd = (text: string, start: number) => readFence(text, start)?.end ?? null;

/** Where the fenced block begins that the text leaves open, or null. */
export function findOpenFence(text: string): number | null {
  if (!text.includes('```') && !text.includes('~~~')) return null;
  for (let start = 0; start < text.length;) {
    const fence = readFence(text, start);
    if (fence && !fence.isClosed) return start;
    const next = fence?.end ?? text.indexOf('\n', start) + 1;
    if (next <= start) break;
    start = next;
  }
  return null;
}

/** For text that nobody lexes: from one fence to the next, wherever they stand. */
export const NEAREST_CODE = /```[\s\S]*?```/g;
const CODE = /```[\s\S]*?```|`[^`]*`/g;

/** Changes the prose of a text and leaves its code alone. */
export function mapProse(text: string, change: (prose: string) => string): string {
  let result = '';
  let from = 0;
  for (const match of text.matchAll(CODE)) {
    result += change(text.slice(from, match.index)) + match[0];
    from = match.index + match[0].length;
  }
  return result + change(text.slice(from));
}
