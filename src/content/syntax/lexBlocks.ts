import { Lexer, type Links, type MarkedOptions, type Token } from 'marked';
import { lexWithTableMath } from '#content/syntax/tableMath.ts';

/** Lexes a text that may use the link definitions of the text around it. */
export function lexBlocks(text: string, options: MarkedOptions, links?: Links): Token[] {
  if (!text.trim()) return [];
  return lexWithTableMath(text, (source) => {
    const lexer = new Lexer(options);
    if (links) lexer.tokens.links = links;
    return lexer.lex(source);
  });
}

/** The blocks without what stands in their lines, which is most of the work. */
export const findBlocks = (text: string, options: MarkedOptions): Token[] =>
  lexWithTableMath(text, (source) => new Lexer(options).blockTokens(source));
