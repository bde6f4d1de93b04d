import { getVersionUpdates } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { getNativePlatform } from '#app/native/platform.ts';
import { localStore } from '#base/browserStorage.ts';
import { isOlderVersion } from '#base/version.ts';

const DISMISSED = 'dismissedUpdateToast';
const DAY = 86_400_000;

/** The newer release that administrators can install, else an empty text. Quiet for a day after each notice. */
export async function checkForUpdates(now = Date.now()): Promise<string> {
  // There the store brings updates, and says so itself.
  if (getNativePlatform() === 'ios') return '';
  const dismissed = localStore.read(DISMISSED);
  if (dismissed !== null && !(now - Number(dismissed) > DAY)) return '';
  const versions = await getVersionUpdates(readSessionToken()).catch(() => null);
  return versions && isOlderVersion(versions.latest, versions.current) ? versions.latest : '';
}

export const dismissUpdate = () => localStore.write(DISMISSED, String(Date.now()));
