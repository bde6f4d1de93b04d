import { isRecord } from '#base/records.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/** What the attributes of a tool call's block hold: JSON as text, often wrapped several times. */

/** Opens JSON within JSON, down to the first value that is none. */
export function readDeepJson(text: string | undefined): unknown {
  let value: unknown = decodeMarkdownEntities(text);
  while (typeof value === 'string') {
    try {
      value = JSON.parse(value);
    } catch {
      return value;
    }
  }
  return value;
}

/** The value as a reader wants it: records and lists over several lines, all else as one text. */
export function prettyJson(text: string | undefined): string {
  const value = readDeepJson(text);
  return typeof value === 'object' ? JSON.stringify(value, null, 2) : JSON.stringify(String(value));
}

export function toolCallEmbeds(embeds: string | undefined): string[] {
  const value = readDeepJson(embeds);
  return Array.isArray(value) ? value.filter((embed) => typeof embed === 'string') : [];
}

/** The addresses of the pictures among the files; everything else gives null in its place. */
export function toolCallPictures(files: string | undefined): (string | null)[] {
  const value = readDeepJson(files);
  if (!Array.isArray(value)) return [];
  return value.map((file) => {
    if (typeof file === 'string') return file.startsWith('data:image/') ? file : null;
    if (!isRecord(file) || typeof file.url !== 'string' || !file.url) return null;
    const isPicture = file.type === 'image' || String(file.content_type ?? '').startsWith('image/');
    return isPicture ? file.url : null;
  });
}

/** What the tool was asked, and what it answered, as a quoted block of code. */
export function toolCallMarkdown(texts: string[]): string {
  const code = texts.join('\n');
  const longestRun = Math.max(2, ...Array.from(code.matchAll(/`+/g), ([run]) => run.length));
  const fence = '`'.repeat(longestRun + 1);
  return [`${fence}json`, ...code.split('\n'), fence].map((line) => `> ${line}`).join('\n');
}
