/*
 * Clicks the export buttons of the rendered settings and looks at what would be saved. The
 * services and the saving of files are replaced, so the tests decode the blob that is handed over
 * and compare its exact text. A failed export must show its reason and hand over nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AdminDatabaseSettings from '#administration/database/AdminDatabaseSettings.svelte';
import { getAllUserChats } from '#api/conversations.ts';
import { getAllUsers, type AdminUserRow } from '#api/people.ts';
import { exportConfig } from '#api/runtimeSettings.ts';
import { saveAs } from '#app/native/files.ts';
import { toast } from '#components/common/toast.ts';

vi.mock('#api/conversations.ts', { spy: true });
vi.mock('#api/people.ts', { spy: true });
vi.mock('#api/runtimeSettings.ts', { spy: true });
vi.mock('#app/native/files.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

beforeEach(() => {
  // bytesSaved waits for exactly one call, so calls of an earlier test must not count.
  vi.clearAllMocks();
  vi.mocked(saveAs).mockResolvedValue();
});

const bytesSaved = async () => {
  await expect.poll(() => vi.mocked(saveAs).mock.calls.length).toBe(1);
  const [blob] = vi.mocked(saveAs).mock.lastCall!;
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(await (blob as Blob).arrayBuffer());
};

test('the users are a table that spreadsheets and programs read', async () => {
  // The first name has quotes and a comma, which need escaping. The second user has an empty name
  // and no email, which must come out differently: "" for the one and nothing between the commas
  // for the other.
  const users = [
    { id: 'u1', name: 'Li "Momo", Zimo', email: 'li@example.com', role: 'user' },
    { id: 'u2', name: '', role: 'admin' },
  ] as AdminUserRow[];
  vi.mocked(getAllUsers).mockResolvedValue({ users });
  const screen = await render(AdminDatabaseSettings);
  await screen.getByRole('button', { name: 'Export Users' }).click();
  expect(await bytesSaved()).toBe(
    '\uFEFFid,name,email,role\n"u1","Li ""Momo"", Zimo","li@example.com","user"\n"u2","",,"admin"',
  );
});

test('other exports are plain JSON', async () => {
  vi.mocked(exportConfig).mockResolvedValue({ banners: [] });
  const screen = await render(AdminDatabaseSettings);
  await screen.getByRole('button', { name: 'Export Config to JSON File' }).click();
  expect(await bytesSaved()).toBe('{\n  "banners": []\n}');
  expect(vi.mocked(saveAs).mock.lastCall![1]).toMatch(/^config-\d{13}\.json$/);
});

test('an export that fails says so and leaves no file', async () => {
  vi.mocked(getAllUserChats).mockRejectedValue('The disk is full');
  const screen = await render(AdminDatabaseSettings);
  await screen.getByRole('button', { name: 'Export All Chats (All Users)' }).click();
  // The message is awaited first; only then does it mean something that no file was saved.
  await expect.poll(() => vi.mocked(toast.error).mock.lastCall?.[0]).toBe('The disk is full');
  expect(saveAs).not.toHaveBeenCalled();
});
