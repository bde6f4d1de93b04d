import { clearNativePreferences } from '#app/native/bridge.ts';
import { disconnectRealtime } from '#app/realtime.ts';
import { localStore, sessionStore } from '#base/browserStorage.ts';

/** Leaves nothing of a deleted account on this device. What can't be removed holds up nothing else. */
export async function wipeLocalData() {
  disconnectRealtime();
  localStore.clear();
  sessionStore.clear();
  expireCookies();
  await Promise.allSettled([deleteChatDatabase(), deleteCaches(), clearNativePreferences()]);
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
