import { execFile } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { decodeText, isReadable } from '#base/decodeText.ts';
import { Turns } from './turns.ts';

const TEXT_TYPES = /^text\/|[/+](json|xml|yaml|csv|javascript|markdown|x-sh)\b/i;
const TEXT_NAMES =
  /\.(txt|md|markdown|csv|tsv|json|ya?ml|xml|html?|log|ini|toml|tex|srt|vtt|css|sql|sh|[cm]?[jt]sx?|svelte|vue|py|java|kt|c|h|cpp|hpp|cs|go|rs|rb|php|swift|r|lua)$/i;
const MEDIA = /^(image|audio|video)\//i;

/** The reader for each ending. */
const READERS: [RegExp, string][] = [
  [/\.pdf$/i, 'pdf'],
  [/\.do[ct][xm]$/i, 'word'],
  [/\.(pptx|pptm|ppsx|ppsm|potx)$/i, 'slides'],
  [/\.(xls[xmb]?|ods)$/i, 'sheets'],
];
/** What people call the kinds that have none. */
const NO_READERS: [RegExp, string, string][] = [
  [/\.(doc|dot|wps)$/i, '旧版 Word 文档', 'Older Word documents'],
  [/\.(ppt|pps|dps)$/i, '旧版 PowerPoint 演示文稿', 'Older PowerPoint presentations'],
  [/\.(odt|odp)$/i, 'OpenDocument 文档', 'OpenDocument files'],
  [/\.rtf$/i, 'RTF 文档', 'RTF documents'],
  [/\.(epub|mobi|azw3)$/i, '电子书', 'E-books'],
  [/\.(pages|key|numbers)$/i, 'iWork 文档', 'iWork documents'],
  [/\.(zip|rar|7z|t?gz|tar)$/i, '压缩包', 'Archives'],
];

const MAX_TEXT = 32 * 2 ** 20;
const MAX_TIME = 60_000;
/** A full page takes a slow machine a minute. */
const MAX_PICTURE_TIME = 150_000;
/** How the reader of pictures ends when it was given none that it can open. */
export const NO_PICTURE = 65;

/** Why a file gives no text, in words for whoever has sent it. */
export class NoText extends Error {
  readonly chinese: string;
  readonly english: string;

  constructor(chinese: string, english: string, options?: ErrorOptions) {
    super(english, options);
    this.chinese = chinese;
    this.english = english;
  }
}

/** The text in a file; undefined for pictures, sound and video. Else rejects with a `NoText`. */
export async function textIn(name: string, type: string, bytes: Uint8Array) {
  if (!bytes.length)
    throw new NoText('文件是空的，请选择其他文件。', 'This file is empty. Choose another one.');
  const isText = TEXT_TYPES.test(type) || TEXT_NAMES.test(name);
  const kind = READERS.find(([ending]) => ending.test(name))?.[1];
  if (!kind && !isText && MEDIA.test(type)) return;
  const text = await (kind ? readDocument(kind, bytes) : readText(name, bytes)).catch((error) => {
    if (error instanceof NoText) throw error;
    throw new NoText(
      '无法读取这个文件，它可能太大、已损坏或设有密码。',
      'This file could not be read. It may be too large, damaged or have a password.',
      { cause: error },
    );
  });
  if (text.trim()) return text;
  throw new NoText(
    '这个文件里没有能读取的文字。如果是扫描件，请上传图片。',
    'There is no text in this file. If it was scanned, upload it as a picture.',
  );
}

/** Whatever has no reader may still be a text. */
async function readText(name: string, bytes: Uint8Array) {
  if (bytes.length > MAX_TEXT) throw new Error('This text is too long.');
  const known = NO_READERS.find(([ending]) => ending.test(name));
  const text = known ? '' : decodeText(bytes);
  if (!known && isReadable(text)) return text;
  const [, chinese, english] = known ?? [null, '这种文件', 'Files of this kind'];
  const ending = /\.[^./]+$/.exec(name)?.[0] ?? '';
  throw new NoText(
    `${chinese}${ending && `（${ending}）`}读不了。可以上传 PDF、Word（.docx）、PowerPoint（.pptx）、Excel 和纯文本文件。`,
    `${english}${ending && ` (${ending})`} cannot be read. Upload PDF, Word (.docx), PowerPoint (.pptx), Excel or plain text files.`,
  );
}

/** What is written in a picture. Rejects with a `NoText` where it can't be opened, or nothing here can read. */
export async function textInPicture(
  whose: string,
  bytes: Uint8Array,
  stop?: AbortSignal,
): Promise<string> {
  const end = await pictures.take(whose, stop);
  return runReader('picture', bytes, MAX_PICTURE_TIME, stop)
    .catch((failure) => {
      stop?.throwIfAborted();
      if (failure.code === NO_PICTURE) {
        throw new NoText(
          '这张图片打不开，它可能已损坏或太大。请换一张图片。',
          'This picture cannot be opened. It may be damaged or too large. Choose another one.',
        );
      }
      // Stopped by its limits.
      if (failure.signal) {
        throw new NoText(
          '这张图片里的字太多，请分几张拍。',
          'There is too much text in this picture. Take it in parts.',
        );
      }
      console.error('The reader of pictures has failed.', failure);
      throw new NoText(
        '现在读不了图片里的文字，请改为输入文字。',
        'Text in pictures cannot be read right now. Type it instead.',
      );
    })
    .finally(end);
}

/** Two documents are read at a time, however many arrive. */
const documents = new Turns({ atOnce: 2 });
/** A picture takes longer, and four cores. */
const pictures = new Turns({ atOnce: Math.ceil(availableParallelism() / 4), each: 1 });

async function readDocument(kind: string, bytes: Uint8Array) {
  const end = await documents.take('');
  return runReader(kind, bytes).finally(end);
}

const runReader = (kind: string, bytes: Uint8Array, timeout = MAX_TIME, signal?: AbortSignal) =>
  new Promise<string>((resolve, reject) => {
    const reader = execFile(
      process.execPath,
      [join(import.meta.dirname, 'documents.ts'), kind],
      { maxBuffer: MAX_TEXT, timeout, killSignal: 'SIGKILL', signal },
      (error, text) => (error ? reject(error) : resolve(text)),
    );
    // It may end before it has taken everything in.
    reader.stdin!.on('error', () => {}).end(bytes);
  });
