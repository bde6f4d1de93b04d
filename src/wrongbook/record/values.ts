import { formatDay, formatMoment } from '#components/common/dates.ts';
import type { Translator } from '#locales/translator.ts';

/** The reader's language: `$i18n`. */
export type Language = Pick<Translator, 't' | 'language' | 'list'>;

/** Services count in seconds, some records in milliseconds. 0 where there is no time. */
export function toMilliseconds(value: unknown): number {
  const time = Number(value);
  if (!value || !(time > 0)) return 0;
  return time > 1e11 ? time : time * 1000;
}

export const formatDateTime = (value: unknown, { language }: Language) =>
  formatMoment(toMilliseconds(value) || null, language);

export const formatShortDate = (value: unknown, { t, language }: Language) =>
  formatDay(toMilliseconds(value) || null, language) || t('None');

/** Whatever a source has stored, as text. */
export function stringifyValue(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (Array.isArray(value)) return value.map(stringifyValue).join(', ');
  if (typeof value !== 'object') return String(value);
  try {
    return JSON.stringify(value, null, 2);
  } catch {
    return String(value);
  }
}

export const formatFieldValue = (value: unknown, { t }: Language) =>
  stringifyValue(value).trim() || t('Not recorded yet');
