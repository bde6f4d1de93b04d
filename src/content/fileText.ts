import { get } from 'svelte/store';
import { loadOnce } from '#base/loadOnce.ts';
import { i18n } from '#locales/i18n.ts';

// Reads files in the page, for chats of which nothing may be uploaded. Each reader is large and comes
// with the first file of its kind.

const loadPdfReader = loadOnce(() => import('#content/pdfText.ts'));
const loadDocxReader = loadOnce(() => import('mammoth'));

const PDF = 'application/pdf';
const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** The text of a file. Whatever is neither PDF nor DOCX is read as text. */
export async function extractContentFromFile(file: File): Promise<string> {
  const extension = /\.[^.]*$/.exec(file.name)?.[0].toLowerCase();
  if (file.type === PDF || extension === '.pdf') return (await loadPdfReader()).readPdf(file);
  if (file.type === DOCX || extension === '.docx') return readDocx(file);
  try {
    return await file.text();
  } catch {
    const name = file.name || file.type;
    throw get(i18n).t('Unsupported or non-text file type: {{name}}', { name });
  }
}

async function readDocx(file: File): Promise<string> {
  const [reader, arrayBuffer] = await Promise.all([loadDocxReader(), file.arrayBuffer()]);
  return (await reader.extractRawText({ arrayBuffer })).value;
}
