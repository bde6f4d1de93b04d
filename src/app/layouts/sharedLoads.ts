import { getBanners } from '#api/runtimeSettings.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { isChatRoute, needsModels } from '#app/layouts/paths.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { banners } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { refreshModels } from '#models/catalogue.ts';

/** Drafts live in the tab. Earlier releases left theirs on the device. */
export function removeStaleDrafts() {
  for (const key of localStore.keys())
    if (key.startsWith(STORAGE_KEYS.draft)) localStore.remove(key);
}

const loadBanners = () => getBanners(readSessionToken()).then(banners.set);

/**
 * What several pages show is loaded once, when the first page opens that needs it. After a failure,
 * of which nothing is said, the next page that needs it tries again.
 */
export function sharedLoads() {
  const [modelsOnce, bannersOnce] = [loadOnce(refreshModels), loadOnce(loadBanners)];

  return (path: string, hasPinnedModels: boolean) => {
    if (needsModels(path) || hasPinnedModels) modelsOnce().catch(() => {});
    if (isChatRoute(path)) bannersOnce().catch(() => {});
  };
}
