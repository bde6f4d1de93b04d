import { get } from 'svelte/store';
import { getSessionUser } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { readNativeClipboardText } from '#app/native/bridge.ts';
import { readDeviceLocation } from '#app/native/deviceLocation.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { user } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';
import {
  currentDateText,
  currentDateTimeText,
  currentTimeText,
  localTimeZone,
  weekdayName,
  yearsSince,
} from '#base/dateText.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { toast } from '#components/common/toast.ts';

type Value = string | null | undefined;

/**
 * Fills in what a prompt wants to know of the person, the place and the time. What nobody knows
 * stays as it is, and is asked for like any other blank.
 */
export async function applyPromptPlaceholders(
  text: string,
  onPicture: (picture: File) => void = () => {},
): Promise<string> {
  // Only a prompt that asks for the person reads the record; without it, what this page knows will do.
  const person = loadOnce(() => getSessionUser(readSessionToken()).catch(() => get(user)));

  const values: Record<string, () => Value | Promise<Value>> = {
    CLIPBOARD: () => readClipboard(onPicture),
    USER_LOCATION: readLocation,
    USER_NAME: async () => (await person())?.name || 'User',
    USER_BIO: async () => (await person())?.bio || null,
    USER_GENDER: async () => (await person())?.gender || null,
    USER_BIRTH_DATE: async () => (await person())?.date_of_birth || null,
    USER_AGE: async () => {
      const birthDate = (await person())?.date_of_birth;
      return birthDate ? yearsSince(birthDate) : null;
    },
    USER_LANGUAGE: () => localStore.read(STORAGE_KEYS.locale) || 'en-US',
    CURRENT_DATE: () => currentDateText(),
    CURRENT_TIME: () => currentTimeText(),
    CURRENT_DATETIME: () => currentDateTimeText(),
    CURRENT_TIMEZONE: () => localTimeZone(),
    CURRENT_WEEKDAY: () => weekdayName(),
  };
  // One after the other: a copied text may hold placeholders itself.
  for (const [name, read] of Object.entries(values)) {
    const placeholder = `{{${name}}}`;
    if (!text.includes(placeholder)) continue;
    const value = await read();
    if (value != null) text = text.replaceAll(placeholder, () => value);
  }
  return text;
}

async function readClipboard(onPicture: (picture: File) => void): Promise<Value> {
  const native = await readNativeClipboardText().catch(() => null);
  const text = native ?? (await readBrowserClipboard());
  for (const picture of await readClipboardPictures()) onPicture(picture);
  return text?.replaceAll('\r\n', '\n');
}

async function readBrowserClipboard(): Promise<Value> {
  try {
    return await navigator.clipboard.readText();
  } catch {
    toast.error('Failed to read clipboard contents');
    return null;
  }
}

async function readClipboardPictures(): Promise<File[]> {
  // Absent in some browsers, and everywhere without a secure connection.
  const items = (await navigator.clipboard?.read?.().catch(() => [])) ?? [];
  const pictures = items.flatMap((item) =>
    item.types
      .filter((type) => type.startsWith('image/'))
      .map(async (type) => {
        const name = `clipboard-image.${type.split('/')[1]}`;
        return new File([await item.getType(type)], name, { type });
      }),
  );
  return Promise.all(pictures);
}

async function readLocation(): Promise<Value> {
  try {
    return await readDeviceLocation();
  } catch {
    toast.error('Location access not allowed');
    return 'LOCATION_UNKNOWN';
  }
}
