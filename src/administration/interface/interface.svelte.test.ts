/*
 * Drives the interface settings through the page and checks the three things they store: task
 * settings, banners and prompt suggestions. Saving reads the present state again and puts only the
 * edits on top, so fields that the form doesn't know and changes by others survive. Edits that
 * were not saved also outlive the component and are applied to whatever the next load brings. The
 * services are replaced; their updates echo what they receive, so the page takes it as stored.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import AdminInterfaceSettings from '#administration/interface/AdminInterfaceSettings.svelte';
import { getBaseModels, getModels } from '#api/assistants.ts';
import { getTaskConfig, updateTaskConfig } from '#api/jobs.ts';
import {
  getBanners,
  setBanners,
  setDefaultPromptSuggestions,
  type Banner,
} from '#api/runtimeSettings.ts';
import { getBootstrapConfig } from '#api/session.ts';
import { config } from '#app/stores.ts';

vi.mock('#api/assistants.ts', { spy: true });
vi.mock('#api/jobs.ts', { spy: true });
vi.mock('#api/runtimeSettings.ts', { spy: true });
vi.mock('#api/session.ts', { spy: true });

/**
 * Every banner is the same but for its id and the text made from it, so a test names only what
 * differs.
 */
const banner = (id: string, more = {}): Banner => ({
  id,
  type: 'info',
  content: `Text of ${id}`,
  dismissible: true,
  timestamp: 1,
  ...more,
});
/**
 * The season has no field in the form; it must still be there after the prompt was edited.
 */
const suggestion = { title: ['Hello', 'there'], content: 'Say hello', season: 'winter' };

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(getBaseModels).mockResolvedValue([]);
  vi.mocked(getModels).mockResolvedValue([]);
  vi.mocked(getTaskConfig).mockResolvedValue({ ENABLE_TITLE_GENERATION: true, OF_LATER: 7 });
  // The audience of the first banner is such an extra field, too, and has to move along with its
  // banner.
  vi.mocked(getBanners).mockResolvedValue([banner('one', { audience: '8-3' }), banner('two')]);
  vi.mocked(getBootstrapConfig).mockResolvedValue({ default_prompt_suggestions: [suggestion] });
  vi.mocked(updateTaskConfig).mockImplementation(async (_, tasks) => tasks);
  vi.mocked(setDefaultPromptSuggestions).mockImplementation(async (_, list) => list);
  vi.mocked(setBanners).mockImplementation(async (_, list) => list);
});

test('what is moved and changed is stored with everything else that it holds', async () => {
  const onSave = vi.fn();
  const screen = await render(AdminInterfaceSettings, { saveHandler: onSave });
  // The handle appears once the lists have loaded; before that there is nothing to focus.
  await expect.element(screen.getByRole('button', { name: 'Move banner 1' })).toBeVisible();

  screen.getByRole('button', { name: 'Move banner 1' }).element().focus();
  await userEvent.keyboard('{ArrowDown}');
  // Counted from zero, this is the second banner. After the move that is "one", so its new text
  // must arrive together with its new place.
  await screen.getByRole('textbox', { name: 'Content' }).nth(1).fill('Snow today');
  const prompts = screen.getByRole('textbox', { name: 'Prompt', exact: true });
  await prompts.fill('Say good-bye');
  await screen.getByRole('button', { name: 'Add', exact: true }).click();
  // Enter after a title saves nothing: the prompt is still to come.
  await screen.getByRole('textbox', { name: 'Title', exact: true }).last().fill('Story');
  await userEvent.keyboard('{Enter}');
  await prompts.last().fill('Tell me a story');
  // Nobody sees what isn't saved yet.
  expect(get(config)?.default_prompt_suggestions).toEqual([suggestion]);

  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => onSave.mock.calls.length).toBe(1);
  expect(vi.mocked(setBanners).mock.lastCall![1]).toEqual([
    banner('two'),
    banner('one', { audience: '8-3', content: 'Snow today' }),
  ]);
  expect(vi.mocked(updateTaskConfig).mock.lastCall![1]).toMatchObject({ OF_LATER: 7 });
  // The edited suggestion keeps its season. The new one has a title of two parts, of which the
  // second stays empty.
  expect(vi.mocked(setDefaultPromptSuggestions).mock.lastCall![1]).toEqual([
    { ...suggestion, content: 'Say good-bye' },
    { title: ['Story', ''], content: 'Tell me a story' },
  ]);
});

test('settings that never arrived are not there to be saved', async () => {
  // One missing answer out of several is enough to withhold the form, until the retry brings them
  // all.
  vi.mocked(getBanners).mockRejectedValueOnce('Offline');
  const screen = await render(AdminInterfaceSettings, {});
  await screen.getByRole('button', { name: 'Retry' }).click();
  await expect.element(screen.getByRole('button', { name: 'Save' })).toBeVisible();

  // A new banner says first what kind it is.
  await screen.getByRole('button', { name: 'Add banner' }).click();
  await screen.getByRole('button', { name: 'Save' }).click();
  // The banner without a kind holds back the whole save, the task settings included.
  expect(updateTaskConfig).not.toHaveBeenCalled();
});

test('what somebody else has stored meanwhile stays', async () => {
  // Only the first load sees this state. The read before saving gets the common answers: a second
  // banner, an audience on the first, and title generation switched on.
  vi.mocked(getBanners).mockResolvedValueOnce([banner('one')]);
  vi.mocked(getTaskConfig).mockResolvedValueOnce({ ENABLE_TITLE_GENERATION: false });
  const screen = await render(AdminInterfaceSettings, {});
  await screen.getByRole('switch', { name: 'Tags Generation' }).click();
  await screen.getByRole('textbox', { name: 'Content' }).fill('Snow today');
  await screen.getByRole('button', { name: 'Save' }).click();
  // The text comes from the form, while the audience and the second banner come from the later
  // read.
  await expect
    .poll(() => vi.mocked(setBanners).mock.lastCall?.[1])
    .toEqual([banner('one', { audience: '8-3', content: 'Snow today' }), banner('two')]);
  // A list that is as it was is not sent: it could only take the place of a newer one.
  expect(setDefaultPromptSuggestions).not.toHaveBeenCalled();
  // Title generation was off when the form was loaded but never touched, so the newer value wins.
  // Tags generation was switched here and is therefore sent.
  expect(vi.mocked(updateTaskConfig).mock.lastCall![1]).toMatchObject({
    ENABLE_TITLE_GENERATION: true,
    ENABLE_TAGS_GENERATION: true,
    OF_LATER: 7,
  });
});

test('what waited for its person meets the lists as they are by then', async () => {
  const before = await render(AdminInterfaceSettings, {});
  await before.getByRole('textbox', { name: 'Content' }).first().fill('Snow today');
  // The edit was never saved; it has to outlast the component that held it.
  await before.unmount();
  // By now "one" has lost its audience and "three" stands where "two" was.
  vi.mocked(getBanners).mockResolvedValue([banner('one'), banner('three')]);
  const screen = await render(AdminInterfaceSettings, {});
  await screen.getByRole('button', { name: 'Save' }).click();
  // Only the typed text is carried over. The old audience and the banner "two" don't come back, as
  // they would if the whole former list had been kept.
  await expect
    .poll(() => vi.mocked(setBanners).mock.lastCall?.[1])
    .toEqual([banner('one', { content: 'Snow today' }), banner('three')]);
});
