import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { page as route } from '$app/state';
import { Failure } from '#api/failure.ts';
import type { SessionUser } from '#api/session.ts';
import { chatId, config, models, settings, socket, user } from '#app/stores.ts';
import { afterFirstPage, holdIdleWork } from '#base/idle.ts';
import Chat from '#chat/Chat.svelte';
import { eventOf, FakeService, FakeSocket, model, world } from '#chat/fixtures/fakeService.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import type { ChatMessage } from '#chat/types.ts';

function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('$app/navigation', () => ({ goto: vi.fn(async () => {}) }));
vi.mock('$app/state', () => {
  let url = $state.raw(new URL('http://tarnis.test/'));
  const page = {
    shallow: null,
    get url() {
      return url;
    },
    set url(next) {
      url = next;
    },
  };
  return { page };
});
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/education.ts', () => ({ getMyEducationAiAccess: async () => ({}) }));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));

let service: FakeService;
let live: FakeSocket;

beforeEach(() => {
  sessionStorage.clear();
  service = world.service = new FakeService();
  socket.set((live = new FakeSocket()) as never);
  models.set([model('a'), model('b')]);
  settings.set({});
  config.set({});
  user.set({ id: 'u1', name: 'Lin', role: 'user', access: {} } as SessionUser);
});
afterEach(() => {
  at('/');
  liveChats.clear();
});

function at(address: string) {
  Object.assign(route, { url: new URL(address, 'http://tarnis.test') });
}

/** Stores a chat in which each text answers the one before it. */
function store(id: string, ...texts: string[]) {
  const messages: Record<string, Partial<ChatMessage>> = {};
  texts.forEach((content, place) => {
    const parentId = place ? `m${place - 1}` : null;
    const childrenIds = place < texts.length - 1 ? [`m${place + 1}`] : [];
    const rest = place % 2 ? { role: 'assistant', done: true, model: 'a' } : { role: 'user' };
    messages[`m${place}`] = { id: `m${place}`, parentId, childrenIds, content, ...rest };
  });
  const history = { messages, currentId: `m${texts.length - 1}` };
  service.chats.set(id, { title: 'Triangles', models: ['a'], history } as never);
}

/** Renders the page as large as a window. */
async function show(id = '') {
  const screen = await render(Chat, { chatIdProp: id });
  screen.container.style.height = '600px';
  return screen;
}

const composer = () => document.getElementById('tn-chat-input') as HTMLTextAreaElement | null;
const composed = () => composer()?.value ?? composer()?.textContent;
const area = () => document.getElementById('tn-messages-container')!;
/** Moves the conversation as a hand on the wheel does. */
async function scrollTo(top: number) {
  area().dispatchEvent(new WheelEvent('wheel'));
  area().scrollTop = top;
  // The page hears of it with its next picture, which a busy machine draws late.
  await new Promise(requestAnimationFrame);
  await new Promise((resolve) => setTimeout(resolve, 50));
}
const distance = () => area().scrollHeight - area().scrollTop - area().clientHeight;

test('a chat that is gone offers a new one; one that is out of reach can be tried again', async () => {
  holdIdleWork(60_000);
  const gone = await show('c1');
  await expect.element(gone.getByText(/It may have been deleted/)).toBeVisible();
  await expect.element(gone.getByRole('button', { name: 'New Chat' })).toBeVisible();
  await expect.element(gone.getByRole('button', { name: 'Retry' })).not.toBeInTheDocument();
  // What waits for the first page need not wait for a composer.
  await afterFirstPage();
  await gone.unmount();

  store('c1', 'What is a root?', 'A plant part');
  service.onRead = () => {
    throw new Failure('Check your network');
  };
  const away = await show('c1');
  await expect.element(away.getByText('Check your network')).toBeVisible();
  service.onRead = () => {};
  await away.getByRole('button', { name: 'Retry' }).click();
  await expect.element(away.getByText('A plant part')).toBeVisible();
});

test('a chat that opens has the focus, unless somebody writes its name in the sidebar', async () => {
  store('c1', 'What is a root?', 'A plant part');
  const first = await show('c1');
  await expect.poll(() => document.activeElement?.id).toBe('tn-chat-input');
  await first.unmount();

  const sidebar = document.body.appendChild(document.createElement('nav'));
  onTestFinished(() => sidebar.remove());
  const name = sidebar.appendChild(document.createElement('input'));
  name.focus();
  const leave = vi.fn();
  name.addEventListener('blur', leave);
  await show('c1');
  await expect.poll(composer).toBeTruthy();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(leave).not.toHaveBeenCalled();
});

test('an edited question is another version; the first one keeps what followed', async () => {
  store('c1', 'What is a root?', 'A plant part', 'And in algebra?', 'A number');
  const screen = await show('c1');
  await screen.getByRole('button', { name: 'Edit' }).first().click();
  await userEvent.keyboard(' Of 9!');
  await screen.getByRole('button', { name: 'Send' }).click();

  await expect.element(screen.getByText('What is a root? Of 9!')).toBeVisible();
  await expect.element(screen.getByText('And in algebra?')).not.toBeInTheDocument();
  await vi.waitFor(() => expect(service.asked.at(-1)?.model).toBe('a'));

  await screen.getByRole('button', { name: 'Previous' }).click();
  await expect.element(screen.getByText('And in algebra?')).toBeVisible();
});

test('an edit that is refused or can not be saved loses no word', async () => {
  models.set([]);
  store('c1', 'What is a root?', 'A plant part');
  service.chats.get('c1')!.models = [''];
  const screen = await show('c1');
  await screen.getByRole('button', { name: 'Edit' }).first().click();
  await userEvent.keyboard(' Of 9!');
  const save = screen.getByRole('button', { name: 'Save', exact: true });
  await save.click();
  await expect
    .element(screen.getByRole('textbox', { name: 'Edit' }))
    .toHaveValue('What is a root? Of 9!');

  models.set([model('a')]);
  service.onWrite = () => {
    throw 'Offline';
  };
  await save.click();
  await expect.element(save).not.toBeInTheDocument();
  await expect.element(screen.getByText('What is a root? Of 9!')).toBeVisible();

  service.onWrite = () => {};
  const stored = () => service.chats.get('c1')!.history.messages.m0.content;
  await vi.waitFor(() => expect(stored()).toBe('What is a root? Of 9!'), 5000);
});

test('the end of an answer stays in view until the reader scrolls up, however little', async () => {
  store('c1', ...Array.from({ length: 40 }, (_, index) => `Message ${index}`));
  const screen = await show('c1');
  await expect.element(screen.getByText('Message 39')).toBeInViewport();
  const grow = async () => {
    const text = Array.from({ length: 8 }, () => 'And on it goes.').join('\n\n');
    live.receive('tarnis:conversation', eventOf('c1', 'm39', 'message', { content: text }));
    await new Promise((resolve) => setTimeout(resolve, 120));
  };
  await grow();
  await expect.poll(distance).toBeLessThan(2);

  await scrollTo(area().scrollTop - 25);
  const place = area().scrollTop;
  await grow();
  expect(area().scrollTop).toBe(place);

  await scrollTo(area().scrollHeight);
  await grow();
  await expect.poll(distance).toBeLessThan(2);
});

test('older messages come in above without moving what is being read', async () => {
  store('c1', ...Array.from({ length: 60 }, (_, index) => `Message ${index}`));
  const screen = await show('c1');
  await expect.element(screen.getByText('Message 59')).toBeInViewport();
  const row = (place: number) => document.getElementById(`message-m${place}`);
  expect(row(39)).not.toBeNull();
  expect(row(38)).toBeNull();

  await scrollTo(0);
  await vi.waitFor(() => expect(row(20)).not.toBeNull());
  await expect.element(row(39)).toBeInViewport();
});

test('an unsent message is there again, but never in place of a question from the address', async () => {
  const screen = await show();
  await vi.waitFor(() => expect(composer()).not.toBeNull());
  composer()!.focus();
  await userEvent.keyboard('Half a thought');
  await vi.waitFor(() => expect(sessionStorage.getItem('tn.draft')).toContain('Half a thought'));
  await screen.unmount();

  const again = await show();
  await vi.waitFor(() => expect(composed()).toBe('Half a thought'));
  await again.unmount();

  at('/?q=Why is the sky blue&submit=false');
  await show();
  await vi.waitFor(() => expect(composed()).toBe('Why is the sky blue'));
});

/** Stores a chat with two models' answers to one question. */
function storeTwoAnswers(id: string, currentId: string) {
  store(id, 'What is a root?', 'A plant part');
  const { history } = service.chats.get(id)!;
  const { m0: question, m1: first } = history.messages;
  Object.assign(question, { models: ['a', 'b'], childrenIds: ['m1', 'm2'] });
  history.messages.m2 = { ...first, id: 'm2', content: 'A number', model: 'b', modelIdx: 1 };
  first.modelIdx = 0;
  history.currentId = currentId;
}

test('on a phone, a chat opens on the selected answer', async () => {
  await page.viewport(390, 800);
  onTestFinished(() => page.viewport(1280, 800));
  storeTwoAnswers('c1', 'm2');
  const screen = await show('c1');
  const selectB = screen.getByRole('button', { name: 'Select Model b' });
  await expect.element(selectB).toBeInViewport({ ratio: 1 });
});

test('of several answers, the conversation goes on from the selected one', async () => {
  storeTwoAnswers('c1', 'm1');
  const screen = await show('c1');

  const selectB = screen.getByRole('button', { name: 'Select Model b' });
  await expect.element(selectB).toHaveAttribute('aria-pressed', 'false');
  await selectB.click();
  await expect.element(selectB).toHaveAttribute('aria-pressed', 'true');

  composer()!.focus();
  await userEvent.keyboard('Go on{Enter}');
  await vi.waitFor(() => expect(service.asked).toHaveLength(1));
  const sent = service.asked[0].messages as ChatMessage[];
  expect(sent.map(({ content }) => content)).toEqual(['What is a root?', 'A number', 'Go on']);
});

test('a chat inside another page goes on when only that page changes its address', async () => {
  store('c1', 'What is a root?', 'A plant part');
  store('c2', 'What is a leaf?', 'The end of a branch');
  const isOpen: string[] = [];
  onTestFinished(chatId.subscribe((id) => isOpen.push(id)));
  const screen = await render(Chat, { chatIdProp: 'c1', embedded: true });
  await expect.element(screen.getByText('A plant part')).toBeVisible();
  composer()!.focus();
  await userEvent.keyboard('Half a thought');

  const opened = vi.fn();
  service.onRead = opened;
  at('/wrongbook/w1?panel=chat');
  await screen.rerender({ embedded: true });
  expect(opened).not.toHaveBeenCalled();
  expect(composed()).toBe('Half a thought');

  await screen.rerender({ chatIdProp: 'c2' });
  await expect.element(screen.getByText('The end of a branch')).toBeVisible();
  await screen.unmount();
  expect(isOpen).toEqual(['', 'c1', 'c2', '']);
});

test('who comes back to a running answer can ask on when it has ended', async () => {
  store('c1', 'What is a root?', 'A plant part');
  const screen = await show('c1');
  await expect.element(screen.getByText('A plant part')).toBeVisible();
  composer()!.focus();
  await userEvent.keyboard('Go on{Enter}');
  await vi.waitFor(() => expect(service.asked).toHaveLength(1));
  await screen.unmount();

  const again = await show('c1');
  await again.getByRole('button', { name: 'Stop' }).click();
  await expect.element(again.getByRole('button', { name: 'Send message' })).toBeVisible();
});
