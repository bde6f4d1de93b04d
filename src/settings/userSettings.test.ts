/*
 * Runs loading and saving of settings against a mocked service whose record lives in `stored`. The
 * tests check that changes are merged into that record, that writes don't overlap, and what
 * remains after a failure or a sign-out. Ending the session before each test empties the unsaved
 * changes and the `settings` store, which would otherwise carry over.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { getUserSettings, updateUserSettings } from '#api/people.ts';
import { forgetSession } from '#app/endSession.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { settings } from '#app/stores.ts';
import { loadUserSettings, saveSettings } from '#settings/userSettings.ts';

vi.mock('#api/people.ts', () => ({ getUserSettings: vi.fn(), updateUserSettings: vi.fn() }));

/** What the service holds, with a setting that this client doesn't know. */
let stored: UserSettings;
let saving = 0;

beforeEach(async () => {
  vi.clearAllMocks();
  await forgetSession();
  stored = { later: 1, pinnedModels: ['a'], chatBubble: true };
  // A fresh copy under `ui` each time, so nothing done to a record that was read can alter
  // `stored`.
  vi.mocked(getUserSettings).mockImplementation(async () => ({ ui: { ...stored } }));
  vi.mocked(updateUserSettings).mockImplementation(async (_token, { ui }) => {
    // Two writes at once would raise the count to 2 and fail the second. The timer below keeps a
    // write open long enough for such an overlap to show.
    expect(++saving).toBe(1);
    await new Promise((resolve) => setTimeout(resolve));
    saving -= 1;
    stored = ui;
  });
});

/**
 * The change is a function, so the list grows from the record it is laid over: `['a']` at the
 * service becomes `['a', 'b']`, even while the store is still empty.
 */
const pin = (id: string) =>
  saveSettings(({ pinnedModels = [] }) => ({ pinnedModels: [...pinnedModels, id] }));

test('a change before the settings have been read is laid over what the service holds', async () => {
  await pin('b');
  expect(stored).toEqual({ later: 1, pinnedModels: ['a', 'b'], chatBubble: true });
});

test('quick changes are saved one after the other, and a late record undoes none', async () => {
  const loaded = loadUserSettings();
  // All three changes are queued before the load gets its record, which is then shown with them on
  // top. The first save's turn sends all three; the later turns find nothing unsaved.
  const saves = [pin('b'), saveSettings({ chatBubble: false }), pin('c')];
  expect(get(settings).chatBubble).toBe(false);
  await Promise.all([loaded, ...saves]);
  expect(stored).toEqual({ later: 1, pinnedModels: ['a', 'b', 'c'], chatBubble: false });
  expect(get(settings)).toEqual(stored);
});

test.each([
  ['read', getUserSettings],
  ['written', updateUserSettings],
])('when the record cannot be %s, the change waits for the next one', async (_, call) => {
  vi.mocked(call).mockRejectedValueOnce('Offline');
  await expect(saveSettings({ chatBubble: false })).rejects.toBe('Offline');
  expect(stored.chatBubble).toBe(true);
  expect(get(settings).chatBubble).toBe(false);
  // The failed change is still unsaved, so this save sends both. A rejected turn doesn't stop the
  // next one.
  await pin('b');
  expect(stored).toEqual({ later: 1, pinnedModels: ['a', 'b'], chatBubble: false });
});

test.each([
  ['fails', () => Promise.reject(new Error('Offline'))],
  ['never answers', () => new Promise<never>(() => {})],
])(
  'what comes before the saving comes first, and a change is saved when it %s',
  async (_, first) => {
    vi.useFakeTimers();
    const saved = saveSettings({ chatBubble: false }, () => {
      expect(get(settings).chatBubble).toBe(false);
      expect(getUserSettings).not.toHaveBeenCalled();
      return first();
    });
    // Runs through the longest wait of 3000 ms, which is what lets the save go on when `first`
    // never answers.
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    expect(await saved).toBe(true);
    expect(stored.chatBubble).toBe(false);
  },
);

test.each([
  ['shown', loadUserSettings],
  ['saved', () => saveSettings({ chatBubble: false })],
])('a record that arrives after its session has ended is not %s', async (_, begin) => {
  const record = Promise.withResolvers<{ ui: UserSettings }>();
  vi.mocked(getUserSettings).mockReturnValueOnce(record.promise);
  const turn = begin();
  // The session must end after the read has been asked for, because `readRecord` notes the session
  // at that moment and compares it when the record arrives.
  await vi.waitFor(() => expect(getUserSettings).toHaveBeenCalled());
  await forgetSession();
  record.resolve({ ui: stored });
  await turn;
  expect(get(settings)).toEqual({});
  expect(updateUserSettings).not.toHaveBeenCalled();
});
