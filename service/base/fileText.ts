import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { decodeText } from '#base/decodeText.ts';
import { Turns } from './turns.ts';

const TEXT_TYPES = /^text\/|[/+](json|xml|yaml|csv|javascript|markdown|x-sh)\b/i;
const TEXT_NAMES =
  /\.(txt|md|markdown|csv|tsv|json|ya?ml|xml|html?|log|ini|toml|tex|srt|vtt|css|sql|sh|[cm]?[jt]sx?|svelte|vue|py|java|kt|c|h|cpp|hpp|cs|go|rs|rb|php|swift|r|lua)$/i;
const DOCUMENTS = /\.(pdf|docx|xlsx?)$/i;

const MAX_TEXT = 32 * 2 ** 20;
const MAX_TIME = 60_000;

/** The text in a file; undefined for files that hold none. Rejects when it can't be read. */
export async function textIn(name: string, type: string, bytes: Uint8Array) {
  const [, document] = DOCUMENTS.exec(name) ?? [];
  if (document) return readDocument(document.toLowerCase(), bytes);
  if (!TEXT_TYPES.test(type) && !TEXT_NAMES.test(name)) return;
  if (bytes.length > MAX_TEXT) throw new Error('This text is too long.');
  return decodeText(bytes);
}

/** What is written in a picture; nothing where none can be read. */
export async function textInPicture(bytes?: Uint8Array): Promise<string> {
  if (!bytes?.length) return '';
  return readDocument('picture', bytes).catch((failure) => {
    console.warn('A picture could not be read.', failure);
    return '';
  });
}

/** Two are read at a time, however many arrive. */
const readers = new Turns({ atOnce: 2 });

async function readDocument(kind: string, bytes: Uint8Array) {
  const end = await readers.take('');
  return runReader(kind, bytes).finally(end);
}

const runReader = (kind: string, bytes: Uint8Array) =>
  new Promise<string>((resolve, reject) => {
    const reader = execFile(
      process.execPath,
      [join(import.meta.dirname, 'documents.ts'), kind],
      { maxBuffer: MAX_TEXT, timeout: MAX_TIME, killSignal: 'SIGKILL' },
      (error, text) => (error ? reject(error) : resolve(text)),
    );
    // It may end before it has taken everything in.
    reader.stdin!.on('error', () => {}).end(bytes);
  });
