/*
 * Drives `ChatPage` without components, against a fake service, socket and clock, and checks which
 * session it shows and what the frame's stores then hold. Before each test the stores are refilled
 * and `showPage` starts a page that claims the frame's open chat. The tests then call `open` or
 * `startNew` as a navigation would, or write to the chat stores as the frame would. Much of the
 * work goes on in promises, so `settle` comes before a look at its results.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { goto } from '$app/navigation';
import { fakeStorage } from '#api/fakeService.ts';
import type { SessionUser } from '#api/session.ts';
import { claimOpenChat, releaseOpenChat } from '#app/openChat.svelte.ts';
import {
  chatId,
  chatSelectedModels,
  chatTitle,
  config,
  models,
  selectedFolder,
  settings,
  socket,
  temporaryChatEnabled,
  user,
} from '#app/stores.ts';
import { ChatPage } from '#chat/chatPage.svelte.ts';
import type { ComposerFile } from '#chat/types.ts';
import { FakeClock, settle } from '#chat/fixtures/fakeClock.ts';
import {
  eventOf,
  FakeService,
  FakeSocket,
  held,
  model,
  world,
} from '#chat/fixtures/fakeService.ts';

/**
 * The mock factories are moved above the imports and can't rely on imported names, so they load
 * the fixture through this hoisted function. It is the same module the tests import, and both
 * sides share one `world`.
 */
function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('$app/navigation', () => ({ goto: vi.fn(async () => {}) }));
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
vi.mock('#components/common/toast.ts', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}));

let service: FakeService;
let live: FakeSocket;
let page: ChatPage;
/**
 * Does nothing at first, so that the first `showPage` has something to call. Later it may run
 * twice for one page, from `afterEach` and again as `former` in the next `showPage`, so ending a
 * page has to bear repetition.
 */
let end = () => {};

beforeEach(() => {
  vi.clearAllMocks();
  // `start` listens on document and window, and a bare `EventTarget` is enough for that.
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('window', new EventTarget());
  service = world.service = new FakeService();
  socket.set((live = new FakeSocket()) as never);
  models.set([model('a'), model('b'), model('secret', { meta: { hidden: true } })]);
  settings.set({ models: ['b'] });
  config.set({});
  selectedFolder.set(null);
  user.set({ id: 'u1', name: 'Lin', role: 'user', access: {} } as SessionUser);
  temporaryChatEnabled.set(false);
  // Comes last because `start` subscribes to the stores, and a Svelte store calls a new subscriber
  // at once with its present value. Stores filled afterwards would reach the page as changes.
  showPage();
});
afterEach(() => end());

/** As when the person goes to another page: the new one is there before the old one has gone. */
function showPage() {
  // The former `end` is set aside before `end` is replaced, and runs only once the new page has
  // claimed the open chat. The old page is thus released when it no longer holds the latest claim.
  const former = end;
  const shown = (page = new ChatPage({ clock: new FakeClock() }));
  claimOpenChat(shown);
  const stop = shown.start();
  end = () => {
    stop();
    releaseOpenChat(shown);
  };
  former();
}

/**
 * Puts a chat with a single question and no answer on the fake service. The message id follows
 * from the chat's: "slow" gets "slow-1". The default model "a" differs from the person's setting
 * "b", so a chat's own choice can be told from theirs.
 */
function store(id: string, content: string, model = 'a') {
  const message = { id: `${id}-1`, parentId: null, childrenIds: [], role: 'user', content };
  service.chats.set(id, {
    title: `Title of ${id}`,
    models: [model],
    history: { messages: { [message.id]: message }, currentId: message.id },
  } as never);
}

test.each(['one page', 'a page for each'])(
  'of two chats opened quickly on %s the last one stays, whatever answers first',
  async (pages) => {
    store('slow', 'Slow');
    store('quick', 'Quick', 'b');
    const answer = held();
    // Holds back the read of "slow" alone; for other ids this gives false and nothing waits.
    service.onRead = (id) => id === 'slow' && answer.promise;

    void page.open('slow');
    if (pages !== 'one page') showPage();
    await page.open('quick');
    // The late answer now meets a session that is no longer on screen, where `load` stops before
    // it chooses models or restores a draft.
    answer.release();
    await settle();
    expect(page.session.branch.map(({ content }) => content)).toEqual(['Quick']);
    expect([get(chatId), get(chatTitle), get(chatSelectedModels)]).toEqual([
      'quick',
      'Title of quick',
      ['b'],
    ]);

    // A save after the mix-up must write the chat on screen and leave the other one's stored text
    // alone.
    page.session.updateChat();
    await settle();
    expect(service.writes.map(({ chatId }) => chatId)).toEqual(['quick']);
    expect(service.chats.get('slow')!.history.messages['slow-1'].content).toBe('Slow');
  },
);

test('a new chat during an answer is free, and the old one is found again as it went on', async () => {
  page.startNew();
  page.session.submitPrompt('First');
  await settle();
  const first = page.session;
  const [, answer] = first.branch;
  expect(goto).toHaveBeenCalledWith(`/dialogue/${first.id}`, { replace: true, shallow: true });

  page.startNew();
  expect(page.session.running).toBe(false);
  // The event belongs to the first chat, which is off screen: its text must go there and leave the
  // new chat's branch and empty id untouched.
  live.receive(
    'tarnis:conversation',
    eventOf(first.id, answer.id, 'message', { content: 'Growing' }),
  );
  expect(page.session.branch).toEqual([]);
  expect(get(chatId)).toBe('');
  expect(page.session.submitPrompt('Second')).toBe(true);
  await settle();
  expect(service.chats.size).toBe(2);

  // `open` shows a live session again while it is busy, instead of making a new one and reading
  // the stored chat.
  await page.open(first.id);
  expect(page.session.branch.at(-1)).toMatchObject({ id: answer.id, content: 'Growing' });
  expect(page.session.running).toBe(true);
});

test('a question from the address waits for the models and is sent once', async () => {
  const catalogue = get(models);
  // With an empty catalogue the question only stands in the composer; the subscriber returns early
  // and keeps waiting.
  models.set([]);
  page.startNew(new URLSearchParams({ q: 'What is {{USER_NAME}}?', model: 'b' }));
  expect(page.session.composer.prompt).toBe('What is {{USER_NAME}}?');
  models.set(catalogue);
  // Set twice without a pause on purpose. The subscriber's `stop` is merely queued as a microtask,
  // so the second set still reaches it and must not send again.
  models.set(catalogue);
  await settle();
  expect(service.asked.map(({ model }) => model)).toEqual(['b']);
  expect(page.session.branch[0].content).toBe('What is {{USER_NAME}}?');

  page.startNew(new URLSearchParams({ q: 'Only written', submit: 'false' }));
  await settle();
  expect(page.session.composer.prompt).toBe('Only written');
  expect(service.asked).toHaveLength(1);
});

test.each([
  ['a question from the address', false],
  ['a temporary chat', true],
])('what was being typed outlives %s', async (_, temporary) => {
  fakeStorage('sessionStorage');
  page.startNew();
  page.session.composer.prompt = 'Half a question';
  page.session.composer.keepDraft();
  temporaryChatEnabled.set(temporary);
  // A question in the address and temporary mode each make `startNew` pass over the unsent chat
  // and take a fresh session. The temporary case has no question to send, so "Hush" is submitted
  // by hand.
  page.startNew(new URLSearchParams(temporary ? '' : 'q=And what is light?'));
  if (temporary) page.session.submitPrompt('Hush');
  await settle();
  expect(page.session.branch).toHaveLength(2);

  // Left on, the store would count as the person's wish, and the next chat could be temporary
  // again.
  temporaryChatEnabled.set(false);
  page.startNew();
  expect(page.session.composer.prompt).toBe('Half a question');
});

test.each([
  ['', 'c2'],
  ['c1', 'c2'],
  // "New chat", pressed in one.
  ['', ''],
])('a file on its way in chat "%s" is still there after a look at "%s"', async (id, elsewhere) => {
  if (id) store(id, 'Hello');
  const open = () => (id ? page.open(id) : page.startNew());
  await open();
  const { composer } = page.session;
  composer.files = [{ type: 'file', itemId: 'f', status: 'uploading' } as ComposerFile];
  composer.keepDraft();
  // The new page begins with an empty session of its own, so the file can only come back through
  // what outlives a page.
  showPage();
  store('c2', 'Elsewhere');
  if (elsewhere) await page.open(elsewhere);
  await open();
  expect(page.session.composer.files).toMatchObject([{ status: 'uploading' }]);
  // The upload reports to the composer it began with. A mere copy of the files, made on the way
  // back, would stay at "uploading".
  composer.updateFile('f', { status: 'uploaded' });
  expect(page.session.composer.files).toMatchObject([{ status: 'uploaded' }]);
});

test('a file of a temporary chat comes into no other', () => {
  fakeStorage('sessionStorage');
  temporaryChatEnabled.set(true);
  page.startNew();
  const { composer } = page.session;
  composer.files = [{ type: 'file', itemId: 'f', status: 'uploading' } as ComposerFile];
  composer.keepDraft();
  temporaryChatEnabled.set(false);
  // New chats are started while the file is still uploading and after it has arrived, since either
  // state might carry it over. The updates go to the temporary chat's own composer throughout.
  for (const status of ['uploading', 'uploaded']) {
    page.startNew();
    composer.updateFile('f', { status });
  }
  page.startNew();
  expect(page.session.composer.files).toEqual([]);
});

test('the person may add a second model; one that is gone makes room for one that is there', () => {
  page.startNew();
  // Writing the store goes through the page's setter, which must keep the empty place: it is where
  // the second model will be picked.
  chatSelectedModels.set(['b', '']);
  expect(page.session.selectedModels).toEqual(['b', '']);
  models.set([model('a')]);
  expect(get(chatSelectedModels)).toEqual(['a']);
});

test('the school decides before the habit whether a new chat is temporary', () => {
  // `before` is the mode left in the store by the previous chat; null means switched off for this
  // one chat.
  const modeFor = (conversation: object, habit: boolean, before: boolean | null) => {
    user.set({ id: 'u1', name: 'Lin', role: 'user', access: { conversation } } as never);
    settings.set({ temporaryChatByDefault: habit });
    temporaryChatEnabled.set(before);
    page.startNew();
    return get(temporaryChatEnabled);
  };
  expect(modeFor({ force_private_sessions: true, private_sessions: false }, false, false)).toBe(
    true,
  );
  // The habit makes the wish true, but the school doesn't allow it, so the chat is kept.
  expect(modeFor({ private_sessions: false }, true, true)).toBe(false);
  // With the habit on, false still counts as a wish, because only null differs: `false !== null`
  // gives true here, and the next case gives false.
  expect(modeFor({}, true, false)).toBe(true);
  expect(modeFor({}, true, null)).toBe(false);
});

test('what the frame changes about the open chat reaches it, and nothing outlives its page', async () => {
  store('c1', 'Hello');
  await page.open('c1');
  chatTitle.set('Another title');
  chatSelectedModels.update((ids) => [...ids, 'b']);
  expect(page.session).toMatchObject({ title: 'Another title', selectedModels: ['a', 'b'] });
  // Clearing the id doesn't empty the session itself; a page that isn't embedded navigates to "/"
  // instead.
  chatId.set('');
  expect(goto).toHaveBeenCalledExactlyOnceWith('/');

  end();
  // A page still listening would answer this with a second `goto`, to the address of "c2". After
  // `end` the stores fall back to their empty values whatever is written.
  chatId.set('c2');
  chatTitle.set('Nobody reads this');
  expect([get(chatId), get(chatTitle), get(chatSelectedModels)]).toEqual(['', '', ['']]);
  expect(goto).toHaveBeenCalledOnce();
});
