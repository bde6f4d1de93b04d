import { updateUserStatus } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { user } from '#app/stores.ts';

/** What the person lets others know. The record of the session keeps all else that it holds. */
export async function saveOwnStatus(emoji: string, message: string) {
  const saved = await updateUserStatus(readSessionToken(), {
    status_emoji: emoji || null,
    status_message: message.trim() || null,
  });
  if (!saved?.id) throw new Error('The answer holds no account');
  const { status_emoji, status_message } = saved;
  user.update((me) => (me?.id === saved.id ? { ...me, status_emoji, status_message } : me));
}
