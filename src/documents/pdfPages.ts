import { LineBreaker } from 'linebreak';
import PDFDocument from 'pdfkit';
import { toBytes } from 'pdfkit/output';
import { drawnWidth, drawText } from '#documents/drawnText.ts';
import {
  EXPORT_PDF_PAGE_MM,
  EXPORT_PDF_PRINT_MARGIN_MM,
  getExportPdfContentWidthMM,
} from '#documents/page.ts';
import { PALETTE } from '#documents/palette.ts';

/** Font files. `signs` has what Chinese fonts lack: small figures above and below the line, ℝ, ℕ. */
export interface PdfFonts {
  text: ArrayBuffer | Uint8Array;
  signs: ArrayBuffer | Uint8Array;
}

export interface PdfText {
  /** Points. */
  size?: number;
  color?: string;
  align?: 'left' | 'center' | 'right';
}

export interface PdfBox {
  fill?: string;
  stroke?: string;
  /** Millimetres, like all lengths here. */
  lineWidth?: number;
  radius?: number;
}

const POINTS = 72 / 25.4;
const pt = (millimetres: number) => millimetres * POINTS;

const FONT = 'Tarnis Sans';
const SIGNS = 'Tarnis Sans Signs';
type Font = typeof FONT | typeof SIGNS;
/** Neither has these letters: they are drawn, with the marks and blanks among them. */
const DRAWN = 'drawn';
const LETTER = /[\p{L}\p{N}]/u;
const AMONG_LETTERS = /[\p{M}\p{P}\p{Cf}\s]/u;

/** Neither font has these, but the same in another shape. */
const STAND_INS: Record<string, string> = {
  '⟨': '〈',
  '⟩': '〉',
  '☐': '□',
  '☑': '✓',
  '✔': '✓',
  '✅': '✓',
  '✗': '×',
  '✘': '×',
  '❌': '×',
};

/**
 * A4 pages, written from top to bottom. Lengths are millimetres from the upper left corner, text sizes
 * are points, colours those of the `PALETTE`. Text can be copied out again.
 */
export class PdfPages {
  readonly left = EXPORT_PDF_PRINT_MARGIN_MM.x;
  readonly top = EXPORT_PDF_PRINT_MARGIN_MM.top;
  readonly width = getExportPdfContentWidthMM();
  /** Where writing ends. */
  readonly bottom = EXPORT_PDF_PAGE_MM.height - EXPORT_PDF_PRINT_MARGIN_MM.bottom;
  /** Where the next thing goes. */
  y = this.top;

  #pdf: PDFKit.PDFDocument;
  #fontOf = new Map<string, Font | undefined>();

  /** Without fonts it takes pictures alone. */
  constructor(
    { title = '', subject = '' }: { title?: string; subject?: string },
    fonts?: PdfFonts,
  ) {
    const info = { Title: title, Subject: subject, Creator: 'Tarnis AI', Producer: 'Tarnis AI' };
    // In a browser the writer would look for a font of its own.
    const font = null as unknown as string;
    this.#pdf = new PDFDocument({ size: 'A4', margin: 0, bufferPages: true, font, info });
    if (!fonts) return;
    this.#pdf.registerFont(FONT, fonts.text as ArrayBuffer);
    this.#pdf.registerFont(SIGNS, fonts.signs as ArrayBuffer);
  }

  newPage() {
    this.#pdf.addPage();
    this.y = this.top;
  }

  /** Begins a new page where less than this is left. */
  room(height: number) {
    if (this.y + height > this.bottom) this.newPage();
  }

  #has(font: Font, sign: string): boolean {
    const { _font } = this.#pdf.font(font) as unknown as {
      _font: { font: { hasGlyphForCodePoint(codePoint: number): boolean } };
    };
    return _font.font.hasGlyphForCodePoint(sign.codePointAt(0)!);
  }

  #findFont(sign: string): Font | undefined {
    if (!this.#fontOf.has(sign)) {
      const font = ([FONT, SIGNS] as const).find((name) => this.#has(name, sign));
      this.#fontOf.set(sign, font);
    }
    return this.#fontOf.get(sign);
  }

  /** The text in pieces of one font. Of what no font can show, pictures such as 👍 are left out. */
  #runs(text: string) {
    const runs: { font: Font | typeof DRAWN; text: string }[] = [];
    for (const written of text) {
      const sign = STAND_INS[written] ?? written;
      const last = runs.at(-1);
      const goesOn = last?.font === DRAWN && AMONG_LETTERS.test(sign);
      const known = goesOn && /\s/.test(sign) ? undefined : this.#findFont(sign);
      const font = known ?? (goesOn || LETTER.test(sign) ? DRAWN : undefined);
      if (!font) continue;
      if (last?.font === font) last.text += sign;
      else runs.push({ font, text: sign });
    }
    return runs;
  }

  widthOf(text: string, size = 10.5): number {
    const widths = this.#runs(text).map((run) =>
      run.font === DRAWN
        ? drawnWidth(run.text, size)
        : this.#pdf.font(run.font, size).widthOfString(run.text),
    );
    return widths.reduce((sum, width) => sum + width, 0) / POINTS;
  }

  /** The lines of a text that fit a width. Chinese marks never begin a line. */
  wrap(text: string, width: number, size = 10.5): string[] {
    return text.split('\n').flatMap((source) => {
      const lines = [''];
      let used = 0;
      const add = (piece: string, length: number) => {
        if (used && used + length > width) {
          lines.push('');
          used = 0;
        }
        lines[lines.length - 1] += piece;
        // The blank after a word may hang over the edge.
        used += length + this.widthOf(/\s*$/.exec(piece)![0], size);
      };
      for (const { substring: piece } of new LineBreaker(source)) {
        const length = this.widthOf(piece.trimEnd(), size);
        if (length <= width) add(piece, length);
        else for (const sign of piece) add(sign, this.widthOf(sign, size));
      }
      return lines.map((line) => line.trimEnd());
    });
  }

  /** One line; `baseline` is where its letters stand. */
  write(text: string, x: number, baseline: number, { size = 10.5, color, align }: PdfText = {}) {
    const width = align && align !== 'left' ? this.widthOf(text, size) : 0;
    let at = x - (align === 'center' ? width / 2 : width);
    this.#pdf.fillColor(`#${color ?? PALETTE.ink}`);
    for (const run of this.#runs(text)) {
      if (run.font === DRAWN) {
        const { png, above, width } = drawText(run.text, size, `#${color ?? PALETTE.ink}`);
        this.#pdf.image(png, pt(at), pt(baseline) - above, { width });
        at += width / POINTS;
        continue;
      }
      this.#pdf.font(run.font, size);
      this.#pdf.text(run.text, pt(at), pt(baseline), { lineBreak: false, baseline: 'alphabetic' });
      at += this.#pdf.widthOfString(run.text) / POINTS;
    }
  }

  box(x: number, y: number, width: number, height: number, box: PdfBox) {
    const { fill, stroke, lineWidth = 0.25, radius = 0 } = box;
    this.#pdf.roundedRect(pt(x), pt(y), pt(width), pt(height), pt(radius)).lineWidth(pt(lineWidth));
    if (fill && stroke) this.#pdf.fillAndStroke(`#${fill}`, `#${stroke}`);
    else if (fill) this.#pdf.fill(`#${fill}`);
    else this.#pdf.stroke(`#${stroke ?? PALETTE.line}`);
  }

  rule(from: number, to: number, y: number, { stroke, lineWidth = 0.25 }: PdfBox = {}) {
    this.#pdf.moveTo(pt(from), pt(y)).lineTo(pt(to), pt(y)).lineWidth(pt(lineWidth));
    this.#pdf.stroke(`#${stroke ?? PALETTE.line}`);
  }

  /** A PNG or JPEG. */
  picture(bytes: ArrayBuffer, x: number, y: number, width: number, height: number) {
    this.#pdf.image(bytes, pt(x), pt(y), { width: pt(width), height: pt(height) });
  }

  /** The brand and "2 / 46" at the foot of every page; the last thing to be drawn. */
  footers() {
    const { start, count } = this.#pdf.bufferedPageRange();
    const baseline = EXPORT_PDF_PAGE_MM.height - 9;
    const style = { size: 8.5, color: PALETTE.faint };
    for (let page = 0; page < count; page++) {
      this.#pdf.switchToPage(start + page);
      this.write('Tarnis AI', this.left, baseline, style);
      const number = `${page + 1} / ${count}`;
      this.write(number, this.left + this.width, baseline, { ...style, align: 'right' });
    }
  }

  finish() {
    const bytes = toBytes(this.#pdf);
    this.#pdf.end();
    return bytes;
  }
}
