/*
 * Draws the review pack straight onto PDF pages, from a title block through the mistakes to the
 * footers. One PdfPages object is shared by all of it, and its y is the cursor: code asks for
 * room, draws relative to y, then moves y down by what it used. MistakePaper does this for each
 * mistake, measuring lines first and then parting them into boxes. Asking for room has to come
 * before y is read, because it may change where the drawing goes on.
 */
import type { WrongbookItem } from '#api/wrongbook.ts';
import { EXPORT_PDF_PAGE_MM } from '#documents/page.ts';
import { PALETTE } from '#documents/palette.ts';
import { markdownToPdfLines, type PdfLine, writePdfLine } from '#documents/pdfLines.ts';
import { type PdfFonts, PdfPages } from '#documents/pdfPages.ts';
import { type PaperField, paperFields, paperOptions } from '#wrongbook/export/itemBlocks.ts';
import type { ReviewPack } from '#wrongbook/export/reviewPack.ts';
import { writtenFormula } from '#wrongbook/export/writtenFormula.ts';
import { getItemSourceChatTitle, getItemTypeLabel } from '#wrongbook/record/item.ts';
import type { Language } from '#wrongbook/record/values.ts';

// Lengths are millimetres, text sizes points.

const LINE = 5.6;
const { brand, brandSoft, border, line, muted, surface, white } = PALETTE;

/** Mistakes to review on paper. */
export function writeReviewPackPdf(
  { title, subtitle, items }: ReviewPack,
  fonts: PdfFonts,
  language: Language,
) {
  const subject = language.t('Wrongbook Export');
  const pages = new PdfPages({ title, subject }, fonts);
  const { left, width } = pages;
  const right = left + width;

  pages.box(left, pages.y, width, 2.4, { fill: brand, radius: 1.2 });
  pages.y += 8;
  // Each entry is text, size, colour and the distance after it. Sizes above 10 sit 2.5 lower and
  // advance by 7.4: a title of two lines moves y by 14.8 and then 1, a subtitle of one line by 5.6
  // and then 6.
  for (const [text, size, color, after] of [
    [title, 18, PALETTE.ink, 1],
    [subtitle, 9.5, muted, 6],
  ] as const) {
    for (const part of pages.wrap(text, width, size)) {
      pages.room(LINE);
      pages.write(part, left, pages.y + (size > 10 ? 2.5 : 0), { size, color });
      pages.y += size > 10 ? 7.4 : LINE;
    }
    pages.y += after;
  }
  pages.rule(left, right, pages.y);
  pages.y += 8;

  const paper = new MistakePaper(pages, language);
  for (const [index, item] of items.entries()) {
    // The rule stands between mistakes, so the first one gets none.
    if (index) {
      pages.room(12);
      pages.rule(left, right, pages.y, { lineWidth: 0.2 });
      pages.y += 9;
    }
    paper.write(item, index);
  }
  // Footers are drawn when the last mistake is written and the number of pages no longer grows.
  pages.footers();
  return pages.finish();
}

class MistakePaper {
  readonly #pages: PdfPages;
  readonly #language: Language;
  readonly #inner: number;
  readonly #innerWidth: number;

  constructor(pages: PdfPages, language: Language) {
    this.#pages = pages;
    this.#language = language;
    // Boxes are set in by 3 from the left margin, and the width below takes the same distance from
    // the right edge: a left of 15 would leave 18 on both sides.
    this.#inner = pages.left + 3;
    this.#innerWidth = EXPORT_PDF_PAGE_MM.width - 2 * this.#inner;
  }

  write(item: WrongbookItem, index: number) {
    const { question, student, correct, rest } = paperFields(item, index, this.#language);
    this.#head(item, index);
    this.#field(question);
    this.#options(item);
    for (const field of [student, correct, ...rest]) this.#field(field);
  }

  #head(item: WrongbookItem, index: number) {
    const pages = this.#pages;
    const { left, width } = pages;
    const { t } = this.#language;
    // A head alone at the foot of a page belongs to nothing.
    pages.room(40);
    const top = pages.y;
    pages.box(left, top, width, 14, { fill: white, stroke: border, radius: 2.5 });
    pages.box(left, top, 1.6, 14, { fill: brand, radius: 0.8 });
    // Numbers are padded to two places, 01 or 12; a third place is simply added, as in 100.
    const number = String(index + 1).padStart(2, '0');
    const name = t('Mistake {{number}}', { number });
    pages.write(name, left + 5, top + 8.6, { size: 11, color: brand });
    // A source title gets one line: what would wrap past 88 is not printed, and no title at all
    // gives an empty string.
    const [source = ''] = pages.wrap(getItemSourceChatTitle(item), 88, 8.2);
    pages.write(source, left + 27, top + 8.4, { size: 8.2, color: muted });
    const chip = left + width - 30;
    pages.box(chip, top + 3.6, 25, 6.5, { fill: surface, radius: 1.5 });
    const type = getItemTypeLabel(item, this.#language);
    // The text is centred on 12.5, half the width of the chip.
    pages.write(type, chip + 12.5, top + 8, { size: 8, color: muted, align: 'center' });
    pages.y += 18;
  }

  #linesOf(text: string, width: number) {
    return markdownToPdfLines(this.#pages, text, width, this.#language.t('Image'), writtenFormula);
  }

  #field({ label, text, accent, fill }: PaperField) {
    if (!text) return;
    const x = this.#inner;
    // The text is 14 narrower than the box, 7 on each side. The rim of 11 is the height that the
    // label and the padding take from the lines, the same 11 that is added to the box below.
    this.#boxes(
      this.#linesOf(text, this.#innerWidth - 14),
      { least: 21, rim: 11 },
      (lines, height) => {
        const { y: top } = this.#pages;
        // A text of height 4 still gets a box of 16, and one of 20 gets 31. The label is drawn in
        // here, so a part that goes on over the page repeats it.
        const box = Math.max(16, height + 11);
        const frame = { fill, stroke: line, radius: 2.4 };
        this.#pages.box(x, top, this.#innerWidth, box, frame);
        this.#pages.box(x, top, 1.5, box, { fill: accent, radius: 0.7 });
        this.#pages.write(label, x + 5, top + 5.5, { size: 8.5, color: accent });
        this.#lines(lines, x + 7, top + 11.2);
        return box + 4;
      },
    );
  }

  #options(item: WrongbookItem) {
    const options = paperOptions(item);
    if (!options.length) return;
    const pages = this.#pages;
    const x = this.#inner;
    const label = this.#language.t('Options');
    pages.room(22);
    pages.write(label, x, pages.y + 4.5, { size: 8.5, color: brand });
    // The rule starts 5 behind the label, but at 48 when the label is wider than 43.
    const from = x + Math.min(48, pages.widthOf(label, 8.5) + 5);
    pages.rule(from, x + this.#innerWidth, pages.y + 3.7);
    pages.y += 7;
    for (const option of options) {
      const lines = this.#linesOf(option.text, this.#innerWidth - 22);
      this.#boxes(lines, { least: 16, rim: 5 }, (part, height) => {
        const { y: top } = pages;
        // The least height of 11.5 leaves room for the badge, which ends 9 below the top.
        const box = Math.max(11.5, height + 5);
        pages.box(x, top, this.#innerWidth, box, { fill: white, stroke: line, radius: 2 });
        pages.box(x + 3, top + 2.5, 9, 6.5, { fill: brandSoft, radius: 1.5 });
        const badge = { size: 8.5, color: brand, align: 'center' } as const;
        pages.write(option.label, x + 7.5, top + 7, badge);
        this.#lines(part, x + 17, top + 7.2);
        return box + 2;
      });
    }
    pages.y += 3;
  }

  /** Parts a text into as many boxes as the pages need. */
  #boxes(
    lines: PdfLine[],
    { least, rim }: { least: number; rim: number },
    draw: (lines: PdfLine[], height: number) => number,
  ) {
    const pages = this.#pages;
    // Each round fills one box with as many lines as fit and goes on with the others.
    for (let rest = lines; rest.length;) {
      pages.room(least);
      const space = Math.max(LINE, pages.bottom - pages.y - rim);
      let [height, count] = [0, 0];
      while (count < rest.length) {
        const next = height + rest[count].gap + rest[count].height;
        // The first line is taken even if it is higher than the space; without the check on count
        // the loop would never end. With a space of 20 and lines of 8, two fit at 16 and the third
        // waits for the next box.
        if (count && next > space) break;
        height = next;
        count += 1;
      }
      // What draw returns is the height of the box and the distance below it, and that is how far
      // the cursor moves.
      pages.y += draw(rest.slice(0, count), height);
      rest = rest.slice(count);
    }
  }

  #lines(lines: PdfLine[], x: number, baseline: number) {
    // Gaps and heights are added up just as in #boxes, so the lines end where the measured height
    // says.
    let y = baseline;
    for (const line of lines) {
      y += line.gap;
      writePdfLine(this.#pages, line, x, y);
      y += line.height;
    }
  }
}
