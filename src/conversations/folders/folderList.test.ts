/*
 * Checks that a folder placed during a reading of the list is not lost when the older, empty
 * answer comes in.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { getFolders, type ChatFolder } from '#api/chatFolders.ts';
import type { AppConfig } from '#api/session.ts';
import { config, folders } from '#app/stores.ts';
import { folderPages, placeFolder } from '#conversations/folders/folderList.ts';

vi.mock('#api/chatFolders.ts', () => ({ getFolders: vi.fn() }));

test('a folder that is made while the list is on its way stays', async () => {
  config.set({ capabilities: { folders: true } } as AppConfig);
  let stored: ChatFolder[] = [];
  // Answers with what `stored` holds at the time of the call, so a later reading finds the new
  // folder.
  vi.mocked(getFolders).mockImplementation(async () => stored);
  const reading = folderPages.reload();
  stored = [{ id: 'new', name: '力学', updated_at: 1 } as ChatFolder];
  placeFolder(stored[0]);
  await reading;
  // `placeFolder` starts another reading that nobody awaits, so the test waits until loading has
  // ended.
  await vi.waitFor(() => expect(folderPages.loading).toBe(false));
  expect(get(folders).map(({ name }) => name)).toEqual(['力学']);
});
