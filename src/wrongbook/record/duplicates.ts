import type { WrongbookExtraction } from '#api/wrongbook.ts';
import type { Language } from '#wrongbook/record/values.ts';

/** What follows on the number of new mistakes: whoever reads a page again finds none, and learns why. */
export const skippedText = (count: number | undefined, { t }: Pick<Language, 't'>) =>
  count ? t(', skipped {{count}} duplicates', { count }) : '';

/** What was filed, and what is still in the file: how many more, and how to get them. */
export function withRest(
  message: string,
  { left_count, unanswered = [], unread_share = 0 }: WrongbookExtraction,
  { t }: Pick<Language, 't'>,
) {
  const open = unanswered.length;
  const percent = Math.ceil(unread_share * 100);
  const sentences = [
    message,
    left_count && t('{{count}} more are left, generate again to add them', { count: left_count }),
    open && t('{{count}} more lack the right answer, add it under Import', { count: open }),
    percent && t('The last {{percent}}% was too long to read, upload it on its own', { percent }),
  ].filter(Boolean);
  if (sentences.length === 1) return message;
  return sentences
    .map((sentence) => t('{{sentence}}. ', { sentence }))
    .join('')
    .trim();
}
