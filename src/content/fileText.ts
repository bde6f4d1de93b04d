import { loadOnce } from '#base/loadOnce.ts';

// Reads files in the page, for chats of which nothing may be uploaded. Each reader is large and comes
// with the first file of its kind.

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

const loadPdfReader = loadOnce(async () => {
  const [reader, worker] = await Promise.all([
    import('pdfjs-dist/legacy/build/pdf.mjs'),
    import('pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'),
  ]);
  // A browser that can't run it as a worker gets it loaded into the page by the reader.
  reader.GlobalWorkerOptions.workerSrc = worker.default;
  return reader;
});
const loadDocxReader = loadOnce(() => import('mammoth'));

const PDF = 'application/pdf';
const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** The text of a file. Whatever is neither PDF nor DOCX is read as text. */
export async function extractContentFromFile(file: File): Promise<string> {
  const extension = /\.[^.]*$/.exec(file.name)?.[0].toLowerCase();
  if (file.type === PDF || extension === '.pdf') return readPdf(file);
  if (file.type === DOCX || extension === '.docx') return readDocx(file);
  try {
    return await file.text();
  } catch {
    throw new Error(`Unsupported or non-text file type: ${file.name || file.type}`);
  }
}

/** One line for each page. */
async function readPdf(file: File): Promise<string> {
  const { getDocument } = await loadPdfReader();
  const opening = getDocument({
    data: await file.arrayBuffer(),
    BinaryDataFactory: EncodingReader,
  });
  try {
    const pdf = await opening.promise;
    let text = '';
    for (let number = 1; number <= pdf.numPages; number += 1) {
      const { items } = await (await pdf.getPage(number)).getTextContent();
      text += `${items.flatMap((item) => ('str' in item ? item.str : [])).join(' ')}\n`;
    }
    return text;
  } finally {
    await opening.destroy();
  }
}

async function readDocx(file: File): Promise<string> {
  const [reader, arrayBuffer] = await Promise.all([loadDocxReader(), file.arrayBuffer()]);
  return (await reader.extractRawText({ arrayBuffer })).value;
}
