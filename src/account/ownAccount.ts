import { get } from 'svelte/store';
import type { PasswordChange } from '#api/identity.ts';
import { getSessionUser, type SessionUser } from '#api/session.ts';
import { persistSessionToken, readSessionToken } from '#api/sessionToken.ts';
import { joinPersons } from '#app/personalStore.ts';
import { announceSession } from '#app/realtime.ts';
import { user } from '#app/stores.ts';
import { textKey } from '#base/textKey.ts';

/** After a change of how the person signs in: the session may go on under another token. */
export async function takeToken(token?: string) {
  if (await persistSessionToken(token)) announceSession();
}

/** What to say of a new password: the usual words, unless it has ended an API key, too. */
export const wordsFor = (change: PasswordChange | null, usual: string) =>
  change?.key_ended ? textKey('Password changed. Your old API key no longer works.') : usual;

/** Shows the person as the service knows them now. When it can't be asked, as the fallback does, if there is one. */
export async function refreshOwnAccount(fallback?: SessionUser) {
  const current = await getSessionUser(readSessionToken()).catch(() => fallback);
  const before = get(user);
  if (!current) return;
  if (before && before.id !== current.id) joinPersons(before.id, current.id);
  user.set(current);
}
