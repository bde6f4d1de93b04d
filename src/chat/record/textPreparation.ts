import { NEAREST_CODE } from '#content/codeFences.ts';
import { detailsOfType } from '#content/detailsBlocks.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/** What becomes of a message's text where its markup must not go: to a model, or to the ear. */

export { stripDetailsBlocks } from '#content/detailsBlocks.ts';

/** What a model is sent of its own answer: no reasoning, no code runs, of tool calls the result. */
export function cleanOutgoingContent(text: string): string {
  return text
    .replace(detailsOfType('reasoning|code_interpreter'), '')
    .replace(detailsOfType('tool_calls'), (block) => {
      const attributes = new Map(
        Array.from(block.matchAll(/(\w+)="([^"]*)"/g), ([, name, value]) => [name, value]),
      );
      const result = attributes.get('result');
      return result ? `"${result}"` : block;
    });
}

/** In this order; apart from code blocks nothing reaches over the end of a line. */
const UNSPOKEN: [RegExp, string][] = [
  [/[\u{10000}-\u{10ffff}]/gu, ''],
  [NEAREST_CODE, ''],
  [/^\|.*\|$/gm, ''],
  [/(?:\*\*|__)(.*?)(?:\*\*|__)/g, '$1'],
  [/[*_](.*?)[*_]/g, '$1'],
  [/~~(.*?)~~/g, '$1'],
  [/`([^`\n]+)`/g, '$1'],
  [/!?\[([^\]\n]*)\](?:\([^)\n]*\)|\[[^\]\n]*\])/g, '$1'],
  [/^\[[^\]\n]+\]:.*$/gm, ''],
  [/^#{1,6}[^\S\n]+/gm, ''],
  [/^[^\S\n]*[-*+][^\S\n]+/gm, ''],
  [/^[^\S\n]*\d+\.[^\S\n]+/gm, ''],
  [/^[^\S\n]*>[> ]*/gm, ''],
  [/^[^\S\n]*:[^\S\n]+/gm, ''],
  [/\[\^[^\]\n]*\]/g, ''],
  [/\n{2,}/g, '\n'],
];

const spoken = (piece: string) =>
  UNSPOKEN.reduce(
    (text, [markup, replacement]) => text.replace(markup, replacement),
    piece.trim(),
  ).trim();

function splitOutsideCode(text: string, gap: RegExp): string[] {
  return text.replace(NEAREST_CODE, ' ').split(gap).map(spoken).filter(Boolean);
}

/** A chunk too short to be spoken on its own takes the next sentence. */
function mergeShort(sentences: string[]) {
  const chunks: string[] = [];
  for (const sentence of sentences) {
    const last = chunks.at(-1);
    if (last !== undefined && (last.split(/\s+/).length < 4 || last.length < 50))
      chunks[chunks.length - 1] = `${last} ${sentence}`;
    else chunks.push(sentence);
  }
  return chunks;
}

/**
 * An answer in the pieces that are read aloud one after another: sentences, or by the mode "paragraphs"
 * or "none".
 */
export function splitSpeechText(text: string, mode = 'punctuation') {
  if (mode === 'none') return [spoken(text)];
  if (mode === 'paragraphs') return splitOutsideCode(text, /\n+/);
  return mergeShort(splitOutsideCode(text, /(?<=[.!?])\s+|\n+/));
}

const MOST_FOLLOW_UPS = 5;

/** The service's suggestions as at most five clean texts. */
export function normalizeFollowUps(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  return value
    .slice(0, 10 * MOST_FOLLOW_UPS)
    .filter((entry) => typeof entry === 'string')
    .map((entry) => decodeMarkdownEntities(entry).trim())
    .filter(Boolean)
    .slice(0, MOST_FOLLOW_UPS);
}
