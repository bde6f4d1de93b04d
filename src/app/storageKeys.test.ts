import { beforeEach, expect, test, vi } from 'vitest';
import { migrateLegacyStorageKeys } from '#app/storageKeys.ts';

/**
 * The methods sit on the prototype and the entries on the object itself, so spreading a storage
 * yields its entries alone.
 */
function memoryStorage(entries: Record<string, string>, full = false) {
  const storage = Object.create({
    getItem: (key: string) => storage[key] ?? null,
    setItem(key: string, value: string) {
      // A full storage still reads and removes; only writing throws, as a browser's does at its
      // quota.
      if (full) throw new DOMException('full', 'QuotaExceededError');
      storage[key] = value;
    },
    removeItem: (key: string) => delete storage[key],
  });
  return Object.assign(storage, entries);
}

beforeEach(() => vi.unstubAllGlobals());

test.each([
  ['moves a value', { theme: 'dark' }, { 'tn.theme': 'dark' }],
  ['keeps the newer value', { theme: 'dark', 'tn.theme': 'light' }, { 'tn.theme': 'light' }],
  ['moves folder states', { 'f1-folder-state': 'true' }, { 'tn.folder.f1': 'true' }],
])('%s', (_, before, after) => {
  vi.stubGlobal('localStorage', memoryStorage(before as Record<string, string>));
  vi.stubGlobal('sessionStorage', memoryStorage({ 'chat-input': 'draft' }));

  migrateLegacyStorageKeys();

  expect({ ...localStorage }).toEqual(after);
  expect({ ...sessionStorage }).toEqual({ 'tn.draft': 'draft' });
});

// The write under the new name fails here, so the old entry has to stay.
test('a full storage loses nothing', () => {
  vi.stubGlobal('localStorage', memoryStorage({ settings: '{}' }, true));
  migrateLegacyStorageKeys();
  expect({ ...localStorage }).toEqual({ settings: '{}' });
});
