import type { EducationAiAccess } from '#api/education.ts';

const REASONS: [RegExp, string][] = [
  [/freeze|blocked/i, 'AI chat is frozen. Contact your principal.'],
  [/time/i, 'Outside allowed chat hours'],
  [/alumni/i, 'Alumni accounts cannot start new AI chats'],
];

/** Why the school doesn't let the person chat now; empty when it does. */
export function describeSchoolAiAccess(access: EducationAiAccess | null): string {
  if (access?.allowed !== false) return '';
  const known = REASONS.find(([pattern]) => pattern.test(access.reason ?? ''));
  return known ? known[1] : (access.message ?? '');
}
