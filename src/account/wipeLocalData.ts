import { get } from 'svelte/store';
import { clearSessionToken, TOKEN_KEY } from '#api/sessionToken.ts';
import { announceLeaving } from '#app/endSession.ts';
import { clearTabStorage } from '#app/launchMark.ts';
import { clearNativePreferences } from '#app/native/bridge.ts';
import { isOfSomebodyElse } from '#app/personalStore.ts';
import { disconnectRealtime } from '#app/realtime.ts';
import { user } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';

/**
 * Leaves nothing of a deleted account on this device; what others have still to send from here stays.
 * What can't be removed holds up nothing else.
 */
export async function wipeLocalData() {
  const id = get(user)?.id;
  disconnectRealtime();
  announceLeaving(id);
  // Another tab may have signed in somebody else, whose token is not this one's to take.
  const isKept = (key: string) => key === TOKEN_KEY || isOfSomebodyElse(key, id);
  const clearStorage = () => {
    for (const key of localStore.keys()) if (!isKept(key)) localStore.remove(key);
    clearTabStorage();
  };
  clearStorage();
  expireCookies();
  await Promise.allSettled([
    clearSessionToken(),
    deleteChatDatabase(),
    deleteCaches(),
    clearNativePreferences(),
  ]);
  // A draft or a chat that the page was just writing down goes as well.
  clearStorage();
}

function expireCookies() {
  for (const entry of document.cookie.split(';')) {
    const name = entry.split('=')[0].trim();
    if (name) document.cookie = `${name}=; Max-Age=0; Path=/; SameSite=Lax`;
  }
}

/** Earlier releases kept chats there. */
async function deleteChatDatabase() {
  const request = globalThis.indexedDB?.deleteDatabase('Chats');
  if (!request) return;
  await new Promise<unknown>((done) => {
    request.onsuccess = request.onerror = request.onblocked = done;
  });
}

async function deleteCaches() {
  const names = (await globalThis.caches?.keys()) ?? [];
  await Promise.allSettled(names.map((name) => caches.delete(name)));
}
