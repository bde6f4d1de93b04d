import { isNativeShell } from '#app/native/platform.ts';
import { localStore } from '#base/browserStorage.ts';

export const TOKEN_KEY = 'tarnis.session.v1';
/** The mobile shell may empty a page's storage; its own preference keeps a copy. */
const PREFERENCE = 'auth.sessionToken';

const nativeBridge = () => import('#app/native/bridge.ts');

/** The token of the person on this page. Another tab may have stored somebody else's meanwhile. */
let own = '';

/** The session token to speak with; empty when there is none. */
export const readSessionToken = (): string => own || storedSessionToken();

/** What all tabs share. */
export const storedSessionToken = (): string => localStore.read(TOKEN_KEY)?.trim() ?? '';

/** The token from storage, or from the phone's preference when storage has lost it. */
export async function restoreSessionToken(): Promise<string | null> {
  const stored = (own = storedSessionToken());
  if (stored) {
    if (isNativeShell()) void persistSessionToken(stored);
    return stored;
  }
  if (!isNativeShell()) return null;
  const copy = await nativeBridge()
    .then((bridge) => bridge.getNativePreference(PREFERENCE))
    .catch(() => null);
  const token = copy?.trim();
  if (!token) return null;
  localStore.write(TOKEN_KEY, token);
  own = token;
  return token;
}

/** False when nothing was stored. */
export async function persistSessionToken(token: unknown): Promise<boolean> {
  const text = typeof token === 'string' ? token.trim() : '';
  if (!text) return false;
  own = text;
  if (!localStore.write(TOKEN_KEY, text)) return false;
  if (isNativeShell())
    await nativeBridge()
      .then((bridge) => bridge.setNativePreference(PREFERENCE, text))
      .catch(() => false);
  return true;
}

/** Somebody else's, stored by another tab, stays. */
export async function clearSessionToken(): Promise<void> {
  const isOwn = readSessionToken() === storedSessionToken();
  own = '';
  if (!isOwn) return;
  localStore.remove(TOKEN_KEY);
  if (isNativeShell())
    await nativeBridge()
      .then((bridge) => bridge.removeNativePreference(PREFERENCE))
      .catch(() => false);
}
