/*
 * Mounts the start page of a new chat on a real session and real stores, while a fake service
 * stands behind conversations, jobs and inference. The tests change the stores or the session and
 * then poll the page, since it follows them with a delay. They cover the suggestions, the greeting
 * and the retry after models failed to load.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { getModels } from '#api/assistants.ts';
import type { PromptSuggestion } from '#api/runtimeSettings.ts';
import { config, models, selectedFolder, settings, user } from '#app/stores.ts';
import { FakeService, model, world } from '#chat/fixtures/fakeService.ts';
import Placeholder from '#chat/landing/Placeholder.svelte';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { preloadMessageInput } from '#composer/preloadMessageInput.ts';
import { catalogueState } from '#models/catalogue.ts';

/**
 * `vi.mock` is hoisted above the imports, so its factories can't rely on them and load the fixture
 * themselves.
 */
function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
// Stays real but observable, so that one test can decide what the next loading of models returns.
vi.mock('#api/assistants.ts', { spy: true });

let session: ChatSession;

beforeEach(async () => {
  // Loaded beforehand, so that the tests don't have to wait for the input.
  await preloadMessageInput();
  sessionStorage.clear();
  world.service = new FakeService();
  const suggestion_prompts: PromptSuggestion[] = [
    { title: ['Equations', 'with one unknown'], content: 'Solve {{USER_NAME}} an equation' },
    { title: ['Photosynthesis', ''], content: 'How do plants make sugar?' },
  ];
  // Only the second of the two selected models brings suggestions, and they still have to appear.
  models.set([model('a'), model('b', { meta: { suggestion_prompts } })]);
  settings.set({});
  config.set({});
  selectedFolder.set(null);
  user.set({ id: 'u1', name: 'Lin', role: 'user', access: {} } as never);
  session = new ChatSession({ selectedModels: ['a', 'b'] });
  session.enter();
});

const stops = () =>
  [...document.querySelectorAll('.tn-stop')].map((stop) => stop.textContent?.trim());

test('suggestions narrow down to what is typed', async () => {
  await render(Placeholder, { session });
  await expect.poll(stops).toEqual(['Equations', 'Photosynthesis']);
  // The misspelt word resembles "unknown" in the subtitle, which is never shown but searched, and
  // the search forgives the missing letter.
  session.composer.prompt = 'unknwn';
  await expect.poll(stops).toEqual(['Equations']);
  // Length alone decides here: 501 blanks hold no word to search for, yet they empty the list.
  session.composer.prompt = ' '.repeat(501);
  await expect.poll(stops).toEqual([]);
});

test.each([
  ['is asked at once', {}, ['How do plants make sugar?'], ''],
  ['waits in the composer', { insertSuggestionPrompt: true }, [], 'How do plants make sugar?'],
])('a suggestion %s', async (_, chosen, asked, left) => {
  settings.set(chosen);
  await render(Placeholder, { session });
  // The second suggestion is clicked by its index, so both have to be there first.
  await expect.poll(stops).toHaveLength(2);
  document.querySelectorAll<HTMLElement>('.tn-stop')[1].click();
  const questions = () =>
    session.branch.filter(({ role }) => role === 'user').map(({ content }) => content);
  // Both are compared together: a question goes either into the chat or into the composer, never
  // into both.
  await expect.poll(() => [questions(), session.composer.prompt]).toEqual([asked, left]);
});

test('without its model the chat greets the person; a place for another one changes nothing', async () => {
  // The empty entry is a place where another model may still be chosen; it must not count as a
  // missing model.
  session.selectModels(['a', '']);
  const screen = await render(Placeholder, { session });
  await expect.element(screen.getByRole('heading', { name: /tackle today/ })).toBeVisible();
  // No model in the store has this id, so the person's name takes the heading and the built-in
  // learning cards replace the suggestions.
  session.selectModels(['gone']);
  await expect.element(screen.getByRole('heading', { name: 'Hello, Lin' })).toBeVisible();
  await expect.poll(stops).toEqual(['Review a mistake', 'Generate practice', 'Explain a concept']);
});

test('models that could not be loaded can be asked for again', async () => {
  models.set([]);
  // The failure is set by hand; the answer prepared below is therefore left for the retry.
  catalogueState.set('failed');
  session.selectModels(['a']);
  vi.mocked(getModels).mockResolvedValueOnce([model('a')]);
  const screen = await render(Placeholder, { session });
  const retry = screen.getByRole('button', { name: 'Retry' });
  await expect.element(retry).toBeVisible();
  (retry.element() as HTMLElement).click();
  await expect.element(screen.getByRole('heading', { name: /tackle today/ })).toBeVisible();
  // Once the models are there, the button has to go as well.
  await expect.element(retry).not.toBeInTheDocument();
});
