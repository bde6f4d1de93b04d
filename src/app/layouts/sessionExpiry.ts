import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { FORBIDDEN, UNAUTHORIZED } from '#api/request.ts';
import { getSessionUser, type SessionUser } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { endSession, hasSessionEnded, SESSION_ENDED, signInAgain } from '#app/endSession.ts';
import { user } from '#app/stores.ts';
import { isSame } from '#base/records.ts';
import { dismissToast, toast } from '#components/common/toast.ts';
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
    await endSession({ expired: true });
  } catch (failure) {
    if (!told) toast.error(get(i18n).t(toErrorMessage(failure)));
    told = true;
  } finally {
    signingOut = false;
  }
}

const ENDED_TOAST = 'session ended';
let toldEnd = false;

/**
 * The session may also end under an open page: on another device, with a new password. The page stays,
 * with all that stands on it; one message leads to the sign-in page and back.
 */
async function onUnauthorized() {
  if (!get(user) || toldEnd) return;
  toldEnd = true;
  const hasEnded = await hasSessionEnded();
  // The person may have signed out or in again by now.
  toldEnd &&= hasEnded;
  if (!toldEnd) return;
  toast.warning(SESSION_ENDED, {
    id: ENDED_TOAST,
    duration: Infinity,
    action: { label: get(i18n).t('Sign in'), onClick: () => void signInAgain() },
  });
}

let isAsking = false;

/** An administrator may have given the person another role or other rights: what these close goes at once. */
export async function followRights() {
  if (!get(user) || isAsking) return;
  isAsking = true;
  const current = await getSessionUser(readSessionToken()).catch(() => null);
  isAsking = false;
  const known = get(user);
  if (!current || current.id !== known?.id) return;
  const rightsOf = ({ role, access }: SessionUser) => [role, access];
  if (!isSame(rightsOf(current), rightsOf(known))) user.set(current);
}

/** Checks while somebody is signed in, and whenever the page comes back into view. */
export function watchSessionExpiry(): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stopFollowing = user.subscribe((current) => {
    clearInterval(timer);
    // Another tab has opened a new session for the same person.
    if (toldEnd) dismissToast(ENDED_TOAST);
    toldEnd = false;
    if (current) timer = setInterval(checkSessionExpiry, EVERY);
  });
  const stopListening = on(document, 'visibilitychange', () => {
    if (document.visibilityState === 'visible') void checkSessionExpiry();
  });
  const stopHearing = [
    on(window, UNAUTHORIZED, () => void onUnauthorized()),
    on(window, FORBIDDEN, () => void followRights()),
  ];
  return () => {
    stopFollowing();
    stopListening();
    stopHearing.forEach((stop) => stop());
    clearInterval(timer);
  };
}
