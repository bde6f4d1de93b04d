/*
 * Plays the knowledge service in memory and checks what reaches it when the settings of a base are
 * edited. The mocked calls read and replace `stored`, so a test assigns `stored` to act as another
 * person and reads it later to see what was saved. The tests set a field first, then name it to
 * scheduleKnowledgeSave, and let the fake clock run until the save is through.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getLibraryById, updateLibraryById, type KnowledgeBase } from '#api/knowledge.ts';
import { KnowledgeSettings, settingsSaved } from '#knowledge/knowledgeSettings.svelte.ts';

vi.mock('#api/knowledge.ts');
vi.mock('#api/sessionToken.ts', () => ({ readSessionToken: () => 'token' }));

/** The base as the service has it. */
let stored: KnowledgeBase;
let told: string[];

beforeEach(() => {
  vi.useFakeTimers();
  told = [];
  stored = { id: 'k', name: '浮力', description: '讲义', access_control: null, updated_at: 1 };
  vi.mocked(getLibraryById).mockImplementation(async () => stored);
  vi.mocked(updateLibraryById).mockImplementation(async (_token, _id, form) => {
    // Fields that the form leaves out stay as they are, and the name is stored trimmed. A form
    // without a name fails here, as `!` does nothing at run time, so a save of the description has
    // to carry the name too.
    stored = { ...stored, ...form, name: form.name!.trim() };
    return stored;
  });
});
const open = () => new KnowledgeSettings(stored, (_tone, text) => void told.push(text));

test('a burst of changes is saved once, over what others have changed meanwhile', async () => {
  const settings = open();
  const privately = { read: { user_ids: [] } };
  // The spread makes a new object: `settings` was opened on the earlier one, with '讲义' and no
  // access control.
  stored = { ...stored, description: '讲义和小测', access_control: privately };
  for (const name of ['浮', '浮力 ']) {
    settings.name = name;
    settings.scheduleKnowledgeSave('name');
  }
  await vi.runAllTimersAsync();
  expect(updateLibraryById).toHaveBeenCalledOnce();
  expect(stored).toMatchObject({ description: '讲义和小测', access_control: privately });
  // The field keeps the blank after which the person types on.
  expect(settings).toMatchObject({ name: '浮力 ', description: '讲义和小测' });
});

test('two people share a base with others at once: all of those may use it', async () => {
  const readers = (...user_ids: string[]) => ({ read: { user_ids }, write: { user_ids: [] } });
  stored = { ...stored, access_control: readers('a', 'b') };
  const settings = open();
  stored = { ...stored, access_control: readers('a', 'b', 'theirs') };
  // Measured against the opened list a, b, this drops b and adds mine, while the other person has
  // added theirs. Both changes have to survive: b stays away although the service still has it.
  settings.accessControl = readers('a', 'mine');
  settings.scheduleKnowledgeSave('access_control');
  await vi.runAllTimersAsync();
  expect(stored.access_control).toEqual(readers('a', 'mine', 'theirs'));
  expect(settings.accessControl).toEqual(stored.access_control);
});

test('a blank name is not sent, and what failed goes with the next change', async () => {
  const settings = open();
  settings.name = ' ';
  settings.scheduleKnowledgeSave('name');
  await vi.runAllTimersAsync();
  expect(told).toEqual(['Please fill in all fields.']);

  // Rejects a single call; the next one reaches the implementation from beforeEach again.
  vi.mocked(updateLibraryById).mockRejectedValueOnce('Offline');
  settings.name = '密度';
  settings.scheduleKnowledgeSave('name');
  await vi.runAllTimersAsync();
  settings.description = '新';
  settings.scheduleKnowledgeSave('description');
  await vi.runAllTimersAsync();
  expect(stored).toMatchObject({ name: '密度', description: '新' });
});

test('what failed is sent once the person is online again, or leaves', async () => {
  const settings = open();
  vi.mocked(updateLibraryById).mockRejectedValueOnce('Offline');
  settings.name = '密度';
  settings.scheduleKnowledgeSave('name');
  await vi.runAllTimersAsync();
  await settings.saveWaiting();
  await settings.saveWaiting();
  // One call failed and the first saveWaiting repeated it. The second finds nothing left to send.
  expect(updateLibraryById).toHaveBeenCalledTimes(2);
  expect(stored.name).toBe('密度');
});

test('a window that closes saves at once, and only what waits', async () => {
  const settings = open();
  // Nothing has changed yet, so this must not count as a call. After the second saveNow, running
  // the timers shows that the scheduled save doesn't send the name again.
  settings.saveNow();
  settings.name = '密度';
  settings.scheduleKnowledgeSave('name');
  settings.saveNow();
  await vi.runAllTimersAsync();
  expect(updateLibraryById).toHaveBeenCalledOnce();
  expect(stored.name).toBe('密度');
});

test('whoever goes back to the list finds the new name there', async () => {
  const settings = open();
  settings.name = '密度';
  settings.scheduleKnowledgeSave('name');
  // Not awaited, so that settingsSaved alone has to wait for the save. The name is checked before
  // any timer has run.
  void settings.saveWaiting();
  await settingsSaved();
  expect(stored.name).toBe('密度');
  await vi.runAllTimersAsync();
  expect(updateLibraryById).toHaveBeenCalledOnce();
});
