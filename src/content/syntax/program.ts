/*
 * Adds a block rule to marked for paragraphs in which at least one line is indented, handing their
 * text on with that indentation in place.
 */
import type { TokenizerAndRendererExtension, Tokens } from 'marked';

const MARKED = /^ {0,3}(?:[*+-]|\d{1,9}[.)]|>|\|)/;

/** Where people indent a line, they show a program: each line keeps its place. */
export const program: TokenizerAndRendererExtension = {
  name: 'program',
  level: 'block',
  tokenizer(source): Tokens.Paragraph | undefined {
    const { block } = this.lexer.tokenizer.rules;
    const [raw, text] = block.paragraph.exec(source) ?? [];
    if (!raw || !this.lexer.state.top || !/^[ \t]+\S/m.test(text) || MARKED.test(text)) return;
    const { fences, heading, hr, table, lheading } = block;
    // A source that fits one of these block rules is declined, so headings, fences and tables keep
    // their own tokens.
    if ([fences, heading, hr, table, lheading].some((rule) => rule.test(source))) return;
    return { type: 'paragraph', raw, text, tokens: this.lexer.inline(text) };
  },
};
