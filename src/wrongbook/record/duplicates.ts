import type { WrongbookExtraction } from '#api/wrongbook.ts';
import type { Language } from '#wrongbook/record/values.ts';

/** What follows on the number of new mistakes: whoever reads a page again finds none, and learns why. */
export const skippedText = (count: number | undefined, { t }: Pick<Language, 't'>) =>
  count ? t(', skipped {{count}} duplicates', { count }) : '';

/** What is still in a file after it was read, and how to get it. */
export function restText(
  { left_count, unread_share }: WrongbookExtraction,
  { t }: Pick<Language, 't'>,
) {
  const left = left_count
    ? t('. {{count}} more are left. Generate again to add them.', { count: left_count })
    : '';
  const percent = Math.ceil((unread_share ?? 0) * 100);
  const unread = percent
    ? t('. The last {{percent}}% was too long to read. Upload it as a file of its own.', {
        percent,
      })
    : '';
  return left + unread;
}
