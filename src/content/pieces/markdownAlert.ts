/*
 * Tells an alert from other quotes by its first marker and lexes the rest anew, as the quote's own
 * tokens still hold that marker.
 */
import type { Token, Tokens } from 'marked';
import { getMarkdownTokens } from '#content/lexer.ts';

export const MARKDOWN_ALERT_TONES = {
  NOTE: 'sky',
  TIP: 'accent',
  IMPORTANT: 'violet',
  WARNING: 'warm',
  CAUTION: 'berry',
} as const;

export type AlertType = keyof typeof MARKDOWN_ALERT_TONES;

export interface MarkdownAlert {
  type: AlertType;
  text: string;
  tokens: Token[];
}

/** A quote that begins with "[!NOTE]" or its kin. */
export function parseMarkdownAlert(quote: Tokens.Blockquote): MarkdownAlert | false {
  // Capitals only: `[!TIP]`, a line break and `Rest` give TIP with the text `Rest`.
  const match = /^\[!(NOTE|TIP|IMPORTANT|WARNING|CAUTION)\][\r\n]*/.exec(quote.text);
  if (!match) return false;
  const text = quote.text.slice(match[0].length);
  return { type: match[1] as AlertType, text, tokens: getMarkdownTokens(text) };
}
