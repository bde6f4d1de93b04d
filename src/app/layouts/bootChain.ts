import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { navigating } from '$app/state';
import type { ChatListItem } from '#api/conversations.ts';
import { isAuthError, toErrorMessage } from '#api/errorText.ts';
import {
  getBootstrapConfig,
  getCookieSessionUser,
  getSessionUser,
  type SessionUser,
} from '#api/session.ts';
import {
  persistSessionToken,
  readSessionToken,
  restoreSessionToken,
  storedSessionToken,
} from '#api/sessionToken.ts';
import { debugLog } from '#app/consoleGate.ts';
import { finishSignOut, followToken, forgetSession } from '#app/endSession.ts';
import { signInUrlFor } from '#app/inAppPath.ts';
import { isPublicPath, isShownAtOnce } from '#app/layouts/paths.ts';
import { takeTab } from '#app/personalStore.ts';
import { awaitSession } from '#app/restoredSession.ts';
import { chats, config, readChatListCache, user } from '#app/stores.ts';
import { runWhenIdle, wait } from '#base/idle.ts';
import { toast } from '#components/common/toast.ts';
import { i18n, pickInitialLocale } from '#locales/i18n.ts';

/** A shell may hand the token over shortly after the page has begun. */
async function findSessionToken(): Promise<string> {
  const restored = await restoreSessionToken();
  if (restored) return restored;
  for (let waited = 0; waited < 800 && !readSessionToken(); waited += 40) await wait(40);
  return readSessionToken();
}

/** The start waits for no request longer than this. */
async function withStartupTimeout<Answer>(request: Promise<Answer>, limit: number, label: string) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} timed out during startup`)), limit);
  });
  return Promise.race([request, timeout]).finally(() => clearTimeout(timer));
}

async function loadConfig(token: string) {
  const first = getBootstrapConfig(token);
  const found = await withStartupTimeout(first, 6000, 'Backend config').catch(() => null);
  if (found || !token) return found;
  const second = getBootstrapConfig();
  return withStartupTimeout(second, 3000, 'Public backend config').catch(() => null);
}

interface Session {
  token: string;
  user: SessionUser | null;
  /** The service has not said that the token is worthless: it stays for the next try. */
  keepToken: boolean;
}

async function askForSession(token: string): Promise<Session> {
  const request = token
    ? getSessionUser(token)
    : (finishSignOut()?.then(getCookieSessionUser) ?? getCookieSessionUser());
  try {
    const found = await withStartupTimeout(request, 5000, 'Session user');
    return { token, user: found, keepToken: Boolean(token) };
  } catch (error) {
    const keepToken = Boolean(token) && !isAuthError(error);
    if (keepToken) {
      showBootError(error);
      // A late answer still leads the person back from the sign-in page.
      request
        .then((late) => late && applySession({ token, user: late, keepToken }))
        .catch(() => {});
    }
    return { token, user: null, keepToken };
  }
}

function showBootError(error: unknown) {
  runWhenIdle(() => toast.error(get(i18n).t(toErrorMessage(error))), 1000);
}

async function applySession(session: Session) {
  // On a public page somebody may have signed in before the answer came. Of several tabs that start
  // with the cookie alone, the first has stored the token of all.
  if (![session.token, session.user?.token].includes(readSessionToken())) return;
  if (!session.user) {
    // Where no session was, there is nothing to forget.
    if (session.token && !session.keepToken) await forgetSession();
    return;
  }
  takeTab(session.user.id);
  const stored = storedSessionToken();
  const isOurs = !stored || [session.token, session.user.token].includes(stored);
  if (isOurs) await persistSessionToken(session.user.token);
  user.set(session.user);
  // Another tab has begun a session meanwhile, when this one had nobody yet who could follow.
  if (!isOurs) return followToken();
  const lastSeen = readChatListCache(session.user.id);
  if (lastSeen?.length) chats.set(lastSeen as ChatListItem[]);
}

const ask = (token: string) => ({
  token,
  session: askForSession(token),
  config: loadConfig(token),
});

/** Without a stored token one may still come. What holds for visitors is asked for meanwhile. */
async function askAtStart() {
  const stored = storedSessionToken();
  const first = ask(stored);
  void first.config.then(pickInitialLocale);
  if (!stored) void first.config.then((found) => found && config.set(found));
  const token = await findSessionToken();
  return token === stored ? first : ask(token);
}

let asked: ReturnType<typeof askAtStart> | undefined;

/** Asks while the code of the first page is still loading. */
export function askAhead() {
  asked ??= askAtStart();
}

/**
 * From an empty page to its first route: token, configuration, user. Answers false when the page is
 * being left instead, because the service cannot be reached.
 */
export async function bootChain(): Promise<boolean> {
  const { session, ...questions } = await (asked ?? askAtStart());
  const { pathname } = location;
  const isPublic = await isPublicPath(pathname);
  const found = await questions.config;
  debugLog('Backend config:', found);

  if (!found) {
    if (isShownAtOnce(pathname)) return true;
    document.documentElement.dataset.tarnisTerminalNavigation = 'true';
    location.replace('/unavailable');
    return false;
  }
  config.set(found);
  const applied = session.then(applySession);
  awaitSession(applied);
  if (isPublic) return true;

  await applied;
  const { user: signedIn, keepToken } = await session;
  if (signedIn || keepToken) return true;
  // The link that has opened the app may lead on meanwhile, to a page that knows itself who may see it.
  await navigating.complete?.catch(() => {});
  if (location.pathname === pathname) await goto(signInUrlFor(location), { replace: true });
  return true;
}
