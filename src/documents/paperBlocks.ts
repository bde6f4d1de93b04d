import type { Token, Tokens } from 'marked';
import { extractMarkdownHtmlText } from '#content/hiddenHtml.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import type { MarkdownDetailsToken } from '#content/syntax/markdownExtensions.ts';

/** What a document knows how to set. */
export type PaperBlock =
  | Tokens.Heading
  | Tokens.List
  | Tokens.Code
  | Tokens.Blockquote
  | Tokens.Table
  | Tokens.Hr
  | Tokens.Paragraph;

/** A list sets its boxes itself. */
const SILENT = ['space', 'def', 'checkbox'];
const KNOWN = ['heading', 'list', 'code', 'blockquote', 'table', 'hr', 'paragraph'];

/** The blocks of a text for paper, where nothing folds away and HTML is only its words. */
export function paperBlocks(tokens: Token[]): PaperBlock[] {
  return tokens.flatMap((token): PaperBlock[] => {
    if (SILENT.includes(token.type)) return [];
    if (KNOWN.includes(token.type)) return [token as PaperBlock];
    if (token.type === 'details') {
      const { summaryTokens, tokens } = token as unknown as MarkdownDetailsToken;
      const title = { type: 'strong', raw: '', text: '', tokens: summaryTokens } as Token;
      return [...(summaryTokens.length ? [paragraph([title])] : []), ...paperBlocks(tokens)];
    }
    // What was escaped stays text: read again, it would become a tag.
    if (token.type === 'html')
      return paperBlocks(
        getMarkdownTokens(extractMarkdownHtmlText(token.text).replaceAll('<', '&lt;')),
      );
    return [paragraph([token])];
  });
}

const paragraph = (tokens: Token[]): Tokens.Paragraph => ({
  type: 'paragraph',
  raw: '',
  text: '',
  tokens,
});
