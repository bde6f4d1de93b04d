import { fileURLToPath } from 'node:url';
import { decodeText } from '#base/decodeText.ts';

const TEXT_TYPES = /^text\/|[/+](json|xml|yaml|csv|javascript|markdown|x-sh)\b/i;
const TEXT_NAMES =
  /\.(txt|md|markdown|csv|tsv|json|ya?ml|xml|html?|log|ini|toml|tex|srt|vtt|css|sql|sh|[cm]?[jt]sx?|svelte|vue|py|java|kt|c|h|cpp|hpp|cs|go|rs|rb|php|swift|r|lua)$/i;

/** Documents with the reader that each needs; the reader comes with the first of its kind. */
const DOCUMENTS: [name: RegExp, read: (bytes: Uint8Array) => Promise<string>][] = [
  [/\.pdf$/i, readPdf],
  [/\.docx$/i, readDocx],
  [/\.xlsx?$/i, readSheets],
];

/** The text in a file; undefined for files that hold none. Rejects for a damaged document. */
export async function textIn(name: string, type: string, bytes: Uint8Array) {
  const document = DOCUMENTS.find(([pattern]) => pattern.test(name));
  if (document) return document[1](bytes);
  if (TEXT_TYPES.test(type) || TEXT_NAMES.test(name)) return decodeText(bytes);
}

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
      const pieces = items.map((item) =>
        'str' in item ? item.str + (item.hasEOL ? '\n' : '') : '',
      );
      pages.push(pieces.join(''));
    }
    // Some printers write 力 as the radical ⼒, which looks the same and is never found.
    return pages.join('\n\n').replace(/[\u2e80-\u2fdf]/g, (radical) => radical.normalize('NFKC'));
  } finally {
    await opening.destroy();
  }
}

async function readDocx(bytes: Uint8Array) {
  const { default: reader } = await import('mammoth');
  return (await reader.extractRawText({ buffer: Buffer.from(bytes) })).value;
}

async function readSheets(bytes: Uint8Array) {
  const { read, utils } = await import('@e965/xlsx');
  const { Sheets } = read(bytes, { type: 'array', nodim: true });
  return Object.values(Sheets)
    .map((sheet) => utils.sheet_to_csv(sheet))
    .join('\n\n');
}
