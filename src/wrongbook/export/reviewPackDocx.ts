/*
 * Builds two Word documents out of the same blocks: a review pack of mistakes, and an archive that
 * adds a description and the questions from the chats. Small helpers make paragraphs, cells and
 * tables with shared defaults, and larger ones combine them into callouts, mistakes and chats.
 * Each larger helper returns a flat list of blocks, so the writers can spread them in order, and
 * an absent part is an empty list. At the end packed wraps the list in one section and turns it
 * into a Blob.
 */
import {
  AlignmentType,
  BorderStyle,
  Document,
  HeadingLevel,
  type IParagraphOptions,
  type IRunOptions,
  type ITableCellOptions,
  Packer,
  Paragraph,
  ShadingType,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from 'docx';
import type { WrongbookItem } from '#api/wrongbook.ts';
import { safeMarkdownExportText } from '#content/chatExport.ts';
import { safeExportText } from '#content/exportText.ts';
import { createMarkdownDocxBlocks, type MarkdownDocxOptions } from '#documents/docxBlocks.ts';
import { createDocxPrintSectionProperties } from '#documents/page.ts';
import { PALETTE } from '#documents/palette.ts';
import { type PaperField, paperFields, paperOptions } from '#wrongbook/export/itemBlocks.ts';
import type { ArchivedChat } from '#wrongbook/archivedChats.ts';
import type { ReviewPack } from '#wrongbook/export/reviewPack.ts';
import { writtenFormula } from '#wrongbook/export/writtenFormula.ts';
import { getConversationMessages, getMessageFiles } from '#wrongbook/record/chats.ts';
import { getItemSourceChatTitle, getItemTypeLabel } from '#wrongbook/record/item.ts';
import { formatDateTime, type Language, toMilliseconds } from '#wrongbook/record/values.ts';

// Text sizes are half points, distances twentieths of a point, widths percent.

type Block = Paragraph | Table;
const font = 'Microsoft YaHei';
const { brand, brandSoft, faint, ink, line, muted, surface, white } = PALETTE;

/** Mistakes to review, as a Word document. */
export function writeReviewPackDocx(pack: ReviewPack, language: Language) {
  const blocks = [
    ...documentHead(pack),
    ...pack.items.flatMap((item, index) => mistake(item, index, language)),
  ];
  return packed(pack.title, language.t('Wrongbook Export'), blocks);
}

/**
 * Adds to a pack what the archive alone prints; documentHead takes either, since it reads title
 * and subtitle.
 */
export interface Archive extends ReviewPack {
  description: string;
  chats: ArchivedChat[];
}

/** Everything that a wrongbook holds: its mistakes, and what the student asked in each chat. */
export function writeArchiveDocx(archive: Archive, language: Language) {
  const { t } = language;
  const { title, items, chats, description } = archive;
  // Newest chats come first. toSorted returns a new array, so the list held by the page keeps its
  // order.
  const newest = chats.toSorted(
    (one, other) => toMilliseconds(other.updated_at) - toMilliseconds(one.updated_at),
  );
  const blocks = [
    ...documentHead(archive),
    ...(description ? markdown(description, language, { textColor: muted }) : []),
    heading(t('Mistakes and Analysis')),
    ...(items.length
      ? items.flatMap((item, index) => mistake(item, index, language))
      : [paragraph(t('No extracted mistakes yet.'))]),
    heading(t('Source Chats for Review')),
    paragraph(
      t(
        'Only student questions and attachment clues are kept here. AI reasoning, tool output, and internal process are omitted.',
      ),
      { size: 18, color: muted },
    ),
    ...(newest.length
      ? newest.flatMap((chat, index) => chatBlocks(chat, index, language))
      : [paragraph(t('No archived chats yet.'))]),
  ];
  return packed(title, t('Complete wrongbook archive export'), blocks);
}

/**
 * The title is cleaned again here, because it goes into the properties of the file and not through
 * paragraph.
 */
const packed = (title: string, description: string, children: Block[]) =>
  Packer.toBlob(
    new Document({
      creator: 'Tarnis AI',
      title: safeExportText(title),
      description,
      sections: [{ properties: createDocxPrintSectionProperties(), children }],
    }),
  );

/**
 * Both option objects are spread over the defaults, and the spread is shallow: a caller that
 * passes spacing { after: 0 } also drops the default before and line values. The children come
 * last and cannot be replaced. A text that is empty after cleaning becomes one blank, so that the
 * paragraph still has a run with the wanted size.
 */
const paragraph = (text: string, run: IRunOptions = {}, options: IParagraphOptions = {}) =>
  new Paragraph({
    spacing: { before: 0, after: 80, line: 300 },
    ...options,
    children: [
      new TextRun({ text: safeExportText(text) || ' ', font, size: 21, color: ink, ...run }),
    ],
  });

/**
 * keepNext holds a heading on the page of the block that follows it.
 */
const heading = (text: string) =>
  paragraph(
    text,
    { size: 27, bold: true, color: brand },
    { heading: HeadingLevel.HEADING_1, spacing: { before: 260, after: 120 }, keepNext: true },
  );

/**
 * An empty paragraph in 2 point type that serves as distance; an after of 180 is 9 points. It also
 * keeps neighbouring tables apart, as Word joins tables that have no paragraph between them.
 */
const gap = (after: number, options: IParagraphOptions = {}) =>
  paragraph('', { size: 4 }, { spacing: { after, line: 120 }, ...options });

/**
 * The caller's options come last, so chats can ask for text size 20 and the description for a
 * muted colour, while font, image label and formulas stay the same throughout.
 */
const markdown = (text: string, { t }: Language, options: MarkdownDocxOptions = {}) =>
  createMarkdownDocxBlocks(text, {
    font,
    textSize: 21,
    paragraphAfter: 70,
    imageLabel: t('Image'),
    writeFormula: writtenFormula,
    ...options,
  });

/**
 * Widths in a row should add up to 100: 18 and 82, 50 and 50, 10 and 90, 2 and 98. Whatever stands
 * in more replaces a default as a whole, so borders passed there must name all four sides.
 */
function cell(
  children: Block[],
  width: number,
  fill: string,
  more: Partial<ITableCellOptions> = {},
) {
  // Border sizes count eighths of a point, so 6 is a line of 0.75 points.
  const edge = { style: BorderStyle.SINGLE, size: 6, color: line };
  return new TableCell({
    width: { size: width, type: WidthType.PERCENTAGE },
    shading: { type: ShadingType.CLEAR, fill },
    borders: { top: edge, right: edge, bottom: edge, left: edge },
    margins: { top: 120, bottom: 120, left: 180, right: 180 },
    ...more,
    children,
  });
}

const table = (...rows: TableCell[][]) =>
  new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: rows.map((children) => new TableRow({ cantSplit: true, children })),
  });

/** A bar of colour beside what it marks. Only a long text may go on over the page. */
function marked(accent: string, fill: string, children: Block[], isLong = false) {
  const edge = { style: BorderStyle.SINGLE, size: 6, color: accent };
  // The bar is a cell of its own, filled and edged in the accent colour. Its small side margins
  // let the column stay thin, and the nearly empty paragraph is there because a Word cell must
  // contain one.
  const bar = cell([paragraph('', { size: 2 })], 2, accent, {
    borders: { top: edge, right: edge, bottom: edge, left: edge },
    margins: { top: 80, bottom: 80, left: 20, right: 20 },
  });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: [new TableRow({ cantSplit: !isLong, children: [bar, cell(children, 98, fill)] })],
  });
}

const documentHead = ({ title, subtitle }: ReviewPack): Block[] => [
  marked(brand, white, [
    paragraph(title, { size: 36, bold: true }),
    paragraph(subtitle, { size: 20, color: muted }, { spacing: { after: 0 } }),
  ]),
  gap(180),
];

/**
 * An empty field gives no blocks at all, so neither its label nor the gap behind it is left on the
 * page.
 */
function callout({ label, text, accent, fill }: PaperField, language: Language): Block[] {
  if (!text) return [];
  const name = paragraph(label, { size: 18, bold: true, color: accent }, { keepNext: true });
  // The length counts the characters of the source, marks included. With 800 the row is still kept
  // on one page; from 801 on it may break across two.
  return [marked(accent, fill, [name, ...markdown(text, language)], text.length > 800), gap(80)];
}

/**
 * Order on paper: number and source, question, options, the two answers side by side, then the
 * remaining fields. The question and the remaining fields vanish when empty, and the options when
 * there are none, but the answers keep their table.
 */
function mistake(item: WrongbookItem, index: number, language: Language): Block[] {
  const { t } = language;
  const { question, student, correct, rest } = paperFields(item, index, language);
  // The chat title and the type are joined with a slash; the filter below drops an empty one, so
  // no slash is left dangling.
  const about = [getItemSourceChatTitle(item), getItemTypeLabel(item, language)];
  const options = paperOptions(item);
  const centered = { alignment: AlignmentType.CENTER, keepNext: true };
  const name = t('Mistake {{number}}', { number: index + 1 });
  const answerHead = ({ label, accent, fill }: PaperField) =>
    cell([paragraph(label, { size: 18, bold: true, color: accent }, { keepNext: true })], 50, fill);
  // An empty answer is written as "Not recorded", since leaving the cell out would put the other
  // answer under the wrong head.
  const answer = ({ text }: PaperField) =>
    cell(
      text ? markdown(text, language) : [paragraph(t('Not recorded'), { color: faint })],
      50,
      white,
    );

  return [
    table([
      cell([paragraph(name, { size: 22, bold: true, color: brand }, centered)], 18, brandSoft),
      cell(
        [
          paragraph(
            about.filter(Boolean).join(' / '),
            { size: 20, bold: true, color: muted },
            { keepNext: true },
          ),
        ],
        82,
        white,
      ),
    ]),
    // The number of a mistake never stands alone at the foot of a page.
    gap(70, { keepNext: true }),
    ...callout(question, language),
    ...(options.length
      ? [
          table(
            [
              cell(
                [
                  paragraph(
                    t('Options'),
                    { size: 18, bold: true, color: brand },
                    { keepNext: true },
                  ),
                ],
                100,
                surface,
                { columnSpan: 2 },
              ),
            ],
            ...options.map(({ label, text }) => [
              cell([paragraph(label, { bold: true, color: brand }, centered)], 10, brandSoft),
              cell(markdown(text, language), 90, white),
            ]),
          ),
          gap(80),
        ]
      : []),
    table([answerHead(student), answerHead(correct)], [answer(student), answer(correct)]),
    gap(80),
    ...rest.flatMap((field) => callout(field, language)),
    gap(180),
  ];
}

function chatBlocks(chat: ArchivedChat, index: number, language: Language): Block[] {
  const { t } = language;
  const small = { size: 18, color: muted };
  const messages = getConversationMessages(chat);
  // Files are gathered from messages of any role, and the Set keeps the first of each name: [a, b,
  // a] is listed as a, b.
  const files = [...new Set(messages.flatMap(getMessageFiles))];
  // Just the messages of the user are kept. The field text is read when content is null or
  // undefined, not when it is an empty string. Blank results are dropped before numbering, so the
  // numbers run without holes.
  const questions = messages
    .filter(({ role }) => role === 'user')
    .map(({ content, text }) => safeMarkdownExportText(content ?? text, { image: t('Image') }))
    .filter((text) => text.trim());
  // The line with the time is left out when formatting yields an empty string.
  const time = formatDateTime(chat.updated_at, language);
  // Two empty cases are told apart: a chat without messages says so, while one that has messages
  // but no question keeps its heading and notes that none is recorded.
  return [
    paragraph(
      `${index + 1}. ${chat.title || t('Untitled Chat')}`,
      { size: 24, bold: true, color: brand },
      { heading: HeadingLevel.HEADING_2, spacing: { before: 160, after: 70 }, keepNext: true },
    ),
    ...(time ? [paragraph(t('Updated at: {{time}}', { time }), small)] : []),
    ...(files.length
      ? [paragraph(t('Attachments: {{files}}', { files: language.list(files) }), small)]
      : []),
    ...(messages.length
      ? [
          paragraph(
            t('Student Questions'),
            { size: 19, bold: true, color: brand },
            { keepNext: true },
          ),
          ...(questions.length
            ? questions.flatMap((text, place) => [
                paragraph(
                  `${place + 1}.`,
                  { size: 18, bold: true, color: brand },
                  { keepNext: true },
                ),
                ...markdown(text, language, { textSize: 20, textColor: PALETTE.code }),
              ])
            : [paragraph(t('No student questions recorded.'), { color: muted })]),
        ]
      : [paragraph(t('No message content.'), { color: muted })]),
    gap(80),
  ];
}
