import { readBlocks, type BlockReading } from '#content/blockText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';

/** Nobody can follow code or a table by ear. */
const SPOKEN: BlockReading = { code: () => '', table: () => '', marks: false };

const spoken = (text: string) =>
  readBlocks(getMarkdownTokens(text), SPOKEN)
    .replace(/\[\^[^\]\n]*\]/g, '')
    // Emoji; rare characters of Chinese names are letters and stay.
    .replace(/(?!\p{L})[\u{10000}-\u{10ffff}]/gu, '')
    .replace(/[^\S\n]*\n\s*/g, '\n')
    .trim();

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
export function splitSpeechText(text: string, mode = 'punctuation'): string[] {
  const whole = spoken(text);
  if (mode === 'none') return [whole];
  const pieces = whole.split(mode === 'paragraphs' ? '\n' : /(?<=[.!?])\s+|\n/).filter(Boolean);
  return mode === 'paragraphs' ? pieces : mergeShort(pieces);
}
