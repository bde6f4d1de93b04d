import { beforeEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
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
  const preferences: Record<string, string> = {};
  type Entry = { key: string; value: string };
  const Preferences = {
    get: async ({ key }: Entry) => ({ value: preferences[key] }),
    set: async ({ key, value }: Entry) => void (preferences[key] = value),
    remove: async ({ key }: Entry) => void delete preferences[key],
  };
  vi.stubGlobal('window', {});
  vi.stubGlobal('TarnisShell', { platform: 'android', plugins: { Preferences } });

  fakeStorage('localStorage');
  await persistSessionToken('t1');
  fakeStorage('localStorage');
  expect(await restoreSessionToken()).toBe('t1');
  expect(readSessionToken()).toBe('t1');

  await clearSessionToken();
  expect(await restoreSessionToken()).toBeNull();
});
