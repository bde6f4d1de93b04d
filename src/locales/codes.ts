export const SUPPORTED_LOCALES = ['en-US', 'zh-CN'] as const;
export type Locale = (typeof SUPPORTED_LOCALES)[number];
export const DEFAULT_LOCALE: Locale = 'zh-CN';

export function isSupportedLocale(code: unknown): code is Locale {
  return SUPPORTED_LOCALES.some((locale) => locale === code);
}

/** Any spelling of a Chinese or English code gives the interface language it means. */
export function normalizeLocale(code?: string | null, fallback: Locale = DEFAULT_LOCALE): Locale {
  const language = code?.trim().toLowerCase().split(/[-_]/)[0];
  if (language === 'zh') return 'zh-CN';
  return language === 'en' ? 'en-US' : fallback;
}

/** The first of the preferred codes that the entries can serve: exactly, by its beginning, or by its language. */
export function pickSupportedLanguage(
  entries: readonly { code: string }[],
  preferred: readonly string[],
  fallback: string,
): string {
  const codes = entries.map((entry) => entry.code);
  const languageOf = (code: string) => code.toLowerCase().split('-')[0];
  for (const code of preferred) {
    const wanted = String(code).trim().replaceAll('_', '-').toLowerCase();
    if (!wanted) continue;
    const match =
      codes.find((known) => known.toLowerCase() === wanted) ??
      codes.find((known) => known.toLowerCase().startsWith(wanted)) ??
      codes.find((known) => languageOf(known) === languageOf(wanted));
    if (match) return match;
  }
  return fallback;
}
