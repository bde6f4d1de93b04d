/*
 * Checks that blank tokens count as none, and that the phone's preference brings a token back
 * after page storage is lost. The token module keeps its own copy in memory between tests, so each
 * test restores or persists before it reads.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';
import {
  clearSessionToken,
  persistSessionToken,
  readSessionToken,
  restoreSessionToken,
} from '#api/sessionToken.ts';

beforeEach(() => vi.unstubAllGlobals());

test('a token is stored trimmed, a blank one is none', async () => {
  fakeStorage('localStorage', { 'tarnis.session.v1': ' ' });
  expect(await restoreSessionToken()).toBeNull();
  expect(await persistSessionToken(' ')).toBe(false);
  expect(await persistSessionToken(' t1 ')).toBe(true);
  expect(readSessionToken()).toBe('t1');
});

test('the phone keeps a copy for when the page has lost its storage', async () => {
  // Stands for the phone's preferences and outlives the fake page storage.
  const preferences: Record<string, string> = {};
  vi.stubGlobal('window', {});
  scriptShell({
    Preferences: {
      configure: undefined,
      get: ({ key }) => ({ value: preferences[key] ?? null }),
      set: ({ key, value }) => void (preferences[key] = value),
      remove: ({ key }) => void delete preferences[key],
    },
  });

  fakeStorage('localStorage');
  await persistSessionToken('t1');
  // A new, empty storage plays the loss.
  fakeStorage('localStorage');
  expect(await restoreSessionToken()).toBe('t1');
  expect(readSessionToken()).toBe('t1');

  // The preference must go too, or the next restore would bring the token back.
  await clearSessionToken();
  expect(await restoreSessionToken()).toBeNull();
});
