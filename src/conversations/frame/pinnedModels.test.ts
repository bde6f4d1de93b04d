/*
 * Runs the seeding and moving of pinned models against a pretend settings service that lives in
 * one variable. Reads answer with `stored` and writes replace it, so a test sets `stored`, loads
 * the settings, acts, and then compares what was saved and, in two of the tests, what the
 * sidebar's store shows.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CatalogModel } from '#api/assistants.ts';
import { getUserSettings, updateUserSettings } from '#api/people.ts';
import type { AppConfig } from '#api/session.ts';
import { forgetSession } from '#app/endSession.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { config, models } from '#app/stores.ts';
import {
  movePinnedModel,
  pinnedModels,
  seedPinnedModels,
} from '#conversations/frame/pinnedModels.ts';
import { loadUserSettings } from '#settings/userSettings.ts';

vi.mock('#api/people.ts', () => ({ getUserSettings: vi.fn(), updateUserSettings: vi.fn() }));

/** What the service holds. */
let stored: UserSettings;
const shown = () => get(pinnedModels).map(({ id }) => id);

beforeEach(async () => {
  await forgetSession();
  vi.mocked(getUserSettings).mockImplementation(async () => ({ ui: stored }));
  vi.mocked(updateUserSettings).mockImplementation(async (_token, { ui }) => void (stored = ui));
  models.set(['a', 'b', 'c'].map((id) => ({ id, name: id }) as CatalogModel));
  // The empty entry and "gone", which the catalogue lacks, drop out, so the seed is c, a: in the
  // order of this setting, not of the catalogue.
  config.set({ default_pinned_models: 'c,,gone,a' } as AppConfig);
});

test.each<[string, UserSettings, string[]]>([
  ['never chosen', { chatBubble: true }, ['c', 'a']],
  ['taken all out', { pinnedModels: [] }, []],
  ['chosen', { pinnedModels: ['b'] }, ['b']],
])('who has %s gets what fits', async (_, record, expected) => {
  stored = record;
  await loadUserSettings();
  await seedPinnedModels();
  expect(stored).toEqual({ ...record, pinnedModels: expected });
  expect(shown()).toEqual(expected);
});

test('another window that chose meanwhile is not overruled', async () => {
  stored = {};
  await loadUserSettings();
  // The settings loaded above still hold no choice, so seeding gets as far as saving, and the pins
  // stored meanwhile must come out of that unchanged.
  stored = { pinnedModels: ['b'] };
  await seedPinnedModels();
  expect(stored).toEqual({ pinnedModels: ['b'] });
});

test('moving a model leaves those that aren’t shown where they are', async () => {
  stored = { pinnedModels: ['gone', 'a', 'b', 'lost', 'c'] };
  await loadUserSettings();
  // The positions count only the shown models a, b, c. "gone" and "lost" keep places 0 and 3,
  // while a and b swap within places 1 and 2.
  await movePinnedModel(0, 1);
  expect(stored.pinnedModels).toEqual(['gone', 'b', 'a', 'lost', 'c']);
  expect(shown()).toEqual(['b', 'a', 'c']);
});
