/*
 * Turns Markdown into the paragraphs and tables of a Word document. The text is cleaned and split
 * into tokens, `paperBlocks` reduces these to the few kinds of block that paper has, and
 * `setBlock` sets each of them, calling itself for what stands inside lists and quotes. The words
 * of a block go through `createDocxInlineRuns`, which can also be used alone. The style is handed
 * down with every call and copied where a quote changes it, so nothing is shared between calls.
 */
import {
  BorderStyle,
  ExternalHyperlink,
  HeadingLevel,
  Paragraph,
  ShadingType,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
  type IParagraphOptions,
  type IRunOptions,
  type ParagraphChild,
} from 'docx';
import type { Token, Tokens } from 'marked';
import { safeWebUrl } from '#base/webUrl.ts';
import { safeMarkdownExportText } from '#content/chatExport.ts';
import { cleanDocxText } from '#content/exportText.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { listNumbers } from '#content/listNumbers.ts';
import { extractMarkedTokenText } from '#content/tokenText.ts';
import { PALETTE } from '#documents/palette.ts';
import { paperBlocks, type PaperBlock } from '#documents/paperBlocks.ts';
import { type FormulaWriter, plainFormula } from '#documents/smallFigures.ts';

/**
 * Markdown as paragraphs and tables of a Word document. Sizes are half points, distances twentieths of
 * a point, lines 240ths of their height, borders eighths of a point.
 */
export interface MarkdownDocxOptions {
  /**
   * For ordinary text; code keeps `CODE_FONT`.
   */
  font?: string;
  textColor?: string;
  /**
   * For quotes, struck-out words and the labels of pictures.
   */
  mutedColor?: string;
  /**
   * For headings and the head of a table.
   */
  brandColor?: string;
  /**
   * Half points, so 22 is 11 points. Headings, quotes, table cells and code blocks have sizes of
   * their own.
   */
  textSize?: number;
  borderColor?: string;
  tableHeaderFill?: string;
  /**
   * The same on all four sides of a cell.
   */
  tableCellMargin?: number;
  /**
   * Below ordinary paragraphs only; headings, list items and code lines keep their own distances.
   */
  paragraphAfter?: number;
  /** Stands for a picture without a description. */
  imageLabel?: string;
  /** Formulas as the author wrote them, else in plain signs. */
  formulasAsWritten?: boolean;
  /**
   * Not asked when `formulasAsWritten` is set.
   */
  writeFormula?: FormulaWriter;
}

/**
 * Complete, so that the code below never has to check for a missing option.
 */
const DEFAULTS: Required<MarkdownDocxOptions> = {
  font: 'Microsoft YaHei',
  textColor: PALETTE.ink,
  mutedColor: PALETTE.muted,
  brandColor: PALETTE.brand,
  textSize: 22,
  borderColor: PALETTE.line,
  tableHeaderFill: PALETTE.surface,
  tableCellMargin: 110,
  paragraphAfter: 140,
  imageLabel: 'Image',
  formulasAsWritten: false,
  writeFormula: plainFormula,
};

/**
 * By depth less one: a heading of depth 1 takes the first.
 */
const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
];
const CODE_FONT = { ascii: 'Courier New', hAnsi: 'Courier New', eastAsia: 'Microsoft YaHei' };
/** Twentieths of a point by which each level of a list moves in. */
const INDENT = 420;

/**
 * Never returns an empty list: a text without blocks gives one paragraph with a blank, so a
 * section or cell built from the result has something in it.
 */
export function createMarkdownDocxBlocks(
  content: unknown,
  options: MarkdownDocxOptions = {},
): (Paragraph | Table)[] {
  // A key that is present but undefined would replace its default, so callers have to leave out
  // what they don't set.
  const style = { ...DEFAULTS, ...options };
  const text = cleanDocxText(safeMarkdownExportText(content, { image: style.imageLabel }));
  const blocks = paperBlocks(getMarkdownTokens(text)).flatMap((block) => setBlock(block, style));
  return blocks.length ? blocks : [paragraph(createDocxInlineRuns([], style))];
}

type Style = Required<MarkdownDocxOptions>;

/**
 * Spacing is merged value by value: `{ after: 40 }` changes only the distance below and keeps 0
 * above and a line of 320. It comes after the spread, which would otherwise replace all three.
 */
const paragraph = (children: ParagraphChild[], options: IParagraphOptions = {}) =>
  new Paragraph({
    ...options,
    children,
    spacing: { before: 0, after: 140, line: 320, ...options.spacing },
  });

/**
 * `level` counts the lists and quotes around the block. Each moves it in by `INDENT`, so level 2
 * begins at 840; at level 0 no indent is written at all.
 */
function setBlock(block: PaperBlock, style: Style, level = 0): (Paragraph | Table)[] {
  const indent = level ? { left: level * INDENT } : undefined;
  switch (block.type) {
    case 'heading': {
      const { depth, tokens } = block as Tokens.Heading;
      // 16 points for depth 1, 14 for depth 2, and 12 for the rest, where the list has no entry.
      const run = { bold: true, color: style.brandColor, size: [32, 28][depth - 1] ?? 24 };
      const spacing = { before: depth <= 2 ? 180 : 120, after: 100 };
      const heading = HEADINGS[depth - 1];
      const runs = createDocxInlineRuns(tokens, style, run);
      // `keepNext` holds the heading on the page of the block that follows it.
      return [paragraph(runs, { heading, spacing, indent, keepNext: true })];
    }
    case 'list':
      return setList(block as Tokens.List, style, level);
    case 'code':
      // Each line is a paragraph of its own, because a line feed within a run would not break the
      // line in Word. An empty line gets a blank, so that it still has a run to give it height.
      return (block as Tokens.Code).text.split('\n').map((line) => {
        const run = { text: line || ' ', font: CODE_FONT, size: 19, color: PALETTE.code };
        return paragraph([new TextRun(run)], { indent, spacing: { after: 40, line: 260 } });
      });
    case 'blockquote': {
      // A copy, so the muted colour and smaller size reach everything inside the quote, further
      // quotes too, but not the blocks after it.
      const quoted = { ...style, textColor: style.mutedColor, textSize: 21 };
      return paperBlocks((block as Tokens.Blockquote).tokens).flatMap((inner) =>
        setBlock(inner, quoted, level + 1),
      );
    }
    case 'table':
      // The paragraph after the table keeps it apart from what follows; Word would join two tables
      // that touch.
      return [setTable(block as Tokens.Table, style), gap(120)];
    case 'hr': {
      // A paragraph without words whose lower border is the line.
      const line = { style: BorderStyle.SINGLE, size: 6, color: style.borderColor };
      return [paragraph([], { border: { bottom: line }, spacing: { after: 160, line: 120 } })];
    }
    default: {
      const runs = createDocxInlineRuns((block as Tokens.Paragraph).tokens, style);
      return [paragraph(runs, { indent, spacing: { after: style.paragraphAfter } })];
    }
  }
}

/** Numbers are written out: Word would count on from the list before. */
function setList(list: Tokens.List, style: Style, level: number) {
  const numbers = listNumbers(list);
  return list.items.flatMap((item, index) => {
    // Taken from `listNumbers` rather than counted here, so a list written 1, 3, 7 keeps these
    // numbers.
    const number = list.ordered ? `${numbers[index]}. ` : '';
    const box = item.task ? `[${item.checked ? 'x' : ' '}] ` : '';
    const [first, ...rest] = paperBlocks(item.tokens);
    // An item usually begins with words, which share the line of its mark. If it begins with
    // something else, such as code, the mark stands on a line by itself and that block follows
    // below.
    const isLine = first?.type === 'paragraph';
    const mark = number + box;
    const runs = [
      ...(mark ? [new TextRun({ ...plainRun(style), text: mark })] : []),
      ...createDocxInlineRuns(isLine ? (first as Tokens.Paragraph).tokens : [], style),
    ];
    // An item with a number or box carries its mark as text and needs no bullet. Others get one
    // from Word, whose levels run from 0 to 8, so deeper lists keep the last. At level 0 the words
    // begin at 420 and the bullet hangs 280 to their left, at 140.
    const line = paragraph(runs, {
      ...(mark
        ? { indent: { left: level * INDENT } }
        : {
            bullet: { level: Math.min(level, 8) },
            indent: { left: (level + 1) * INDENT, hanging: 280 },
          }),
      spacing: { after: 90 },
    });
    // The first block is left out only if its words already stand in the line above. An empty item
    // has no first block and leaves just its line.
    const inside = isLine || !first ? rest : [first, ...rest];
    return [line, ...inside.flatMap((block) => setBlock(block, style, level + 1))];
  });
}

function setTable({ header, rows }: Tokens.Table, style: Style) {
  const line = { style: BorderStyle.SINGLE, size: 6, color: style.borderColor };
  const borders = { top: line, right: line, bottom: line, left: line };
  const room = style.tableCellMargin;
  // Word repeats the head row on each page the table reaches, and `cantSplit` keeps a row from
  // being torn across two pages.
  const row = (cells: Tokens.TableCell[], isHead: boolean) =>
    new TableRow({
      tableHeader: isHead || undefined,
      cantSplit: true,
      children: cells.map(({ tokens, align }) => {
        // Laid over the plain run, so cells are 10 points whatever `textSize` says.
        const run = isHead ? { size: 20, bold: true, color: style.brandColor } : { size: 20 };
        const runs = createDocxInlineRuns(tokens, style, run);
        return new TableCell({
          borders,
          margins: { top: room, right: room, bottom: room, left: room },
          ...(isHead && { shading: { type: ShadingType.CLEAR, fill: style.tableHeaderFill } }),
          children: [paragraph(runs, { alignment: align ?? undefined, spacing: { after: 0 } })],
        });
      }),
    });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    borders,
    rows: [row(header, true), ...rows.map((cells) => row(cells, false))],
  });
}

/**
 * A run of 2 points keeps the paragraph itself low, so nearly all of the distance comes from
 * `after`.
 */
const gap = (after: number) =>
  paragraph([new TextRun({ text: ' ', size: 4 })], { spacing: { after, line: 120 } });

// Runs

type Run = Omit<IRunOptions, 'children' | 'text'>;

const plainRun = ({ font, textSize, textColor }: Style): Run => ({
  font,
  size: textSize,
  color: textColor,
});

/** The words of a paragraph with all that sets them off. An empty paragraph keeps its height. */
export function createDocxInlineRuns(
  tokens: Token[] | undefined,
  options: MarkdownDocxOptions = {},
  run: Run = {},
): ParagraphChild[] {
  const style = { ...DEFAULTS, ...options };
  // `run` comes last and wins over the style: a heading passes its size and colour this way and
  // still gets the font.
  const runs = readRuns(tokens ?? [], style, { ...plainRun(style), ...run });
  return runs.length ? runs : [new TextRun({ ...plainRun(style), ...run, text: ' ' })];
}

/**
 * Walks the tokens depth first and hands the look down in `run`. Each level adds to a copy, so
 * bold words within italics are both, and the words after them are neither.
 */
function readRuns(tokens: Token[], style: Style, run: Run): ParagraphChild[] {
  // Text that is empty once cleaned gives no run; `createDocxInlineRuns` counts on this to notice
  // an empty paragraph.
  const words = (text: string, more: Run = {}) => {
    const clean = cleanWords(text);
    return clean ? [new TextRun({ ...run, ...more, text: clean })] : [];
  };
  const inside = (token: Token, more: Run) =>
    readRuns((token as Tokens.Generic).tokens ?? [], style, { ...run, ...more });

  return tokens.flatMap((token): ParagraphChild[] => {
    switch (token.type) {
      case 'strong':
        return inside(token, { bold: true });
      case 'em':
        return inside(token, { italics: true });
      case 'del':
        return inside(token, { color: style.mutedColor, strike: true });
      case 'sub':
        return inside(token, { subScript: true });
      case 'sup':
        return inside(token, { superScript: true });
      case 'codespan':
        // Taken as it stands, without reading formulas or tags in it. Font and colour are
        // replaced, while bold or italics from around it remain.
        return [new TextRun({ ...run, text: token.text, font: CODE_FONT, color: PALETTE.code })];
      case 'link':
        return readLink(token as Tokens.Link, style, run);
      case 'image':
        return words(
          `[${extractMarkedTokenText(token.tokens) || token.title || style.imageLabel}]`,
          {
            color: style.mutedColor,
            italics: true,
          },
        );
      case 'br':
        return [new TextRun({ break: 1 })];
      case 'checkbox':
        // `setList` has already written the box before the words.
        return [];
      case 'inlineKatex':
      case 'blockKatex':
        // As written, the formula keeps its delimiters, since `raw` includes them: `\(a^2\)` stays
        // just that. Otherwise the writer gets only what stands between them.
        return words(
          style.formulasAsWritten
            ? decodeEntitiesOnce(token.raw.trim())
            : style.writeFormula(token.text || token.raw),
        );
      default: {
        // A token with tokens inside is only a wrapper here and its own text is passed over, or
        // the words would appear twice.
        const { tokens } = token as Tokens.Generic;
        if (tokens?.length) return readRuns(tokens, style, run);
        return words(decodeEntitiesOnce(extractMarkedTokenText(token)));
      }
    }
  });
}

/** Blanks at the end of a run part it from the next one. */
const cleanWords = (text: string) => cleanDocxText(`${text}.`).slice(0, -1);

/** Leads there in Word; on paper the address has to be read. */
function readLink({ href, tokens }: Tokens.Link, style: Style, run: Run): ParagraphChild[] {
  // The label keeps its own bold or italics beneath the colour and the underline.
  const color = PALETTE.link;
  const label = readRuns(tokens, style, { ...run, color, underline: { type: 'single' } });
  // An address that `safeWebUrl` turns down leaves only the coloured label, with nothing to click.
  // A label that already is the address doesn't get it a second time in brackets.
  const target = safeWebUrl(href);
  const shown = target ? [new ExternalHyperlink({ link: target, children: label })] : label;
  if (!target || extractMarkedTokenText(tokens) === href) return shown;
  const after = { ...run, size: 18, color: PALETTE.muted, text: ` (${href})` };
  return [...shown, new TextRun(after)];
}
