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
  // Only the service knows when it opens again.
  if (/time/i.test(access.reason ?? '') && access.message) return access.message;
  const known = REASONS.find(([pattern]) => pattern.test(access.reason ?? ''));
  return known ? known[1] : (access.message ?? '');
}
