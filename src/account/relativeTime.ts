import { formatDay } from '#components/common/dates.ts';

type Translate = (key: string, values?: Record<string, unknown>) => string;

const countOnly: Translate = (key, values) => String(values?.count ?? key);

/** How long ago something was, in a word or two. Takes Unix seconds; without any it was just now. */
export function formatMobileMeRelativeTime(
  seconds: number | null | undefined,
  translate: Translate = countOnly,
  language?: string,
): string {
  const elapsed = seconds ? Math.max(0, Math.floor(Date.now() / 1000 - seconds)) : 0;
  const minutes = Math.floor(elapsed / 60);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (!minutes) return translate('Reveru Vu - Just now');
  if (!hours) return translate('Reveru Vu - Minutes ago', { count: minutes });
  if (!days) return translate('Reveru Vu - Hours ago', { count: hours });
  if (days < 30) return translate('Reveru Vu - Days ago', { count: days });
  return formatDay(seconds! * 1000, language);
}
