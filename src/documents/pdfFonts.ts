/*
 * Fetches the two font files that PDFs of text need, both at once, and hands them on as bytes.
 */
import { EXPORT_FONT_PATH, EXPORT_SIGNS_PATH } from '#api/origin.ts';
import { loadOnce } from '#base/loadOnce.ts';
import type { PdfFonts } from '#documents/pdfPages.ts';

async function loadFont(path: string) {
  const response = await fetch(path);
  // `fetch` resolves on a 404 too, and an error page must not pass for a font.
  if (!response.ok) throw new Error(`Font request failed: ${response.status}`);
  return response.arrayBuffer();
}

/** Large, so they come with the first PDF of text. */
export const loadPdfFonts = loadOnce(async (): Promise<PdfFonts> => {
  const [text, signs] = await Promise.all([EXPORT_FONT_PATH, EXPORT_SIGNS_PATH].map(loadFont));
  return { text, signs };
});
