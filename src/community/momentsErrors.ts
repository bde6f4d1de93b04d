import { textKey } from '#base/textKey.ts';
import type { Translator } from '#locales/translator.ts';

/** Stands for a missing session, whoever says it. */
export const MOMENTS_SIGN_IN_REQUIRED = 'Please sign in to view Moments';
const MOMENTS_UNAVAILABLE = 'Moments is temporarily unavailable';

const OWN_TEXTS: Record<string, string> = {
  [MOMENTS_SIGN_IN_REQUIRED]: textKey('Moments - Sign in required'),
  [MOMENTS_UNAVAILABLE]: textKey('Moments - Service unavailable'),
};

const wordsOf = (error: unknown): { detail?: unknown; message?: unknown } => Object(error);

/** What the store keeps of a failure. */
export function momentsErrorText(error: unknown): string {
  const { detail, message } = wordsOf(error);
  return [error, detail, message].find((text) => typeof text === 'string') ?? MOMENTS_UNAVAILABLE;
}

/** What a page shows of it. `fallback` is the text of the action that failed. */
export function localizeMomentsError(error: unknown, t: Translator['t'], fallback: string): string {
  const { detail, message } = wordsOf(error);
  const text = typeof error === 'string' ? error : (detail ?? message);
  return typeof text === 'string' && text.trim() ? t(OWN_TEXTS[text] ?? text) : t(fallback);
}
