/*
 * Drives `ChatSession` without a page and checks its exchange with the service: what a first turn
 * writes and asks, and how an answer grows from socket events until it is reported and saved.
 * `asked` brings a session to the point where answers are awaited, then `write` plays the
 * service's side through the socket. Service, clock and socket are new for each test, and time
 * moves only when a test moves the clock.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { SessionUser } from '#api/session.ts';
import { config, models, settings, socket, temporaryChatEnabled, user } from '#app/stores.ts';
import { ChatSession } from '#chat/chatSession.svelte.ts';
import { FakeClock, settle } from '#chat/fixtures/fakeClock.ts';
import {
  eventOf,
  FakeService,
  FakeSocket,
  held,
  model,
  world,
} from '#chat/fixtures/fakeService.ts';
import { toast } from '#components/common/toast.ts';

function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
// Offers this one export alone; code that comes to use another from the same module needs it added
// here.
vi.mock('#api/streams.ts', async () => ({
  createCloudTextStream: (await fixture()).createCloudTextStream,
}));
vi.mock('#components/common/toast.ts', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}));

let service: FakeService;
let clock: FakeClock;
let live: FakeSocket;

beforeEach(() => {
  vi.clearAllMocks();
  service = world.service = new FakeService();
  clock = new FakeClock();
  live = new FakeSocket();
  socket.set(live as never);
  models.set([model('a'), model('b')]);
  settings.set({});
  config.set({});
  user.set({ id: 'u1', name: 'Lin', role: 'user', access: {} } as SessionUser);
  temporaryChatEnabled.set(false);
});

function newChat(selectedModels = ['a']) {
  const chat = new ChatSession({ selectedModels, clock });
  chat.enter();
  return chat;
}

async function asked(question = 'Why is the sky blue?', selectedModels = ['a']) {
  const chat = newChat(selectedModels);
  chat.submitPrompt(question);
  await settle();
  return chat;
}

/**
 * Follows the key order of the record, which the tests take for the order of the models: the
 * second answer is that of "b".
 */
const answersOf = (chat: ChatSession) =>
  Object.values(chat.history.messages).filter(({ role }) => role === 'assistant');

/**
 * Settles after each event, so a test sees its effects, except those that wait for the clock.
 */
const write = (chat: ChatSession, answerId: string, type: string, data?: unknown) => {
  live.receive('tarnis:conversation', eventOf(chat.id, answerId, type, data));
  return settle();
};
const piece = (content: string) => ({ choices: [{ delta: { content } }] });
const roles = (chat: object) =>
  (chat as { messages: { role: string }[] }).messages.map(({ role }) => role);

test('the first turn creates the chat, keeps the places for the answers, then asks all models', async () => {
  const chat = await asked('Hi', ['a', 'b']);

  // `messages` holds just the branch on screen, one question and one answer, while the history
  // saved with it holds three: the question and a place for each model's answer.
  expect(service.writes.map(({ kind, chat }) => [kind, roles(chat)])).toEqual([
    ['create', ['user']],
    ['save', ['user', 'assistant']],
  ]);
  expect(Object.keys(service.writes[1].chat.history.messages)).toHaveLength(3);
  expect(chat.history.currentId).toBe(answersOf(chat)[1].id);
  // Title and tags belong to the chat, so only the first model's request asks for them; follow-ups
  // are asked for with both.
  expect(service.asked.map(({ model, background_tasks }) => [model, background_tasks])).toEqual([
    ['a', { title_generation: true, tags_generation: true, follow_up_generation: true }],
    ['b', { follow_up_generation: true }],
  ]);
});

test('an answer grows by events, is reported and saved, and takes over what the service changed', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  service.onReport = () => ({ messages: [{ id, content: 'Light scatters!' }] });

  await write(chat, id, 'chat:completion', piece('Light '));
  await write(chat, id, 'chat:completion', piece('scatters.'));
  // The first piece shows at once, the second is held back until the clock has moved on.
  expect(answersOf(chat)[0].content).toBe('Light ');
  await clock.pass(72);
  expect(answersOf(chat)[0].content).toBe('Light scatters.');
  expect(chat.running).toBe(true);

  await write(chat, id, 'chat:completion', { done: true });
  // The service's report changed the text: its version becomes the content, and what was streamed
  // is kept in `originalContent`. The stored chat must have the changed version too.
  expect(answersOf(chat)[0]).toMatchObject({
    content: 'Light scatters!',
    originalContent: 'Light scatters.',
    done: true,
  });
  expect(chat.running).toBe(false);
  expect(service.chats.get(chat.id)!.history.messages[id].content).toBe('Light scatters!');
});
