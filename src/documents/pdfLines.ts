/*
 * Breaks Markdown into lines that already fit a width, then writes them onto pages.
 * `markdownToPdfLines` needs the pages only to measure text; each line it returns carries its own
 * size, colour, indent and distances, so a caller can look at the lines before `writePdfLines`
 * places them. Paper blocks are set one by one, and lists and quotes set their contents the same
 * way, with a look that is handed down.
 */
import type { Token, Tokens } from 'marked';
import { safeWebUrl } from '#base/webUrl.ts';
import { safeMarkdownExportText } from '#content/chatExport.ts';
import { cleanDocxText } from '#content/exportText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { listNumbers } from '#content/listNumbers.ts';
import { extractMarkedTokenText, tidyTokenText } from '#content/tokenText.ts';
import { PALETTE } from '#documents/palette.ts';
import { paperBlocks } from '#documents/paperBlocks.ts';
import type { PdfPages } from '#documents/pdfPages.ts';
import { type PdfCell, setPdfTable } from '#documents/pdfTable.ts';
import { type FormulaWriter, plainFormula, smallFigures } from '#documents/smallFigures.ts';

/** One line of a text on paper. Lengths are millimetres, sizes points. */
export interface PdfLine {
  /**
   * Already wrapped, so it is written as one line; empty where `cells` take its place.
   */
  text: string;
  size: number;
  color: string;
  /**
   * From the left edge given when writing, not from the edge of the page.
   */
  indent: number;
  /** Above the line. */
  gap: number;
  /**
   * How far the next line moves down, without the gap.
   */
  height: number;
  /** In a table, instead of the text. */
  cells?: PdfCell[];
  /** How long the rule below the line is. */
  rule?: number;
}

/**
 * What a line has unless its block says otherwise. Its size is also the mark by which
 * `writePdfLines` tells headings from other text.
 */
const PLAIN = { size: 10.5, color: PALETTE.ink, indent: 0, gap: 0, height: 5.6 };
/**
 * However deep a list goes, its text gets at least this width, even if it then reaches past the
 * right edge.
 */
const NARROWEST = 20;

/** Plain text has no pictures, nothing to click, and no small type. */
function forPaper(token: Token, imageLabel: string, writeFormula: FormulaWriter): Token {
  // Rewrites a token as plain text, together with the tokens inside it. Tokens are copied where
  // they change, never altered in place.
  const { type, text, raw, href, tokens } = token as Tokens.Generic;
  const plain = (text: string) => ({ type: 'text', raw: text, text }) as Token;
  if (type === 'image') return plain(`[${text || imageLabel}]`);
  const inside = tokens?.map((inner) => forPaper(inner, imageLabel, writeFormula)) ?? [];
  if (type === 'sub') return plain(smallFigures(`_{${text}}`, text));
  if (type === 'sup') return plain(smallFigures(`^{${text}}`, text));
  if (/^(?:inline|block)Katex$/.test(type)) return plain(writeFormula(text || raw));
  // The address follows the label in brackets, unless the label is the address itself.
  if (type === 'link' && safeWebUrl(href) && extractMarkedTokenText(inside) !== href)
    inside.push(plain(` (${href})`));
  return inside.length ? ({ ...token, tokens: inside } as Token) : token;
}

type Look = Partial<Omit<PdfLine, 'text'>>;

/** Markdown as the lines that fit a width. `imageLabel` stands for pictures. */
export function markdownToPdfLines(
  pages: PdfPages,
  text: unknown,
  width: number,
  imageLabel = 'Image',
  writeFormula = plainFormula,
): PdfLine[] {
  // Wraps a text with one look. Only the first line keeps the gap, so the lines of a paragraph
  // stay close together.
  const set = (written: string, look: Look): PdfLine[] => {
    const line = { ...PLAIN, ...look };
    const room = Math.max(width - line.indent, NARROWEST);
    return pages
      .wrap(cleanDocxText(written), room, line.size)
      .map((text, index) => ({ ...line, text, gap: index ? 0 : line.gap }));
  };
  const words = (tokens: Token[]) =>
    tidyTokenText(
      extractMarkedTokenText(tokens.map((token) => forPaper(token, imageLabel, writeFormula))),
    );

  // `look` is what the blocks around this one impose: a list adds to the indent, a quote also sets
  // the colour. A list in a quote thus begins at 4 and sets its items at 8.
  const setAll = (tokens: Token[], look: Look): PdfLine[] =>
    paperBlocks(tokens).flatMap((block): PdfLine[] => {
      const indent = look.indent ?? 0;
      switch (block.type) {
        case 'heading': {
          const { depth, tokens } = block as Tokens.Heading;
          // Both sizes must stay above that of `PLAIN`, or a heading could be left alone at the
          // foot of a page.
          const size = depth <= 2 ? 11.6 : 10.8;
          return set(words(tokens), { ...look, size, color: PALETTE.brand, gap: 1.5, height: 6 });
        }
        case 'list': {
          const { items, ordered } = block as Tokens.List;
          const numbers = listNumbers(block as Tokens.List);
          return items.flatMap((item, index) => {
            // The item is set first, 4 mm further in, and its mark is put before the first line
            // afterwards.
            const mark = ordered ? `${numbers[index]}.` : '•';
            const box = item.task ? `[${item.checked ? 'x' : ' '}] ` : '';
            const lines = setAll(item.tokens, { ...look, indent: indent + 4 });
            // An empty item, or one that begins with a table, has no line of text to carry the
            // mark, so it gets an empty one.
            if (!lines.length || lines[0].cells) lines.unshift({ ...PLAIN, ...look, text: '' });
            const [first, ...rest] = lines;
            const text = `${mark} ${box}${first.text}`;
            // The mark hangs out, as far as it is wide.
            const out = pages.widthOf(`${mark} ${box}`, first.size);
            // The line moves left by the width of its mark, so its words stay above those of the
            // next line: with an indent of 4 and a mark 3 wide it begins at 1. A mark wider than 4
            // stops at the indent of the list and pushes the words to the right.
            return [
              { ...first, text, indent: Math.max(first.indent - out, indent), gap: 0.5 },
              ...rest,
            ];
          });
        }
        case 'code':
          // Each line is wrapped by itself, and only the first has a gap above it.
          return (block as Tokens.Code).text.split('\n').flatMap((line, index) =>
            set(line, {
              size: 8.8,
              color: PALETTE.muted,
              indent: indent + 3,
              gap: index ? 0 : 1,
              height: 4.7,
            }),
          );
        case 'blockquote':
          return setAll((block as Tokens.Blockquote).tokens, {
            ...look,
            color: PALETTE.muted,
            indent: indent + 4,
          });
        case 'table': {
          // The table stands 2 mm in, and its columns share what is left of the width.
          const [size, start] = [8.8, indent + 2];
          const textOf = ({ tokens }: Tokens.TableCell) => words(tokens);
          const room = Math.max(width - start, NARROWEST);
          const table = setPdfTable(pages, block as Tokens.Table, textOf, room, size);
          // A row can be several lines high. Its gap goes above the first and its rule below the
          // last; row 0 is the head and takes the brand colour.
          const rows = table.rows.flatMap((lines, row) =>
            lines.map((cells, place) => ({
              text: '',
              cells,
              size,
              color: row ? PALETTE.ink : PALETTE.brand,
              indent: start,
              gap: place ? 0 : 1.6,
              height: 4.8,
              rule: place === lines.length - 1 ? table.width : 0,
            })),
          );
          return [...rows, { ...PLAIN, text: '', height: 2 }];
        }
        case 'hr':
          // A row of hyphens, because a line here is either text or cells.
          return set('-'.repeat(40), { ...look, color: PALETTE.muted, gap: 1 });
        default:
          return set(words((block as Tokens.Paragraph).tokens), { gap: 1.2, ...look });
      }
    });

  return setAll(getMarkdownTokens(safeMarkdownExportText(text, { image: imageLabel })), {});
}

export function writePdfLine(pages: PdfPages, line: PdfLine, x: number, baseline: number) {
  // Without cells the text counts as a single cell at 0, so both kinds are written the same way.
  const { text, cells = [{ text, x: 0 }], indent, rule, ...style } = line;
  const start = x + indent;
  for (const cell of cells) pages.write(cell.text, start + cell.x, baseline, style);
  // 2 mm below the baseline, to clear the letters that reach under it.
  if (rule) pages.rule(start, start + rule, baseline + 2);
}

/** Writes lines one below the other, over as many pages as they need. */
export function writePdfLines(pages: PdfPages, lines: PdfLine[], x = pages.left) {
  for (const line of lines) {
    const { gap, height, size } = line;
    // A heading never ends a page.
    pages.room(gap + height + (size > PLAIN.size ? PLAIN.height : 0));
    // Only after `room`, which may have begun a new page and set `y` back to its top. `y` is the
    // upper edge of the line; the baseline lies 0.72 of its height lower, about 4 mm for plain
    // text.
    pages.y += gap;
    writePdfLine(pages, line, x, pages.y + height * 0.72);
    pages.y += height;
  }
}
