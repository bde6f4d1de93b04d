import { getBanners } from '#api/runtimeSettings.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { isChatRoute, needsModels } from '#app/layouts/paths.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { banners } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';
import { afterFirstPage } from '#base/idle.ts';
import { latest } from '#base/latest.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { refreshModels } from '#models/catalogue.ts';
import { loadUserSettings } from '#settings/userSettings.ts';

/** Drafts live in the tab. Earlier releases left theirs on the device. */
export function removeStaleDrafts() {
  for (const key of localStore.keys())
    if (key.startsWith(STORAGE_KEYS.draft)) localStore.remove(key);
}

/** Loads once a session. After a failure, of which nothing is said, the next page tries again. */
function oncePerSession(load: () => Promise<void>) {
  let once = loadOnce(load);
  onSessionEnd(() => (once = loadOnce(load)));
  return () => once().catch(() => {});
}

/** The same for what the service words in the person's language: after a change of it, the next page asks again. */
function oncePerLanguage(load: () => Promise<void>) {
  const spoken = () => localStore.read(STORAGE_KEYS.locale);
  let loaded = oncePerSession(load);
  let language = spoken();
  return () => {
    if (language !== spoken()) loaded = oncePerSession(load);
    language = spoken();
    return loaded();
  };
}

export const settingsLoaded = oncePerSession(loadUserSettings);
const modelsLoaded = oncePerLanguage(refreshModels);
const readBanners = latest(() => getBanners(readSessionToken()));
const bannersLoaded = oncePerLanguage(async () => {
  const list = await readBanners();
  if (list) banners.set(list);
});
onSessionEnd(() => {
  readBanners.cancel();
  banners.set([]);
});

/** What several pages show is loaded when the first page opens that needs it. */
export function loadFor(path: string, hasPinnedModels = false) {
  if (needsModels(path)) void modelsLoaded();
  else if (hasPinnedModels) void afterFirstPage().then(modelsLoaded);
  if (isChatRoute(path)) void bannersLoaded();
}

/** Asks while the session is still being restored, so that the first page appears complete. */
export function loadAhead(path: string) {
  void settingsLoaded();
  loadFor(path);
}

/** A public page shows what somebody else has written the way its reader likes it. */
export function loadForReader() {
  void settingsLoaded();
  void modelsLoaded();
}
