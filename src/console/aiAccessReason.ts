/*
 * Turns the code that the service gives for somebody's chat access, granted or refused, into the
 * key of a text to show.
 */
import type { EducationAiAccess } from '#api/education.ts';
import { textKey, textKeys } from '#base/textKey.ts';

const REASONS: Record<string, string> = textKeys({
  system_admin: 'System Admin',
  no_education_scope: 'No school limits this account',
  education_scope_ok: 'School access allows AI chat',
  missing_user: 'Sign in to continue',
  alumni: 'Alumni accounts can view history but cannot start new AI chats',
  archived: 'Archived education accounts cannot start new AI chats',
  time_based: 'Current class time window does not allow new AI chats',
  manual_freeze: 'Education account AI chat access has been frozen',
  admin_suspend: 'Education account AI chat access has been suspended',
  graduated: 'Graduated accounts can view history but cannot start new AI chats',
});

/** Why somebody may chat with AI, or may not. */
export function aiAccessReasonText(reason: EducationAiAccess['reason']): string {
  // An empty code is caught before the table is asked, and reads as having no profile rather than
  // as blocked.
  if (!reason) return textKey('No education profile');
  // Codes that the table lacks read as a refusal, so a new one that grants access needs its own
  // entry above.
  return REASONS[reason] ?? textKey('Education account AI chat access is blocked');
}
