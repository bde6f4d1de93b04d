import { PALETTE } from '#documents/palette.ts';
import { markdownToPdfLines, writePdfLines } from '#documents/pdfLines.ts';
import { PdfPages, type PdfFonts } from '#documents/pdfPages.ts';

export interface ChatForPdf {
  title: string;
  messages: { role: string; content: string }[];
  /** What each role is called. */
  roles?: Record<string, string>;
  imageLabel?: string;
}

/** A conversation as a PDF of text. */
export function writeChatPdf({ title, messages, roles, imageLabel }: ChatForPdf, fonts: PdfFonts) {
  const pages = new PdfPages({ title }, fonts);
  for (const line of pages.wrap(title, pages.width, 18)) {
    pages.room(8);
    pages.write(line, pages.left, pages.y + 6, { size: 18 });
    pages.y += 8;
  }
  pages.y += 2;
  pages.rule(pages.left, pages.left + pages.width, pages.y);
  pages.y += 6;

  for (const { role, content } of messages) {
    // The name stays with the first line of what was said.
    pages.room(14);
    const name = { size: 9, color: PALETTE.brand };
    pages.write(roles?.[role] ?? role, pages.left, pages.y + 4, name);
    pages.y += 6;
    writePdfLines(pages, markdownToPdfLines(pages, content, pages.width, imageLabel));
    pages.y += 6;
  }
  pages.footers();
  return pages.finish();
}
