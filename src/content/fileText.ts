import { get } from 'svelte/store';
import { decodeText, isReadable } from '#base/decodeText.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { i18n } from '#locales/i18n.ts';

// Reads files in the page, for chats of which nothing may be uploaded. Each reader is large and comes
// with the first file of its kind.

const loadPdfReader = loadOnce(() => import('#content/pdfText.ts'));
const loadWordReader = loadOnce(() => import('#base/wordText.ts'));
const loadSlidesReader = loadOnce(() => import('#base/slidesText.ts'));

const PDF = 'application/pdf';
const OFFICE = 'application/vnd.openxmlformats-officedocument';
const DOCX = `${OFFICE}.wordprocessingml.document`;
const PPTX = `${OFFICE}.presentationml.presentation`;

/** The text of a file. Whatever has no reader is taken for a text, unless it names another kind. */
export async function extractContentFromFile(file: File): Promise<string> {
  const extension = /\.[^.]*$/.exec(file.name)?.[0].toLowerCase();
  if (file.type === PDF || extension === '.pdf') return (await loadPdfReader()).readPdf(file);
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (file.type === DOCX || extension === '.docx') return (await loadWordReader()).readWord(bytes);
  if (file.type === PPTX || extension === '.pptx')
    return (await loadSlidesReader()).readSlides(bytes).join('\n\n');
  const text = decodeText(bytes);
  if (!extension || isReadable(text)) return text;
  throw get(i18n).t('Unsupported or non-text file type: {{name}}', { name: file.name });
}
