import { get } from 'svelte/store';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { settings, user, type UserSettings } from '#app/stores.ts';
import { applyTextScale } from '#app/viewportTextScale.ts';
import { localStore } from '#base/browserStorage.ts';
import { asRecord, isRecord, parseJson } from '#base/records.ts';

/** Settings come bare or under the name `ui`, from the service and from storage alike. */
export function unwrapSettings(stored: unknown): UserSettings {
  const record = asRecord(stored);
  return isRecord(record.ui) ? record.ui : record;
}

export const readStoredSettings = () =>
  unwrapSettings(parseJson(localStore.read(STORAGE_KEYS.settings), null));

/** Gives the page the user's text size and contrast, from the stored copy until the service answers. */
export function followSettings(): () => void {
  const stopUser = user.subscribe((current) => {
    if (current && !Object.keys(get(settings)).length) settings.set(readStoredSettings());
  });
  const stopSettings = settings.subscribe(({ textScale, highContrastMode }) => {
    applyTextScale(textScale);
    document.documentElement.classList.toggle('tn-high-contrast', Boolean(highContrastMode));
  });
  return () => {
    stopUser();
    stopSettings();
  };
}
