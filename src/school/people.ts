/*
 * Chooses how a person is shown and turns typed text into the one field that a request names them
 * by.
 */
import type { SchoolMembership } from '#api/learning/schools.ts';

interface Contact {
  id?: string;
  name?: string;
  email?: string;
  phone_masked?: string;
}

export const userPrimaryLabel = (user: Contact | undefined, fallback = '') =>
  user?.name || user?.phone_masked || user?.email || fallback || user?.id || '-';

export const userContactLabel = (user: Contact | undefined) =>
  user?.phone_masked || user?.email || '-';

/**
 * A login_enabled of false must win over an active status, so this needs ?? and not ||.
 */
export const memberLoginEnabled = ({ user, status }: Pick<SchoolMembership, 'user' | 'status'>) =>
  user?.login_enabled ?? status !== 'disabled';

/** By which field the service finds somebody: an address, a mainland number however written, or an id. */
export function parseUserIdentifier(typed: string) {
  const text = typed.trim();
  if (text.includes('@')) return { email: text };
  // +86 138-0013-8000 is tested as 8613800138000 but sent as typed.
  const isPhone = /^(86)?1[3-9]\d{9}$/.test(text.replaceAll(/\D/g, ''));
  return isPhone ? { phone: text } : { user_id: text };
}
