/*
 * Writes names in letters that the fonts lack and checks that they take up room and reach the PDF
 * as pictures.
 */
import { expect, test } from 'vitest';
import { loadPdfFonts } from '#documents/pdfFonts.ts';
import { PdfPages } from '#documents/pdfPages.ts';

test.each(['ئايگۈل', '김철수', '𠮷', 'བོད་ཡིག'])(
  '%s stands on paper, though our fonts lack it',
  async (name) => {
    const pages = new PdfPages({}, await loadPdfFonts());
    // Letters left out would add no width.
    const [before, after] = [pages.widthOf('姓名：。'), pages.widthOf(`姓名：${name}。`)];
    expect(after).toBeGreaterThan(before + 3);
    pages.write(`姓名：${name}。`, 20, 20);
    // Latin-1 gives one character for each byte, so the binary file can be searched as text.
    expect(new TextDecoder('latin1').decode(await pages.finish())).toContain('/Subtype /Image');
  },
);
