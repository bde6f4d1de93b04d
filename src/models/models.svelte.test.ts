/*
 * Drives the model selector in a browser and checks search, filters, the default choice and
 * pinning, along with the addresses of model pictures. The service's functions are spied on and
 * given fixed answers, while the stores are real and shared by the tests. `beforeEach` therefore
 * sets them anew, and a test that needs another state changes it before it renders or acts.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { type CatalogModel, getModels } from '#api/assistants.ts';
import { getUserSettings, updateUserSettings } from '#api/people.ts';
import type { SessionUser } from '#api/session.ts';
import { models, settings, user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';
import { getModelProfileImageUrl } from '#models/catalogue.ts';
import { togglePinnedModel } from '#models/modelActions.ts';
import ModelSelector from '#models/ModelSelector.svelte';

vi.mock('#api/assistants.ts', { spy: true });
vi.mock('#api/people.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });
/** Whoever types fast is there before the search is. */
vi.mock('fuse.js/min-basic', async (load) => {
  // Holds the search library back for half a second, so that the keyboard test can press Enter
  // while it is still loading.
  await new Promise((resolve) => setTimeout(resolve, 500));
  return load();
});

const model = (id: string, fields: Partial<CatalogModel> = {}): CatalogModel => ({
  id,
  name: `Model ${id.toUpperCase()}`,
  connection_type: 'local',
  ...fields,
});
const catalogue = [
  model('a', { tags: [{ name: 'MATH' }] }),
  model('b', { tags: [{ name: 'Math' }, { name: 'Mathematics and physics' }] }),
  model('c', { connection_type: 'external' }),
  model('secret', { info: { meta: { hidden: true } }, tags: [{ name: 'Secret' }] }),
];

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(getModels).mockResolvedValue(catalogue);
  vi.mocked(getUserSettings).mockResolvedValue({ ui: {} });
  vi.mocked(updateUserSettings).mockResolvedValue({});
  models.set(catalogue);
  settings.set({});
  user.set({ id: 'u1', role: 'user', access: {} } as SessionUser);
});

const trigger = (index = 0) => document.getElementById(`model-selector-${index}-button`)!;
/**
 * Gives the last letter of each row's value, with '>' before the highlighted one, so that a whole
 * list fits in one comparison.
 */
const rows = () =>
  [...document.querySelectorAll<HTMLElement>('[data-arrow-selected]')].map(
    ({ dataset }) => (dataset.arrowSelected === 'true' ? '>' : '') + dataset.value?.at(-1),
  );

test('a model is found and chosen without leaving the keyboard', async () => {
  await render(ModelSelector, { selectedModels: ['a'] });
  trigger().focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(rows).toEqual(['>A', 'B', 'C']);
  // The press up has nowhere to go and stays on A; of the four presses down, two reach C and two
  // stay there.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}');
  await expect.poll(rows).toEqual(['A', 'B', '>C']);
  // 'physcs' lacks a letter and is meant to match through a tag of model B, so this covers the
  // fuzzy search over tags. Enter follows at once, without waiting for the search.
  await userEvent.keyboard('physcs{Enter}');
  await expect.poll(() => trigger().textContent?.trim()).toBe('Model B');
  expect(document.activeElement).toBe(trigger());
});

test('filters follow a catalogue that comes late', async () => {
  models.set([]);
  const screen = await render(ModelSelector, { selectedModels: ['a'] });
  trigger().click();
  const chips = () => [...document.querySelectorAll('.tn-chip')].map((c) => c.textContent?.trim());
  expect(chips()).toEqual([]);
  models.set(catalogue);
  // The spellings MATH and Math share a chip, the hidden model's tag has none, and a long tag is
  // cut short.
  await expect.poll(chips).toEqual(['All', 'Local', 'External', 'math', 'mathematics and ...']);
  await screen.getByText('math', { exact: true }).click();
  await expect.poll(rows).toEqual(['>A', 'B']);
  await screen.getByText('External', { exact: true }).click();
  await expect.poll(rows).toEqual(['>C']);
});

test('only a complete choice becomes the default', async () => {
  const screen = await render(ModelSelector, { selectedModels: ['a'] });
  const star = screen.getByRole('button', { name: 'Set as default' });
  // The added selector is still empty, which makes the choice incomplete.
  await screen.getByRole('button', { name: 'Add Model' }).click();
  await star.click();
  expect(toast.error).toHaveBeenCalledWith('Choose a model before saving...');
  expect(updateUserSettings).not.toHaveBeenCalled();

  await screen.getByRole('button', { name: 'Remove Model' }).click();
  await star.click();
  await expect.poll(() => vi.mocked(toast.success).mock.calls).toEqual([['Default model updated']]);
  expect(updateUserSettings).toHaveBeenCalledWith(expect.anything(), { ui: { models: ['a'] } });
  await expect.element(star).toHaveAttribute('aria-pressed', 'true');
});

test('who may not compare models has one', async () => {
  user.set({ role: 'user', access: { conversation: { model_comparison: false } } } as never);
  const screen = await render(ModelSelector, { selectedModels: ['a'] });
  await expect.element(screen.getByRole('button', { name: 'Add Model' })).not.toBeInTheDocument();
});

test('pinning follows what the person sees, whatever the service holds by then', async () => {
  vi.mocked(getUserSettings).mockResolvedValue({ ui: { pinnedModels: ['c', 'a'] } });
  // The store is empty, so the person sees the model unpinned and the press pins it. The service
  // has it already, and it must not be listed twice.
  await togglePinnedModel('a');
  expect(updateUserSettings).toHaveBeenLastCalledWith(expect.anything(), {
    ui: { pinnedModels: ['c', 'a'] },
  });
  // Now the store has the pin from the first call, so the same press takes it out.
  await togglePinnedModel('a');
  expect(updateUserSettings).toHaveBeenLastCalledWith(expect.anything(), {
    ui: { pinnedModels: ['c'] },
  });
});

// The rows cover a trailing slash in the base, a number as id, an id to trim and encode, a blank
// language that is left out, and blank or null ids, which give the usual picture or the fallback
// passed in.
test.each([
  ['/v2/', 7, {}, '/v2/assistants/model/profile/image?id=7'],
  [
    '/v2',
    ' a/b ',
    { language: 'zh-CN', voice: true },
    '/v2/assistants/model/profile/image?id=a%2Fb&lang=zh-CN&voice=true',
  ],
  ['/v2', 'a', { language: '  ' }, '/v2/assistants/model/profile/image?id=a'],
  ['/v2', '  ', {}, '/static/tarnis-mark.png'],
  ['/v2', null, { fallbackUrl: '/mark.svg' }, '/mark.svg'],
])('the picture below %s of %j with %j is %s', (base, id, options, expected) => {
  expect(getModelProfileImageUrl(base, id, options)).toBe(expected);
});
