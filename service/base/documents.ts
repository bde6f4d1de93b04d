/**
 * Reads one document, in a process of its own: its bytes come in, its text goes out. A small file can unpack
 * to more than the machine has, and then only this process ends.
 */
import { buffer } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { textPieces } from '#base/pdfPieces.ts';
import { asTyped } from '#base/printedText.ts';
import { PAGE_BREAK } from './passages.ts';

const MAX_MEMORY = 2 ** 30;

/** Limits of the engine don't count buffers, which unpacked data are. This thread watches over everything. */
const watch = `setInterval(() => {
  if (process.memoryUsage.rss() > ${MAX_MEMORY}) process.kill(process.pid, 'SIGKILL');
}, 20)`;
new Worker(watch, { eval: true }).unref();

/** The reader that each kind of document needs; it comes with the first of its kind. */
const readers: Record<string, (bytes: Uint8Array) => Promise<string>> = {
  pdf: readPdf,
  word: async (bytes) => (await import('#base/wordText.ts')).readWord(bytes),
  slides: async (bytes) => (await import('#base/slidesText.ts')).readSlides(bytes).join(PAGE_BREAK),
  sheets: readSheets,
  picture: async (bytes) => (await import('./pictureText.ts')).readPicture(bytes),
};
process.stdout.write(await readers[process.argv[2]](await buffer(process.stdin)));

async function readPdf(bytes: Uint8Array) {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const opening = getDocument({
    data: new Uint8Array(bytes),
    verbosity: VerbosityLevel.ERRORS,
    // Many Chinese documents name their encoding instead of carrying it.
    cMapUrl: fileURLToPath(new URL('cmaps/', import.meta.resolve('pdfjs-dist/package.json'))),
  });
  try {
    const pdf = await opening.promise;
    const pages: string[] = [];
    for (let number = 1; number <= pdf.numPages; number += 1) {
      const { items } = await (await pdf.getPage(number)).getTextContent();
      const pieces = textPieces(items).map(({ str, hasEOL }) => str + (hasEOL ? '\n' : ''));
      pages.push(pieces.join(''));
    }
    return asTyped(pages.join(PAGE_BREAK));
  } finally {
    await opening.destroy();
  }
}

async function readSheets(bytes: Uint8Array) {
  const { utils } = await import('@e965/xlsx');
  const { openWorkbook } = await import('#base/openWorkbook.ts');
  const sheets = Object.entries(openWorkbook(bytes).Sheets)
    .map(([name, sheet]) => ({ name, table: utils.sheet_to_csv(sheet) }))
    .filter(({ table }) => table.trim());
  // Classes often have a sheet each, with the same columns: only its name says whose it is.
  return sheets
    .map(({ name, table }) => (sheets.length > 1 ? `${name}\n${table}` : table))
    .join('\n\n');
}
