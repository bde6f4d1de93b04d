import type { AdminUserRow } from '#api/people.ts';
import { isSyntheticEmail } from '#base/text.ts';
import { textKey, textKeys } from '#base/textKey.ts';

export const ROLES = textKeys({ admin: 'admin', user: 'User', pending: 'pending' });

/** Seconds after which somebody who does nothing no longer counts as online. */
const ONLINE_FOR = 180;

export const userPhoneText = ({ phone_masked, info }: AdminUserRow) =>
  phone_masked || info?.phone_auth?.phone || '';

/** How the person signs in, as texts to translate. */
export function loginMethods(user: AdminUserRow): string[] {
  const methods = [
    user.email && !isSyntheticEmail(user.email) ? textKey('Email') : '',
    userPhoneText(user) ? textKey('Phone') : '',
  ].filter(Boolean);
  return methods.length ? methods : [textKey('Internal account')];
}

export const isUserOnline = ({ last_active_at }: AdminUserRow, now = Date.now() / 1000) =>
  Boolean(last_active_at) && now - last_active_at! < ONLINE_FOR;
