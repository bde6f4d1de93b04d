import { STORAGE_KEYS } from '#app/storageKeys.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { localStore } from '#base/browserStorage.ts';
import { asRecord, isRecord, parseJson } from '#base/records.ts';

/** Settings come bare or under the name `ui`, from the service and from storage alike. */
export function unwrapSettings(stored: unknown): UserSettings {
  const record = asRecord(stored);
  return isRecord(record.ui) ? record.ui : record;
}

/** The copy that an earlier release left on this device. */
export const readStoredSettings = () =>
  unwrapSettings(parseJson(localStore.read(STORAGE_KEYS.settings), null));
