/*
 * Turns Markdown into a flat list of inline tokens. Hidden elements are dropped before the lexer
 * reads the text; then each block token is flattened, recursively where it holds others, and its
 * parts go into a run that puts line breaks between blocks. HTML blocks are reduced to their text
 * and read as Markdown once more.
 */
import type { Token, Tokens } from 'marked';
import { dropHiddenElements, extractMarkdownHtmlText } from '#content/hiddenHtml.ts';
import { keepTerm } from '#content/keepSigns.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { isMarkdownReasoningDetails } from '#content/reasoningBlocks.ts';
import type { MarkdownDetailsToken } from '#content/syntax/markdownExtensions.ts';
import { getMarkedCellText } from '#content/tokenText.ts';

/** Markdown as one run of text, for places that hold no blocks: suggestions, rows, snippets. */

const text = (raw: string): Token => ({ type: 'text', raw, text: raw });
/**
 * One object stands for every break, in all runs, so a token of a run must not be changed in
 * place.
 */
const lineBreak: Token = { type: 'br', raw: '\n' };

class InlineRun {
  readonly tokens: Token[] = [];

  /**
   * Adds no break at the start of a run or after another break: a paragraph, a blank line and a
   * heading give a single one.
   */
  separate() {
    if (this.tokens.length && this.tokens.at(-1)?.type !== 'br') this.tokens.push(lineBreak);
  }

  addBlock(tokens: Token[]) {
    // An empty block must return before the break is set, or it would leave an empty line.
    if (!tokens.length) return;
    this.separate();
    this.tokens.push(...tokens);
  }
}

const inner = (token: Token): Token[] => ('tokens' in token && token.tokens) || [];

/** Rows of inline tokens with something between the neighbours. */
const join = (rows: Token[][], between: Token) =>
  rows.flatMap((row, index) => (index ? [between, ...row] : row));

/**
 * Cells are joined by " · " and rows by breaks, so a header a, b over a row 1, 2 reads "a · b",
 * then "1 · 2".
 */
function flattenTable({ header, rows }: Tokens.Table) {
  const cell = (data: Tokens.TableCell) =>
    data.tokens.length ? flatten(data.tokens) : [text(getMarkedCellText(data))];
  return join(
    [header, ...rows].map((row) => join(row.map(cell), text(' · '))),
    lineBreak,
  );
}

function flattenDetails(run: InlineRun, token: MarkdownDetailsToken) {
  // Reasoning leaves nothing behind, not even a break.
  if (isMarkdownReasoningDetails({ ...token.attributes, summary: token.summary })) return;
  run.separate();
  if (token.summary) run.tokens.push(text(`${token.summary} `));
  run.tokens.push(...flatten(token.tokens));
}

/**
 * Each call starts a run of its own, so nested content never begins with a break from `separate`;
 * the caller sets the one before it.
 */
function flatten(tokens: Token[]): Token[] {
  const run = new InlineRun();
  for (const token of tokens) {
    switch (token.type) {
      case 'paragraph':
      case 'heading':
        run.addBlock(inner(token).length ? inner(token) : [text(token.text ?? token.raw)]);
        break;
      case 'text':
        run.tokens.push(...(inner(token).length ? inner(token) : [token]));
        break;
      case 'space':
      case 'hr':
        run.separate();
        break;
      case 'blockquote':
        run.addBlock(flatten(inner(token)));
        break;
      case 'list': {
        const { items, ordered } = token as Tokens.List;
        // The number comes from the position, not from the list's own start.
        const mark = (index: number) => text(ordered ? `${index + 1}. ` : '• ');
        run.addBlock(
          join(
            items.map((item, index) => [mark(index), ...flatten(item.tokens)]),
            lineBreak,
          ),
        );
        break;
      }
      case 'table':
        run.addBlock(flattenTable(token as Tokens.Table));
        break;
      case 'code':
        // A code block becomes inline code, and the line breaks within its text stay.
        run.addBlock([{ type: 'codespan', raw: token.raw, text: token.text }]);
        break;
      case 'details':
        flattenDetails(run, token as unknown as MarkdownDetailsToken);
        break;
      case 'html': {
        const source: string = token.text ?? token.raw;
        const inside = extractMarkdownHtmlText(source);
        // An unfinished tag, as at the end of a snippet, is text: it would read the same for ever.
        const isText = inside === source.trim();
        // Text equal to its source must not go back to the lexer: it would give the same HTML
        // token again, and the recursion would not end.
        run.addBlock(isText ? [text(inside)] : flatten(getMarkdownTokens(inside)));
        break;
      }
      case 'blockKatex':
        run.addBlock([token]);
        break;
      case 'def':
      case 'checkbox':
        break;
      // Inline tokens, and kinds not named above, pass through as they are.
      default:
        run.tokens.push(token);
    }
  }
  return run.tokens;
}

export function readInlineRun(content: string): Token[] {
  return flatten(getMarkdownTokens(keepTerm(dropHiddenElements(content))));
}
