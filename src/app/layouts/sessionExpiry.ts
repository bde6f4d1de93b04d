import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { endSession } from '#app/endSession.ts';
import { user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

/** Seconds before the service ends the session, so that nothing is sent into the void. */
const AHEAD = 60;
const EVERY = 15_000;

let signingOut = false;
let told = false;

/** Signs out when the session is about to end. A sign-out that fails is tried again, but told once. */
export async function checkSessionExpiry() {
  const expiresAt = get(user)?.expires_at;
  const now = Math.floor(Date.now() / 1000);
  if (!expiresAt || now < expiresAt - AHEAD || signingOut) return;

  signingOut = true;
  try {
    await endSession();
  } catch (failure) {
    if (!told) toast.error(get(i18n).t(toErrorMessage(failure)));
    told = true;
  } finally {
    signingOut = false;
  }
}

/** Checks while somebody is signed in, and whenever the page comes back into view. */
export function watchSessionExpiry(): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stopFollowing = user.subscribe((current) => {
    clearInterval(timer);
    if (current) timer = setInterval(checkSessionExpiry, EVERY);
  });
  const stopListening = on(document, 'visibilitychange', () => {
    if (document.visibilityState === 'visible') void checkSessionExpiry();
  });
  return () => {
    stopFollowing();
    stopListening();
    clearInterval(timer);
  };
}
