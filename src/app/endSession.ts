import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { isAuthError, toErrorMessage } from '#api/errorText.ts';
import { forgetNotificationSummary } from '#api/notificationSummary.ts';
import { clearPageCache } from '#api/pageCache.ts';
import { getBootstrapConfig, getSessionUser, userSignOut } from '#api/session.ts';
import {
  clearSessionToken,
  persistSessionToken,
  readSessionToken,
  storedSessionToken,
  TOKEN_KEY,
} from '#api/sessionToken.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { signInUrlFor } from '#app/inAppPath.ts';
import { clearTabStorage } from '#app/launchMark.ts';
import { getNativePlatform } from '#app/native/platform.ts';
import { gatherDrafts, storeOf, takeTab } from '#app/personalStore.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { config, user } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';
import { wait } from '#base/idle.ts';
import { textKey } from '#base/textKey.ts';

const clearers = new Set<() => void>();
const writers = new Set<() => unknown>();

/** State of one user, wherever it is kept, registers here how it is forgotten. Returns the way to withdraw. */
export function onSessionEnd(clear: () => void): () => void {
  clearers.add(clear);
  return () => void clearers.delete(clear);
}

/** Whoever holds something that was typed a moment ago registers here how it is kept. Returns the way to withdraw. */
export function beforeSessionEnd(write: () => unknown): () => void {
  writers.add(write);
  return () => void writers.delete(write);
}

/** What takes longer has been written down on this device. */
const writeAll = () =>
  Promise.race([Promise.all([...writers].map((write) => write())), wait(3000)]);

/** Whoever uses this tab next finds nothing of the person. */
function forgetPerson() {
  forgetState();
  // What is forgotten may have been written down once more.
  clearTabStorage();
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

/** Forgets on this device what belongs to the session. What the person was writing waits for their return. */
export async function forgetSession() {
  const putDraftsAside = gatherDrafts();
  forgetPerson();
  putDraftsAside();
  await clearSessionToken();
}

interface EndSessionOptions {
  /** Signs out on this device even when the service can't be told. */
  regardless?: boolean;
  /** The session ends by itself: the person comes back to where they were, and to what they were writing. */
  expired?: boolean;
}

const SIGNED_OUT = 'tn.signedOut';
const UNFINISHED = 'tn.signOutUnfinished';

/** Where the service couldn't be told that somebody left, it is told before its cookie lets anybody in again. */
export const finishSignOut = () =>
  localStore.read(UNFINISHED) ? userSignOut().then(() => localStore.remove(UNFINISHED)) : undefined;

/** Tells the other tabs that this person leaves on purpose: they keep nothing of what was typed. */
export function announceLeaving(id = '') {
  localStore.write(SIGNED_OUT, id);
  localStore.remove(SIGNED_OUT);
}

/**
 * The one way out: ends the session on the service, forgets it here and leaves the page. When the
 * service can't be told, that failure is thrown and the session goes on.
 */
export async function endSession({ regardless = false, expired = false }: EndSessionOptions = {}) {
  // What could still be undone or saved is carried out while the session may do it.
  await Promise.all([flushDeferredCommits(), writeAll()]);
  const putDraftsAside = gatherDrafts();
  let trouble: unknown;
  const answer = await userSignOut().catch((failure) => {
    if (!regardless) throw failure;
    trouble = failure;
    localStore.write(UNFINISHED, '1');
  });
  const { id = '' } = get(user) ?? {};
  forgetPerson();
  user.set(null);
  if (expired) putDraftsAside();
  else {
    storeOf(id).clear();
    announceLeaving(id);
  }
  await clearSessionToken();
  // Inside the iOS shell a foreign page would have no way back.
  const next = getNativePlatform() === 'ios' ? null : answer?.redirect_url;
  const door = expired ? signInAgainUrl() : trouble ? tellingUrl(trouble) : '/access';
  leaveFor(next || door, !trouble);
}

export const SESSION_ENDED = textKey('Your session has ended. Please sign in again.');
/** The sign-in page tells what went wrong on the way there. */
const tellingUrl = (failure: unknown) =>
  `/access?error=${encodeURIComponent(toErrorMessage(failure, textKey('Operation failed. Please try again later.')))}`;
const signInAgainUrl = () => `${signInUrlFor(location)}&error=${encodeURIComponent(SESSION_ENDED)}`;

/** Leaves the page for `next`, as if it had never known its person. */
async function startAfresh(next: string, { keepDrafts = true } = {}) {
  if (keepDrafts) await writeAll();
  const putDraftsAside = gatherDrafts();
  forgetPerson();
  if (keepDrafts) putDraftsAside();
  user.set(null);
  leaveFor(next);
}

/** Without a connection the sign-in page comes from here: of the service the browser would only say that it is gone. */
function leaveFor(address: string, isReachable = navigator.onLine) {
  if (isReachable || !address.startsWith('/access')) return loadAfresh(address);
  void goto(address, { replace: true }).catch(() => loadAfresh(address));
}

/** Back may bring this page again just as it was left, with nobody on it. */
function loadAfresh(address: string) {
  globalThis.addEventListener?.('pageshow', ({ persisted }) => persisted && location.reload());
  location.assign(address);
}

/** Whether the service no longer knows the session of this page. */
export const hasSessionEnded = (): Promise<boolean> =>
  getSessionUser(readSessionToken()).then(() => false, isAuthError);

/** A new password ends the sessions of its person: perhaps this one, perhaps another's. */
export async function dropEndedSession() {
  if (!get(user) || !(await hasSessionEnded())) return;
  await forgetSession();
  user.set(null);
}

/** The service has ended the session. Leads to the sign-in page and back. */
export async function signInAgain() {
  const next = signInUrlFor(location);
  await clearSessionToken();
  await startAfresh(next);
}

/**
 * All tabs share one session. Where another tab has ended it, this one is left too, and where it has
 * begun one for somebody else, this one starts afresh: nobody writes under the name of another. Where
 * nobody was signed in, whoever signs in beside it is.
 */
export function followOtherTabs(): () => void {
  const stops = [
    on(window, 'storage', ({ key, newValue }) => {
      const person = get(user);
      if (key === TOKEN_KEY && newValue) void followToken();
      else if (!person) return;
      else if (key === SIGNED_OUT && newValue === person.id)
        void startAfresh('/access', { keepDrafts: false });
      else if (key === TOKEN_KEY) void startAfresh(signInUrlFor(location));
    }),
    // A page that slept may have missed it.
    on(document, 'visibilitychange', () => void followToken()),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Whoever fills in a form, to sign in as somebody else perhaps, stays at it. */
const isTyping = () => Boolean((document.activeElement as HTMLInputElement | null)?.value);

/** Goes over to the session that another tab has stored, if there is one. */
export async function followToken() {
  const token = storedSessionToken();
  if (!token || (get(user) ? token === readSessionToken() : isTyping())) return;
  // Until it is known whose token that is, this page speaks for the person it shows.
  const [person, allowed] = await Promise.all([
    getSessionUser(token).catch(() => null),
    // A visitor may have been allowed less.
    get(user) ? null : getBootstrapConfig(token).catch(() => null),
  ]);
  if (!person || token !== storedSessionToken()) return;
  const shown = get(user);
  if (shown && person.id !== shown.id) return startAfresh('/');
  await persistSessionToken(token);
  if (!shown) takeTab(person.id);
  if (allowed) config.set(allowed);
  user.set(person);
}
