import type { EducationAiAccess } from '#api/education.ts';
import { textKey } from '#base/textKey.ts';

const REASONS: [RegExp, string][] = [
  [/freeze|blocked/i, textKey('AI chat is frozen. Contact your principal.')],
  [/time/i, textKey('Outside allowed chat hours')],
  [/alumni/i, textKey('Alumni accounts cannot start new AI chats')],
];

/** Why the school doesn't let the person chat now; empty when it does. */
export function describeSchoolAiAccess(access: EducationAiAccess | null): string {
  if (access?.allowed !== false) return '';
  const known = REASONS.find(([pattern]) => pattern.test(access.reason ?? ''));
  return known ? known[1] : (access.message ?? '');
}
