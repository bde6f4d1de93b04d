import html2canvas from 'html2canvas-pro';
import {
  EXPORT_PDF_PAGE_MM,
  EXPORT_PDF_PRINT_MARGIN_MM,
  getExportPdfContentHeightMM,
  getExportPdfContentWidthMM,
} from '#documents/page.ts';
import { findPdfPageCuts, type PaperBox } from '#documents/pageCuts.ts';
import { PdfPages } from '#documents/pdfPages.ts';

/** Pixels of the page for each of the screen's. */
const SCALE = 2;
/** Pages that are drawn at once: a canvas that is too large stays empty, on some phones past 16 million pixels. */
const SHEET = 4;
/** Milliseconds. */
const LONGEST_LOADING = 10_000;

/** What never ends a page, and how many pixels of what follows stay with it. */
const LEADS = 'h1, h2, h3, h4, h5, h6, .user-message';
const AFTER_LEAD = 120;
const UNBREAKABLE = `${LEADS}, pre, table, tr, svg, img, .katex`;

/** The lines of text, and all else that no page may end in. */
function measureBoxes(element: HTMLElement): PaperBox[] {
  const { top: origin } = element.getBoundingClientRect();
  const boxes: PaperBox[] = [];
  const add = (top: number, bottom: number) => {
    if (bottom > top) boxes.push({ top: top - origin, bottom: bottom - origin });
  };
  for (const block of element.querySelectorAll(UNBREAKABLE)) {
    const { top, bottom } = block.getBoundingClientRect();
    add(top, bottom + (block.matches(LEADS) ? AFTER_LEAD : 0));
  }
  const range = document.createRange();
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (!text.nodeValue?.trim() || text.parentElement?.closest('.katex')) continue;
    range.selectNodeContents(text);
    for (const { top, bottom } of range.getClientRects()) add(top + 1, bottom - 1);
  }
  return boxes;
}

/** Parts that are far from what is drawn need not be copied for it. Their places stay. */
function freezeParts(element: HTMLElement, selector: string) {
  const parts = [...element.querySelectorAll<HTMLElement>(selector)];
  for (const part of parts) part.style.display = 'flow-root';
  const heights = parts.map((part) => part.getBoundingClientRect().height);
  parts.forEach((part, index) =>
    Object.assign(part.style, { boxSizing: 'border-box', height: `${heights[index]}px` }),
  );
  const origin = element.getBoundingClientRect().top;
  const places = parts.map((part) => {
    const { top, bottom } = part.getBoundingClientRect();
    return { part, top: top - origin, bottom: bottom - origin };
  });
  return (from: number, to: number) =>
    new Set(places.filter(({ top, bottom }) => bottom < from || top > to).map(({ part }) => part));
}

function pictureOf(canvas: HTMLCanvasElement, from: number, height: number) {
  const slice = Object.assign(document.createElement('canvas'), { width: canvas.width, height });
  // A picture without transparency goes into the file as it is.
  slice.getContext('2d', { alpha: false })!.drawImage(canvas, 0, -from);
  return new Promise<ArrayBuffer>((resolve, reject) => {
    slice.toBlob((blob) => {
      if (blob) void blob.arrayBuffer().then(resolve, reject);
      else reject(new Error('The page could not be drawn.'));
    });
  });
}

export interface PicturedPdf {
  title?: string;
  /** Of all pages. */
  background: string;
  /** Parts of the element that may be left out while others are drawn, such as messages. */
  parts: string;
}

/** A PDF that shows an element of the page as it looks, over as many pages as it needs. */
export async function pictureToPdf(
  element: HTMLElement,
  { title, background, parts }: PicturedPdf,
) {
  const width = element.offsetWidth;
  const unit = width / getExportPdfContentWidthMM();
  const page = Math.floor(unit * getExportPdfContentHeightMM());
  const farFrom = freezeParts(element, parts);
  const { height } = element.getBoundingClientRect();
  const cuts = findPdfPageCuts(height, page, measureBoxes(element)).map(Math.floor);
  const ends = [...cuts.slice(1), Math.ceil(height)];

  const pages = new PdfPages({ title });
  const { x, top } = EXPORT_PDF_PRINT_MARGIN_MM;
  for (let first = 0; first < cuts.length; first += SHEET) {
    const last = Math.min(first + SHEET, cuts.length) - 1;
    const far = farFrom(cuts[first], ends[last]);
    const canvas = await html2canvas(element, {
      backgroundColor: background,
      scale: SCALE,
      width,
      height: ends[last] - cuts[first],
      y: cuts[first],
      // A foreign picture that may not be read is left out; it would spoil all others.
      useCORS: true,
      logging: false,
      imageTimeout: LONGEST_LOADING,
      ignoreElements: (one) => {
        const parent = one.parentElement;
        if (!parent || far.has(parent)) return Boolean(parent);
        // The rest of the page lends its styles alone.
        return parent === document.body && one !== element && !one.matches('style, link');
      },
    });
    for (let index = first; index <= last; index++) {
      if (index) pages.newPage();
      pages.box(0, 0, EXPORT_PDF_PAGE_MM.width, EXPORT_PDF_PAGE_MM.height, {
        fill: background.slice(1),
      });
      const rows = ends[index] - cuts[index];
      const from = (cuts[index] - cuts[first]) * SCALE;
      const picture = await pictureOf(canvas, from, rows * SCALE);
      pages.picture(picture, x, top, getExportPdfContentWidthMM(), rows / unit);
    }
  }
  return pages.finish();
}
