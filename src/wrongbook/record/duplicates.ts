import type { Language } from '#wrongbook/record/values.ts';

/** What follows on the number of new mistakes: whoever reads a page again finds none, and learns why. */
export const skippedText = (count: number | undefined, { t }: Pick<Language, 't'>) =>
  count ? t(', skipped {{count}} duplicates', { count }) : '';
