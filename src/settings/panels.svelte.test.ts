/*
 * Runs three settings panels in a browser against a pretended service and checks what the person
 * sees next to what the service ends up holding. `stored` stands for the saved settings: the
 * mocked read hands out a copy, the mocked write replaces it, and `beforeEach` resets it along
 * with the recorded calls, the user and the language. `keepChats` plays the same part for the chat
 * lists. The import cases put a file into the panel's input and look at what reaches
 * `importChats`.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { getModels } from '#api/assistants.ts';
import {
  archiveAllChats,
  deleteAllChats,
  getAllTags,
  getChatList,
  getPinnedChatList,
  importChats,
  type ChatListItem,
} from '#api/conversations.ts';
import { getUserSettings, updateUserSettings } from '#api/people.ts';
import type { SessionUser } from '#api/session.ts';
import { getSpeechVoices } from '#api/speech.ts';
import { chats, config, pinnedChats, settings, user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';
import { initChatList } from '#conversations/chatLists.ts';
import { switchLocale } from '#locales/i18n.ts';
import AudioSettings from '#settings/AudioSettings.svelte';
import DataControlsSettings from '#settings/DataControlsSettings.svelte';
import InterfaceSettings from '#settings/InterfaceSettings.svelte';

vi.mock('$app/navigation', () => ({
  goto: vi.fn(async () => {}),
  beforeNavigate() {},
  afterNavigate() {},
}));
// With `spy`, these modules keep their real code and only record calls, so a function that no test
// gives an answer to would really run.
vi.mock('#api/assistants.ts', { spy: true });
vi.mock('#api/conversations.ts', { spy: true });
vi.mock('#api/people.ts', { spy: true });
vi.mock('#api/speech.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

/** What the service holds. */
let stored: Record<string, unknown>;

beforeEach(async () => {
  // The tests compare whole call lists, so calls left from an earlier test would break them.
  vi.clearAllMocks();
  user.set(null);
  stored = { later: 1, title: { auto: true, prompt: 'Short' }, audio: { tts: { voice: 'Xia' } } };
  vi.mocked(getModels).mockResolvedValue([]);
  vi.mocked(getUserSettings).mockImplementation(async () => ({ ui: { ...stored } }));
  // The new settings replace the old ones without a merge, so a panel that sent just its change
  // would lose `later` and the title's prompt.
  vi.mocked(updateUserSettings).mockImplementation(async (_, { ui }) => void (stored = ui));
  vi.mocked(getSpeechVoices).mockResolvedValue({ voices: [{ id: 'nova', name: 'Nova' }] });
  user.set({ id: 'u1', role: 'admin', access: {} } as SessionUser);
  settings.set(stored);
  await switchLocale('en-US');
});

test('"Saved" comes once the service has the change, and never when it refused', async () => {
  // Holds the answer back, so that the time between request and reply can be looked at: one call
  // made and no 'Saved' yet.
  const answer = Promise.withResolvers<void>();
  vi.mocked(updateUserSettings).mockImplementationOnce(async (_, { ui }) => {
    await answer.promise;
    stored = ui;
  });
  const screen = await render(InterfaceSettings);
  const title = screen.getByRole('switch', { name: 'Title Auto-Generation' });
  await title.click();
  await expect.element(title).not.toBeChecked();
  await expect.poll(() => vi.mocked(updateUserSettings).mock.calls.length).toBe(1);
  expect(toast.success).not.toHaveBeenCalled();
  answer.resolve();
  await expect.poll(() => vi.mocked(toast.success).mock.calls).toEqual([['Saved']]);
  expect(stored).toMatchObject({ later: 1, title: { auto: false, prompt: 'Short' } });

  vi.mocked(updateUserSettings).mockRejectedValueOnce('The disk is full');
  await screen.getByText('Chat Bubble UI').click();
  await expect.poll(() => vi.mocked(toast.error).mock.calls).toEqual([['The disk is full']]);
  // Still the one from the first change; the refused one added none.
  expect(toast.success).toHaveBeenCalledOnce();
  expect(get(settings).chatBubble).toBe(false);
});

test("a voice stays chosen until the service has another one, and goes with the choice of the service's own", async () => {
  const screen = await render(AudioSettings);
  const voice = screen.getByRole('combobox');
  await expect.element(voice).toHaveValue('Xia');
  config.set({ audio: { tts: { voice: 'nova' } } });
  await expect.element(voice).toHaveValue('nova');
  await voice.selectOptions('Default');
  await screen.getByRole('spinbutton').fill('1.25');
  await screen.getByRole('button', { name: 'Save' }).click();
  // Choosing 'Default' leaves no `voice` behind, while `defaultVoice` notes the service's voice at
  // the time of saving.
  await expect
    .poll(() => stored.audio)
    .toEqual({
      tts: { playbackRate: 1.25, defaultVoice: 'nova', nonLocalVoices: false },
    });
  // The store outlives the test, and `beforeEach` doesn't reset it.
  config.set(undefined);
});

/** The chats of a service that can be told to refuse. */
function keepChats() {
  const row = (id: string) => ({ id, title: id, updated_at: 1 }) as ChatListItem;
  const kept = { pinned: [row('pinned')], others: [row('other')] };
  vi.mocked(getPinnedChatList).mockImplementation(async () => kept.pinned);
  vi.mocked(getChatList).mockImplementation(async () => kept.others);
  vi.mocked(getAllTags).mockResolvedValue([]);
  // Changes only what the service answers next; the sidebar empties once the lists are fetched
  // again.
  const clear = async () => void (kept.pinned = kept.others = []);
  vi.mocked(deleteAllChats).mockImplementation(clear);
  vi.mocked(archiveAllChats).mockRejectedValue('The disk is full');
  // Reads the app's stores rather than `kept`, pinned chats first, and takes a `chats` without a
  // list as empty.
  return () => [...get(pinnedChats), ...(get(chats) ?? [])].map(({ id }) => id);
}

test('the sidebar shows what the service holds after all chats were archived or deleted, or were not', async () => {
  const listed = keepChats();
  await initChatList();
  await expect.poll(listed).toEqual(['pinned', 'other']);

  const screen = await render(DataControlsSettings);
  await screen.getByRole('button', { name: 'Archive All Chats' }).click();
  await screen.getByRole('button', { name: 'Confirm' }).click();
  await expect.poll(() => vi.mocked(toast.error).mock.calls).toEqual([['The disk is full']]);
  // The first fetch came from `initChatList`. Waiting for the second keeps the check below from
  // passing merely on the list that was there before the refusal.
  await vi.waitFor(() => expect(getPinnedChatList).toHaveBeenCalledTimes(2));
  expect(listed()).toEqual(['pinned', 'other']);

  await screen.getByRole('button', { name: 'Delete All Chats' }).click();
  await screen.getByRole('button', { name: 'Confirm' }).click();
  await expect.poll(listed).toEqual([]);
});

const history = { messages: {}, currentId: null };
/**
 * What a record carries whatever the file says or leaves out: a row's own `pinned: true` comes out
 * as false, and missing times come out as null.
 */
const record = { pinned: false, folder_id: null, created_at: null, updated_at: null };

test.each([
  [
    'rows of the service',
    [{ chat: { title: 'A', history }, meta: { a: 1 }, pinned: true }],
    [{ ...record, chat: { title: 'A', history }, meta: { a: 1 } }],
  ],
  [
    'bare records',
    [{ title: 'B', history }],
    [{ ...record, chat: { title: 'B', history }, meta: {} }],
  ],
  ['a file of another version', { format: 'tarnis-chat-export', version: 2, chats: [] }, null],
  ['the settings of another program', { name: 'editor', tabs: [1, 2] }, null],
  ['no JSON', 'chats', null],
])('imports %s', async (_, content, records) => {
  keepChats();
  vi.mocked(importChats).mockImplementation(async (_token, sent) => sent as never);
  const screen = await render(DataControlsSettings);
  const input = screen.container.querySelector<HTMLInputElement>('#chat-import-input')!;
  // A string goes in without quotes, so 'chats' is not valid JSON and has to fail at parsing.
  const text = typeof content === 'string' ? content : JSON.stringify(content);
  // The input takes its files as a `FileList`, which a script can get from a `DataTransfer`.
  // Setting it fires no event, hence the `change` sent by hand.
  const files = new DataTransfer();
  files.items.add(new File([text], 'chats.json'));
  input.files = files.files;
  input.dispatchEvent(new Event('change', { bubbles: true }));
  const told = records ? toast.success : toast.error;
  await expect
    .poll(() => vi.mocked(told).mock.calls)
    .toEqual([[records ? 'Imported 1 chat.' : 'Invalid file format.']]);
  // A refused file must not reach the service at all, so no call is expected for it.
  expect(vi.mocked(importChats).mock.calls.map(([, sent]) => sent)).toEqual(
    records ? [records] : [],
  );
});
