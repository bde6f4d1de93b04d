import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { textPieces } from '#base/pdfPieces.ts';
import { asTyped } from '#base/printedText.ts';

// A browser that can't run it as a worker gets it loaded into the page by the reader.
GlobalWorkerOptions.workerSrc = new URL(
  'pdfjs-dist/legacy/build/pdf.worker.min.mjs',
  import.meta.url,
).href;

/** Many Chinese documents name their encoding instead of carrying it. */
const ENCODINGS = '/node_modules/pdfjs-dist/cmaps/';
const encodings = import.meta.glob<string>('/node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});
class EncodingReader {
  async fetch({ filename }: { filename: string }) {
    return new Uint8Array(await (await fetch(encodings[ENCODINGS + filename])).arrayBuffer());
  }
}

/** The text of a PDF, one line for each page. */
export async function readPdf(file: File): Promise<string> {
  const opening = getDocument({
    data: await file.arrayBuffer(),
    BinaryDataFactory: EncodingReader,
  });
  try {
    const pdf = await opening.promise;
    let text = '';
    for (let number = 1; number <= pdf.numPages; number += 1) {
      const { items } = await (await pdf.getPage(number)).getTextContent();
      const pieces = textPieces(items).map(({ str }) => str);
      text += `${pieces.join(' ')}\n`;
    }
    return asTyped(text);
  } finally {
    await opening.destroy();
  }
}
