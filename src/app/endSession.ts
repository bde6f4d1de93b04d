import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { forgetNotificationSummary } from '#api/notificationSummary.ts';
import { clearPageCache } from '#api/pageCache.ts';
import { userSignOut } from '#api/session.ts';
import { clearSessionToken, TOKEN_KEY } from '#api/sessionToken.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { getNativePlatform } from '#app/native/platform.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { user } from '#app/stores.ts';
import { localStore, sessionStore } from '#base/browserStorage.ts';

const clearers = new Set<() => void>();

/** State of one user, wherever it is kept, registers here how it is forgotten. Returns the way to withdraw. */
export function onSessionEnd(clear: () => void): () => void {
  clearers.add(clear);
  return () => void clearers.delete(clear);
}

/** Whoever uses this tab next finds nothing of the person. */
function forgetPerson() {
  sessionStore.clear();
  forgetState();
}

/** Theme and language belong to the device, these to the person. */
const OF_PERSON = [STORAGE_KEYS.settings, STORAGE_KEYS.dismissedBanners];

function forgetState() {
  personId = undefined;
  for (const key of OF_PERSON) localStore.remove(key);
  clearPageCache();
  forgetNotificationSummary();
  for (const clear of clearers) clear();
}

// One account may take the place of another without the page being left.
let personId: string | undefined;
user.subscribe((person) => {
  if (personId && personId !== person?.id) forgetState();
  personId = person?.id;
});

/** Forgets on this device what belongs to the session. */
export async function forgetSession() {
  forgetPerson();
  await clearSessionToken();
}

interface EndSessionOptions {
  /** Signs out on this device even when the service can't be told. */
  regardless?: boolean;
}

/**
 * The one way out: ends the session on the service, forgets it here and leaves the page. When the
 * service can't be told, that failure is thrown and the session goes on.
 */
export async function endSession({ regardless = false }: EndSessionOptions = {}) {
  // What could still be undone is carried out while the session may do it.
  await flushDeferredCommits();
  const answer = await userSignOut().catch((failure) => {
    if (!regardless) throw failure;
  });
  await forgetSession();
  user.set(null);
  // Inside the iOS shell a foreign page would have no way back.
  const next = getNativePlatform() === 'ios' ? null : answer?.redirect_url;
  location.assign(next || '/access');
}

/**
 * All tabs share one session. Where another tab has ended it, this one is left too: the next person
 * would write here under the name of the last.
 */
export function followOtherTabs(): () => void {
  return on(window, 'storage', ({ key, newValue }) => {
    if (key !== TOKEN_KEY || newValue || !get(user)) return;
    forgetPerson();
    user.set(null);
    location.assign('/access');
  });
}
