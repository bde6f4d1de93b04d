import { safeDecodeURIComponent } from '#base/text.ts';

/** A web address shortened to its host; a document's name as it is. */
export function sourceTitle(source: string): string {
  const title = safeDecodeURIComponent(source);
  if (!title.startsWith('http')) return title;
  return title
    .replace('http://', '')
    .replace('https://', '')
    .replace(/[/?#][^]*$/, '')
    .replace(/^www\./, '');
}

/**
 * What a mark within the text shows. Hosts are short; a document's name would tear the line apart, so
 * its number stands for it, as in the list of sources below.
 */
export function sourceMark(source: string, number: number): string {
  return source.startsWith('http') ? sourceTitle(source) || 'N/A' : String(number);
}

/** What is heard holds what is read: people who speak to their device say what they see. */
export function spokenMark(source: string, number: number, more = 0): string {
  const [mark, title] = [sourceMark(source, number), sourceTitle(source)];
  const seen = more ? `${mark}+${more}` : mark;
  return mark === title ? seen : `${seen} ${title}`;
}
