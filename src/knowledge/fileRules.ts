import { fileAddress } from '#api/fileAddress.ts';
import { asRecord } from '#base/records.ts';
import type { ComposerFile } from '#chat/types.ts';

export type PreviewKind = 'audio' | 'pdf' | 'sheet' | 'code' | 'markdown';

/** Each looks at the content type and at the name; the first that fits either decides. */
const PREVIEWS: [PreviewKind, RegExp][] = [
  ['audio', /^audio\/|\.(mp3|wav|ogg|m4a|webm)$/],
  ['pdf', /^application\/pdf$|\.pdf$/],
  [
    'sheet',
    /^(text|application)\/csv$|^application\/vnd\.(ms-excel|openxmlformats-officedocument\.spreadsheetml\.sheet)$|\.(xlsx?|csv)$/,
  ],
  ['code', /\.(py|[jt]s|java|html|css|json|c|cpp|h|sh|bash|ya?ml|xml|sql|go|rs|php|rb)$/],
  ['markdown', /^text\/markdown$|\.md$/],
];

/** Where the file itself is. Null for what is no file, and for addresses that nobody should open. */
export function fileLocation(item: ComposerFile): string | null {
  if (item.type === 'file' && item.url?.startsWith('data:')) return item.url;
  return fileAddress(item);
}

/** How an item can be shown besides its text; null when there is no other way. */
export function previewKind(item: ComposerFile): PreviewKind | null {
  const traits = [asRecord(item.meta).content_type, item.name].map((trait) =>
    String(trait ?? '').toLowerCase(),
  );
  const kind = PREVIEWS.find(([, pattern]) => traits.some((trait) => pattern.test(trait)))?.[0];
  if (!kind) return null;
  const showsText = kind === 'code' || kind === 'markdown';
  return showsText || fileLocation(item) ? kind : null;
}

/** The text that was found in a file, or that the item brought along. */
export function itemText(item: ComposerFile): string {
  return String((item.file && item.file.data?.content) || item.content || '');
}

/** Some hundred lines each, so that the page can leave out those out of view. */
export const textParts = (text: string): string[] =>
  text.match(/(?:[^\n]*\n){1,200}|[^\n]+$/g) ?? [];
