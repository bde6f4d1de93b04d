/*
 * Runs whole chat sessions against a fake service, a fake socket and a fake clock, and checks the
 * records on screen, what the service has stored and been asked, and the toasts. Every test starts
 * with new fakes; a session is opened through the helpers below, and gets its answers as socket
 * events, as streams or as one reply, depending on the socket and the settings. Time passes for a
 * session only where a test moves the clock, so delays and retries are exact. Promises that a test
 * holds back decide which of two racing steps ends first.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Failure } from '#api/failure.ts';
import { fakeStorage } from '#api/fakeService.ts';
import type { SessionUser } from '#api/session.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { config, models, settings, socket, temporaryChatEnabled, user } from '#app/stores.ts';
import { FakeClock, settle } from '#chat/fixtures/fakeClock.ts';
import {
  eventOf,
  FakeService,
  FakeSocket,
  held,
  model,
  world,
} from '#chat/fixtures/fakeService.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { deleted, deleteWithUndo } from '#components/common/deleteWithUndo.ts';
import { toast } from '#components/common/toast.ts';
import { deletionKey } from '#conversations/chatLists.ts';

/**
 * Vitest lifts `vi.mock` above the imports, so its factories can't rely on what is imported at the
 * top. They load the fixture themselves, when they are called; this function declaration is
 * hoisted and can be used there.
 */
function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
vi.mock('#api/streams.ts', async () => ({
  createCloudTextStream: (await fixture()).createCloudTextStream,
}));
// The toasts are bare spies: the tests count how often the person is told something, and with
// which words.
vi.mock('#components/common/toast.ts', () => ({
  dismissToast: vi.fn(),
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}));

let service: FakeService;
let clock: FakeClock;
let live: FakeSocket;

// The spies' calls are cleared as well, so `toHaveBeenCalledOnce` counts within one test. The new
// service goes into the shared `world` too, because the mocked modules outlive a single test.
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

const opened = new Set<ChatSession>();

// Leaving alone would not do: a left chat still follows its running tasks, and could reach into
// the next test.
afterEach(() => {
  for (const chat of opened) {
    chat.leave();
    chat.discard();
  }
  opened.clear();
});

function show(chat: ChatSession) {
  opened.add(chat);
  chat.enter();
  return chat;
}

const newChat = (selectedModels = ['a']) => show(new ChatSession({ selectedModels, clock }));

/**
 * Opens a second session on a chat that the service already has. It stands for another window,
 * another device or a reload, and shares the clock and the socket with the first.
 */
async function storedChat(id: string) {
  const chat = show(new ChatSession({ id, clock }));
  await chat.load();
  return chat;
}

/**
 * Returns with the answers still open. Their records exist already, empty, so a test can take
 * their ids and write to them. `submitPrompt` doesn't wait for the sending, hence the `settle`.
 */
async function asked(question = 'Why is the sky blue?', selectedModels = ['a']) {
  const chat = newChat(selectedModels);
  chat.submitPrompt(question);
  await settle();
  return chat;
}

/**
 * Takes the answers of all branches, in the order in which they were added. Answers of several
 * models to one question lie side by side, and `branch` would show just one of them.
 */
const answersOf = (chat: ChatSession) =>
  Object.values(chat.history.messages).filter(({ role }) => role === 'assistant');

/**
 * The event goes out over the one socket and names the chat, not the session. Where two sessions
 * have the same chat open, both receive it, whichever is passed here.
 */
const write = (chat: ChatSession, answerId: string, type: string, data?: unknown) => {
  live.receive('tarnis:conversation', eventOf(chat.id, answerId, type, data));
  return settle();
};
const piece = (content: string) => ({ choices: [{ delta: { content } }] });
/**
 * Reads `messages`, the list of the branch shown, and not the `history.messages` record, which
 * holds all branches.
 */
const roles = (chat: object) =>
  (chat as { messages: { role: string }[] }).messages.map(({ role }) => role);

test('the first turn creates the chat, keeps the places for the answers, then asks all models', async () => {
  const chat = await asked('Hi', ['a', 'b']);

  // The question is stored before there are answers. The second write lists two roles but holds
  // three records, since the answers of both models are siblings and the list follows only one.
  expect(service.writes.map(({ kind, chat }) => [kind, roles(chat)])).toEqual([
    ['create', ['user']],
    ['save', ['user', 'assistant']],
  ]);
  expect(Object.keys(service.writes[1].chat.history.messages)).toHaveLength(3);
  expect(chat.history.currentId).toBe(answersOf(chat)[1].id);
  // Title and tags are asked of the first model alone; otherwise two models would both name the
  // same chat.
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
  // The first piece shows at once, while the second waits in the queue until the clock moves. 72
  // ms are enough for its nine characters.
  expect(answersOf(chat)[0].content).toBe('Light ');
  await clock.pass(72);
  expect(answersOf(chat)[0].content).toBe('Light scatters.');
  expect(chat.running).toBe(true);

  await write(chat, id, 'chat:completion', { done: true });
  // The service's report returned another text. It replaces the answer, and what the model had
  // written moves to `originalContent`.
  expect(answersOf(chat)[0]).toMatchObject({
    content: 'Light scatters!',
    originalContent: 'Light scatters.',
    done: true,
  });
  expect(chat.running).toBe(false);
  expect(service.chats.get(chat.id)!.history.messages[id].content).toBe('Light scatters!');
});

// The first answer is complete while the second still runs, so the next question is refused. Stop
// must then send only the second's task, and end the second with the words it has.
test('with several models each answer ends by itself, and Stop reaches the others', async () => {
  const chat = await asked('Compare', ['a', 'b']);
  const [first, second] = answersOf(chat).map(({ id }) => id);
  await write(chat, second, 'chat:completion', piece('Second'));
  await write(chat, first, 'chat:completion', { content: 'First', done: true });

  expect(chat.taskIds).toEqual([`task of ${second}`]);
  expect(chat.submitPrompt('Next')).toBe(false);
  await chat.stopResponse();
  expect(service.stopped).toEqual([`task of ${second}`]);
  expect(answersOf(chat)[1]).toMatchObject({ content: 'Second', done: true });
  expect(chat.running).toBe(false);
});

// The three ways on which an answer can come: with a socket as events, without one as a stream
// that the page reads, and with streaming switched off as one reply.
test.each([
  ['as events', () => {}],
  ['as a stream', () => socket.set(null)],
  ['in one piece', () => settings.set({ params: { stream_response: false } })],
])('Stop ends an answer that comes %s, keeps what came, and is no error', async (way, prepare) => {
  prepare();
  const answer = held<object>();
  // The reply is held back, so that Stop comes before it.
  if (way === 'in one piece') service.onAsk = () => answer.promise;
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  const isWhole = way === 'in one piece';
  if (way === 'as events') await write(chat, id, 'chat:completion', piece('Half'));
  service.streams[0]?.send('Half');
  await settle();

  await chat.stopResponse();
  expect(chat.running).toBe(false);
  // What was already on its way comes too late.
  await write(chat, id, 'chat:completion', { content: 'Whole', done: true });
  // Every way is tried after the Stop, whichever the answer was using. The clock then moves on, so
  // that text left waiting in a queue would show as well.
  service.streams[0]?.send('Whole');
  answer.release({ choices: [{ message: { content: 'Whole' } }] });
  await clock.pass(1000);

  const [{ content, done, error }] = answersOf(chat);
  // A reply in one piece had brought nothing before the Stop, so its answer ends empty. The other
  // two keep "Half".
  expect({ content, done, error }).toEqual({
    content: isWhole ? '' : 'Half',
    done: true,
    error: undefined,
  });
  expect(service.chats.get(chat.id)!.history.messages[id].content).toBe(content);
  expect(toast.error).not.toHaveBeenCalled();
  expect(chat.submitPrompt('Next')).toBe(true);
});

test('an answer that was stopped here is followed when another window lets it go on', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  await write(chat, id, 'chat:completion', piece('Once'));
  await chat.stopResponse();
  await write(chat, id, 'chat:completion', piece(' too late'));
  expect(answersOf(chat)[0].content).toBe('Once');

  // This event says that the service has stopped too. Until then text for the answer is a late
  // rest and is ignored; after it, text belongs to a new run that someone else has started.
  await write(chat, id, 'chat:tasks:cancel');
  await write(chat, id, 'chat:completion', { content: 'Once upon a time', done: true });
  expect(answersOf(chat)[0].content).toBe('Once upon a time');
  // Its own window has said that it is complete.
  expect(service.reported).toEqual([]);
});

// At the time of the Stop there is no task id to send. It arrives with the reply to the question,
// and the task must be stopped then, or the service would go on writing for nobody.
test('a task that is named only after Stop is stopped, too', async () => {
  const reply = held<object>();
  service.onAsk = () => reply.promise;
  const chat = await asked();
  await chat.stopResponse();
  reply.release({ task_id: 'late' });
  await settle();
  expect(service.stopped).toEqual(['late']);
  expect(chat.running).toBe(false);
});

test('silence is told, then ends the answer; one that still comes whole is taken', async () => {
  settings.set({ params: { stream_response: false } });
  const answer = held<object>();
  service.onAsk = () => answer.promise;
  const chat = await asked();

  // After 35 seconds of silence the person has been told once and the answer still runs; after 50
  // it is given up with a warning and marked as interrupted.
  await clock.pass(35_000);
  expect(toast.info).toHaveBeenCalledOnce();
  expect(chat.running).toBe(true);
  await clock.pass(15_000);
  expect(toast.warning).toHaveBeenCalledOnce();
  expect(answersOf(chat)[0]).toMatchObject({ done: true, interrupted: true });
  expect(chat.running).toBe(false);

  // An answer given up is not one that was stopped: a late text is still taken, and finishing it
  // clears the mark.
  answer.release({ choices: [{ message: { content: 'At last' } }] });
  await settle();
  expect(answersOf(chat)[0]).toMatchObject({ content: 'At last', interrupted: undefined });
});

test('a question of the service waits for the person, however long that takes', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  const reply = vi.fn();
  const question = eventOf(chat.id, id, 'confirmation', { title: 'Search the web?' });
  live.receive('tarnis:conversation', question, reply);
  // Far longer than the 50 seconds that end a silent answer. While a question is open, the waiting
  // is the person's and doesn't count as silence.
  await clock.pass(100_000);
  // The connection was lost, and the service asks again over the new one.
  const { dialog } = chat;
  const secondReply = vi.fn();
  live.receive('tarnis:conversation', question, secondReply);
  // The repeated question keeps the dialog that is open, so nothing typed in it is lost, but the
  // reply goes to the newer callback. The older one belonged to the lost connection.
  expect(chat.dialog).toBe(dialog);
  chat.dialog!.reply(true);
  // Silence counts anew from the reply: nothing is said after 20 seconds, and the hint comes
  // within the next 30.
  await clock.pass(20_000);
  expect(reply).not.toHaveBeenCalled();
  expect(secondReply).toHaveBeenCalledExactlyOnceWith(true);
  expect(chat.running).toBe(true);
  expect(toast.info).not.toHaveBeenCalled();

  await clock.pass(30_000);
  expect(toast.info).toHaveBeenCalledOnce();

  // Asked once more, the question opens again. Text for the answer shows that the service has gone
  // on without a reply, so the dialog closes; deleting the message closes it as well.
  live.receive('tarnis:conversation', question, reply);
  await write(chat, id, 'chat:completion', piece('Without the web, '));
  expect(chat.dialog).toBeNull();

  live.receive('tarnis:conversation', question, reply);
  chat.deleteMessage(id);
  expect(chat.dialog).toBeNull();
});

test('an answer that got lost with the connection stands in its question when that comes again', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  const question = eventOf(chat.id, id, 'input', { title: 'Which grade?', value: '' });
  live.receive('tarnis:conversation', question, vi.fn());
  // No callback confirms that the reply got through. When the service repeats its question with an
  // empty value, the dialog offers what was typed before.
  chat.dialog!.reply('Grade 8');
  live.receive('tarnis:conversation', question, vi.fn());
  expect(chat.dialog?.input?.value).toBe('Grade 8');
});

test('after a lost connection the answer is taken from the service, not given up', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  const stored = service.chats.get(chat.id)!.history.messages[id];
  await write(chat, id, 'chat:completion', piece('One, '));
  // Changes the service's record directly and sends no event, as if the rest of the answer had
  // been written while the line was down.
  Object.assign(stored, { content: 'One, two, three', done: true });

  // A new connection makes the session read the chat again. It finds the answer complete, ends the
  // run and has no reason to stop a task.
  live.receive('connect');
  await settle();
  expect(answersOf(chat)[0]).toMatchObject({ content: 'One, two, three', done: true });
  expect(chat.running).toBe(false);
  expect(service.stopped).toEqual([]);
});

test('an answer that begins while the news are on their way is not given up', async () => {
  const [asking, reading] = [held(), held()];
  service.onAsk = async () => {
    await asking.promise;
    return { task_id: 'new' };
  };
  const chat = await asked();
  service.onRead = () => reading.promise;
  // This reading starts before the task has a name and ends after it got one. The service's list
  // holds no task, yet that must not be taken as a sign that the new run is over.
  const news = chat.catchUp();
  asking.release();
  await settle();
  expect(chat.taskIds).toEqual(['new']);
  reading.release();
  await news;
  expect(chat.taskIds).toEqual(['new']);
  expect(service.stopped).toEqual([]);
});

test('an answer that broke off says so, also after a reload', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  const stored = service.chats.get(chat.id)!.history.messages[id];
  await write(chat, id, 'chat:completion', piece('One, '));
  Object.assign(stored, { content: 'One, two', done: true, interrupted: true });
  live.receive('connect');
  await settle();
  const brokenOff = { content: 'One, two', done: true, interrupted: true };
  expect(answersOf(chat)[0]).toMatchObject(brokenOff);

  // A service that was struck down could not write that it ended.
  const struck = service.chats.get(chat.id)!.history.messages[id];
  // Here the service holds an answer that is not done, and lists no task for the chat. Nobody is
  // writing it any more, so it is read as broken off. With a task in the list, as below, the same
  // record is not.
  Object.assign(struck, { done: false, interrupted: undefined });
  expect(answersOf(await storedChat(chat.id))[0]).toMatchObject(brokenOff);
  service.tasks.set(chat.id, ['goes on']);
  expect(answersOf(await storedChat(chat.id))[0].interrupted).toBeFalsy();
});

// Without a stored chat no model is asked, and the reason stands in the answer itself. The
// question stays on screen, so asking again for that answer is enough to repeat the whole turn.
test('a chat that could not be created asks nobody, keeps the question, and works on Retry', async () => {
  service.onWrite = () => Promise.reject('No space left');
  const chat = await asked('Keep me');
  const [answer] = answersOf(chat);

  expect(service.asked).toEqual([]);
  expect(answer).toMatchObject({ error: { content: 'No space left' }, done: true });
  expect(toast.error).toHaveBeenCalledOnce();
  expect(chat.running).toBe(false);
  // The line may be fine again: what is missing is the answer.
  expect(chat.submitPrompt('Next')).toBe(false);
  expect(toast.error).toHaveBeenLastCalledWith(expect.stringContaining('no answer yet'));

  service.onWrite = () => {};
  await chat.regenerateResponse(answer);
  // Just one create is recorded although the first attempt had failed. The new answer stands
  // beside the failed one, so the branch again has two messages.
  expect(service.writes.filter(({ kind }) => kind === 'create')).toHaveLength(1);
  expect(service.asked).toHaveLength(1);
  expect(chat.branch.map(({ content }) => content)).toEqual(['Keep me', '']);
});

test('saves go one at a time, and an older conversation never comes last', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  await write(chat, id, 'chat:completion', { content: 'Old', done: true });

  // The first save is held open while two more edits follow. The counter proves that no second
  // write starts meanwhile; when the first ends, only the newest state is sent, and "Second" never
  // travels by itself.
  const slow = held();
  let writing = 0;
  service.onWrite = async () => {
    writing += 1;
    expect(writing).toBe(1);
    await slow.promise;
    writing -= 1;
  };
  const before = service.writes.length;
  for (const content of ['First', 'Second', 'Last']) chat.editMessage(id, { content }, false);
  await settle();
  slow.release();
  await settle();
  const texts = service.writes.slice(before).map(({ chat }) => chat.history.messages[id].content);
  expect(texts).toEqual(['First', 'Last']);
});

// The tries go on while the clock runs, but the person hears of the trouble once, not at each
// attempt. Once writing works again, the text arrives without any further action.
test('a failed save is told once and tried again until it works', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  service.onWrite = () => Promise.reject('Down');
  await write(chat, id, 'chat:completion', { content: 'Precious', done: true });
  await clock.pass(30_000);
  expect(toast.error).toHaveBeenCalledOnce();

  service.onWrite = () => {};
  await clock.pass(60_000);
  expect(service.chats.get(chat.id)!.history.messages[id].content).toBe('Precious');
});

test('the first question in a stored chat without messages stays in that chat', async () => {
  service.chats.set('empty', { title: 'Empty', models: ['a'] } as never);
  const chat = await storedChat('empty');
  chat.submitPrompt('Hello');
  await settle();
  // One save and no create: the chat has its id already, and must not be stored a second time
  // under another one.
  expect(service.writes.map(({ kind, chatId }) => [kind, chatId])).toEqual([['save', 'empty']]);
});

test('a chat whose answer is still being written is locked until its task ends', async () => {
  const first = await asked();
  const { id } = first;
  // The fake names a task after the id of its answer. The list says that the answer is still being
  // written, as after a reload in the middle of it.
  service.tasks.set(
    id,
    service.asked.map((body) => `task of ${body.id}`),
  );
  const chat = await storedChat(id);
  const [answer] = answersOf(chat);
  // The record counts as done although the chat is locked: the lock rests on the running task. The
  // event that ends the answer lifts it.
  expect(answer.done).toBe(true);
  expect(chat.submitPrompt('More')).toBe(false);
  await write(chat, answer.id, 'chat:completion', { content: 'Done', done: true });
  expect(chat.submitPrompt('More')).toBe(true);
});

test('two windows on one chat keep the questions of both', async () => {
  const first = await asked('First');
  await write(first, answersOf(first)[0].id, 'chat:completion', { content: 'One', done: true });
  const second = await storedChat(first.id);

  first.submitPrompt('Second');
  await settle();
  const { id } = answersOf(first)[1];
  service.tasks.set(first.id, [`task of ${id}`]);
  // The second session doesn't know this message yet. The event makes it read the chat, so it
  // shows the new turn and refuses a question of its own while the answer runs.
  await write(first, id, 'chat:completion', piece('Tw'));
  expect(second.branch.at(-1)!.id).toBe(id);
  expect(second.submitPrompt('Third')).toBe(false);

  service.tasks.clear();
  await write(first, id, 'chat:completion', { content: 'Two', done: true });
  // One report for each of the two answers. Both sessions received the end of the second, but only
  // the window that asked reports it.
  expect(service.reported).toHaveLength(2);
  second.submitPrompt('Third');
  await settle();
  const questions = service.chats.get(first.id)!.messages!.filter(({ role }) => role === 'user');
  expect(questions.map(({ content }) => content)).toEqual(['First', 'Second', 'Third']);

  // Deleted here, it is gone there; what did not change is not even drawn again.
  const before = first.history.messages;
  // Index 4 is "Third", after two questions with their answers. Its own answer goes with it, so
  // four messages remain in the other window.
  second.deleteMessage(second.branch[4].id);
  await settle();
  await first.catchUp();
  expect(first.branch.map(({ content }) => content)).toEqual(['First', 'One', 'Second', 'Two']);
  // Compares the record itself, not its content: reading the chat again keeps the object of a
  // message that did not change, so its row isn't drawn anew.
  expect(first.branch[0]).toBe(before[first.branch[0].id]);
});

test('two windows that ask at the same moment lose neither question', async () => {
  const first = await asked('First');
  await write(first, answersOf(first)[0].id, 'chat:completion', { content: 'One', done: true });
  const second = await storedChat(first.id);
  // Neither session knows of the other's question, and both hang theirs below "One". The stored
  // chat must end up with two branches, not with whichever save came last.
  first.submitPrompt('Here');
  second.submitPrompt('There');
  await settle();
  const ids = [first, second].map((chat) => chat.history.currentId!);
  service.tasks.set(
    first.id,
    ids.map((id) => `task of ${id}`),
  );
  for (const id of ids) await write(first, id, 'chat:completion', piece('D'));
  for (const id of ids) await write(first, id, 'chat:completion', { content: 'Done', done: true });

  const kept = Object.values(service.chats.get(first.id)!.history.messages);
  const texts = kept.map(({ content }) => content);
  expect(texts.toSorted()).toEqual(['Done', 'Done', 'First', 'Here', 'One', 'There']);
  // One message without a parent: joining the two versions has not torn the tree into separate
  // conversations.
  expect(kept.filter(({ parentId }) => !parentId)).toHaveLength(1);
});

test('what could not be saved or sent before a reload is there afterwards', async () => {
  fakeStorage('sessionStorage');
  const kept = fakeStorage('localStorage');
  const slow = held();
  // Holds back the write that creates the chat, so the draft is kept at a time when there is no id
  // to file it under. It must still be found under the id that comes later.
  service.onWrite = () => slow.promise;
  const chat = await asked('Why?');
  // Typed while the chat has no id yet.
  chat.composer.prompt = 'And then';
  chat.composer.keepDraft();
  await clock.pass(500);
  slow.release();
  await settle();

  // The edit can't reach the service and survives only in the browser's storage. A session opened
  // afterwards has to prefer it to the older stored text.
  service.onWrite = () => Promise.reject('Down');
  chat.editMessage(chat.branch[0].id, { content: 'Why not?' }, false);
  await settle();
  const reloaded = await storedChat(chat.id);
  reloaded.composer.restoreDraft();
  expect([reloaded.branch[0].content, reloaded.composer.prompt]).toEqual(['Why not?', 'And then']);

  service.onWrite = () => {};
  // The save is tried again by the clock. Once it succeeds, the copy in the storage is removed; a
  // leftover could overwrite newer text on a later visit.
  await clock.pass(5000);
  expect(service.chats.get(chat.id)!.messages![0].content).toBe('Why not?');
  expect(Object.keys(kept)).toEqual([]);
  vi.unstubAllGlobals();
});

test('a device that missed a turn joins it to its own, before it asks', async () => {
  const laptop = await asked('First');
  await write(laptop, answersOf(laptop)[0].id, 'chat:completion', { content: 'One', done: true });
  const phone = await storedChat(laptop.id);
  phone.submitPrompt('Second');
  await settle();
  // No event of it reaches the laptop.
  await phone.delivery.apply(answersOf(phone)[1].id, { content: 'Two', done: true });
  phone.editMessage(phone.branch[0].id, { content: 'First of all' }, false);
  await settle();
  expect(laptop.branch).toHaveLength(2);

  laptop.submitPrompt('Third');
  await settle();
  const everything = ['First of all', 'One', 'Second', 'Two', 'Third'];
  // The laptop has taken over the edited question and the missed turn, and "Third" stands below
  // "Two" instead of below "One". The empty text at the end is the place for the new answer.
  expect(laptop.branch.map(({ content }) => content)).toEqual([...everything, '']);
  const { messages } = service.asked.at(-1) as { messages: { content: string }[] };
  // The model gets the same messages without that empty place; the stored chat below includes it.
  expect(messages.map(({ content }) => content)).toEqual(everything);
  expect(service.chats.get(laptop.id)!.messages!.map(({ content }) => content)).toEqual([
    ...everything,
    '',
  ]);
});

test('news that a save has overtaken take nothing back', async () => {
  const chat = await asked('First');
  await write(chat, answersOf(chat)[0].id, 'chat:completion', { content: 'One', done: true });
  const slow = held();
  const { getTaskIdsByChatId } = service.jobs;
  // The news hang at the list of tasks while a question is asked and saved. What was read before
  // is then out of date, and must remove neither the question nor its running answer. The service
  // is new in every test, so nothing has to be put back.
  service.jobs.getTaskIdsByChatId = async (...given) => {
    await slow.promise;
    return getTaskIdsByChatId(...given);
  };
  chat.onOnline();
  await settle();
  chat.submitPrompt('Second');
  await settle();
  service.tasks.set(chat.id, [`task of ${chat.branch[3].id}`]);
  slow.release();
  await settle();
  expect(chat.branch.map(({ content }) => content)).toEqual(['First', 'One', 'Second', '']);
  expect(chat.running).toBe(true);
});

test('a new chat whose reply was lost is still one chat', async () => {
  // The write itself takes place and only the reply is lost. The session must take it for a
  // failure, but its next attempt may not store a second chat.
  service.onWritten = () => Promise.reject('Lost');
  const chat = await asked('Once');
  expect(answersOf(chat)[0].error).toBeTruthy();
  service.onWritten = () => {};
  await clock.pass(5000);
  expect(service.chats.size).toBe(1);
  const [stored] = service.chats.values();
  expect(stored.messages!.map(({ content }) => content)).toEqual(['Once', '']);
});

// One call of each kind fails, and the next succeeds. No time passes on the clock here, so the
// repeats have to happen within the turn itself, without an error and without asking a model
// twice.
test('of a question nothing fails when answers of the service are lost once', async () => {
  const losing = () => vi.fn().mockRejectedValueOnce(new Failure('Offline'));
  [service.onWritten, service.onReport] = [losing(), losing()];
  const chat = await asked('First');
  await write(chat, answersOf(chat)[0].id, 'chat:completion', { content: 'One', done: true });
  service.onWritten = losing();
  chat.submitPrompt('Second');
  await settle();
  expect(answersOf(chat).map(({ error }) => error)).toEqual([undefined, undefined]);
  expect(service.asked).toHaveLength(2);
  expect(service.chats.size).toBe(1);
});

test('a Stop that did not get through is sent again', async () => {
  const chat = await asked();
  const [taskId] = chat.taskIds;
  service.tasks.set(chat.id, [taskId]);
  const { stopTask } = service.jobs;
  // The Stop ends the answer on this page although the service never hears of it, and its task
  // stays in the list. Back online, the session finds a task that it has ended itself, and stops
  // it again.
  service.jobs.stopTask = () => Promise.reject(new Failure('Offline'));
  await chat.stopResponse();
  service.jobs.stopTask = stopTask;
  chat.onOnline();
  await settle();
  expect(service.stopped).toEqual([taskId]);
  expect(chat.running).toBe(false);
});

test('a question to a chat that was deleted elsewhere stays, and begins a new chat when sent anew', async () => {
  const kept = fakeStorage('localStorage');
  const chat = await asked('First');
  await write(chat, answersOf(chat)[0].id, 'chat:completion', { content: 'One', done: true });
  service.chats.delete(chat.id);
  chat.submitPrompt('Second');
  await settle();
  expect(chat.branch.at(-1)).toMatchObject({ error: { content: 'Not here' }, done: true });
  // A minute of waiting brings no chat back: a failed save must not undo a deletion made
  // elsewhere. Only the person's new attempt stores the conversation, whole and as a new chat.
  await clock.pass(60_000);
  expect(service.chats.size).toBe(0);

  await chat.regenerateResponse(chat.branch.at(-1)!);
  const [stored] = service.chats.values();
  expect(stored.messages!.map(({ content }) => content)).toEqual(['First', 'One', 'Second', '']);
  // The first question and the retry. The attempt between them reached no model.
  expect(service.asked).toHaveLength(2);
  // No later page finds anything left to send: neither of the old chat nor of one deleted here.
  expect(Object.keys(kept)).toEqual([]);
  service.onWrite = () => Promise.reject('Down');
  chat.updateChat();
  chat.editMessage(chat.branch[0].id, { content: 'Zero' }, false);
  await settle();
  // The failed save has left one entry to send later. Discarding the chat removes it, and a later
  // `updateChat` must not write it again.
  expect(Object.keys(kept)).toHaveLength(1);
  chat.discard();
  chat.updateChat();
  expect(Object.keys(kept)).toEqual([]);
  vi.unstubAllGlobals();
});

// The silence is watched only while an answer runs. Otherwise a chat left open would give a
// warning for an answer long complete.
test('a complete answer is not interrupted, however long the chat rests', async () => {
  const chat = await asked();
  await write(chat, answersOf(chat)[0].id, 'chat:completion', { content: 'Done', done: true });
  await clock.pass(120_000);
  expect(toast.warning).not.toHaveBeenCalled();
});

test('a task that was stopped here is not taken for that of another window', async () => {
  const chat = await asked();
  const tasks = chat.taskIds;
  const slow = held();
  service.tasks.set(chat.id, tasks);
  service.onRead = () => slow.promise;
  // The reading is under way when Stop comes, and the service still lists the task afterwards. An
  // unknown task would be taken for another window's and lock the chat again, so the page has to
  // remember which ones it has ended.
  const reading = chat.catchUp();
  await chat.stopResponse();
  slow.release();
  await reading;
  expect(chat.running).toBe(false);
});

test('a question in a chat that is being deleted takes the deletion back', async () => {
  const chat = await asked();
  await write(chat, answersOf(chat)[0].id, 'chat:completion', { content: 'One', done: true });
  const commit = vi.fn();
  deleteWithUndo({ key: deletionKey(chat.id), message: 'Deleted', failure: 'Failed', commit });
  // Sending takes back the deletion that waits under the chat's key. The flush then carries out
  // whatever still waits, and proves that nothing does.
  chat.submitPrompt('One more thing');
  await flushDeferredCommits();
  expect(commit).not.toHaveBeenCalled();
  expect(get(deleted).size).toBe(0);
});

test('a left stream ends, and its text is saved in its own chat', async () => {
  socket.set(null);
  const chat = await asked();
  service.streams[0].send('So far', ' so good');
  await settle();
  // The page reads this stream itself, so leaving has to abort it. The clock has not moved, and
  // yet the pieces still waiting in the queue must be in the saved text.
  chat.leave();
  await settle();
  expect(service.streams[0].aborted).toBe(true);
  const stored = service.chats.get(chat.id)!;
  expect(stored.messages!.at(-1)).toMatchObject({ content: 'So far so good', done: true });
});

test('a stream that breaks off leaves its words, and says that it is not all', async () => {
  socket.set(null);
  const chat = await asked();
  service.streams[0].send('So far');
  await settle();
  service.streams[0].breakOff();
  await settle();
  const [answer] = answersOf(chat);
  // The words stay and the answer is marked as interrupted. It is not an error, which would hide
  // that a part has arrived.
  expect(answer).toMatchObject({ content: 'So far', done: true, interrupted: true });
  expect(answer.error).toBeUndefined();
});

test('a left chat goes on with its tasks, in silence', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  chat.leave();
  // Long enough for both messages about silence, but nobody is looking at this chat. Its task is
  // still followed to the end and saved; once that is done, the session stops listening, as the
  // last event shows.
  await clock.pass(120_000);
  expect(toast.info).not.toHaveBeenCalled();
  await write(chat, id, 'chat:completion', { content: 'Done', done: true });
  expect(service.chats.get(chat.id)!.history.messages[id].content).toBe('Done');
  await write(chat, id, 'chat:completion', { content: 'Nobody listens any more' });
  expect(answersOf(chat)[0].content).toBe('Done');
});

test('a temporary chat stays here until it is saved, with its files and settings', async () => {
  temporaryChatEnabled.set(true);
  const chat = newChat();
  chat.chatParams = { temperature: 0 };
  chat.composer.files = [{ type: 'text', id: 'f1', content: 'Poem' }];
  chat.submitPrompt('x'.repeat(80));
  await settle();
  expect(chat.id).toBe('local:socket-1');
  // Nothing is written, yet the model is asked as usual, under the local id.
  expect(service.writes).toEqual([]);
  expect(service.asked[0]).toMatchObject({
    chat_id: 'local:socket-1',
    background_tasks: { follow_up_generation: true },
  });

  expect(await chat.saveTemporaryChat()).toBe(true);
  const [{ chat: stored }] = service.writes;
  expect(stored).toMatchObject({ params: { temperature: 0 }, files: [{ id: 'f1' }] });
  // 80 characters are cut to the first 50, with three dots behind them, in the stored title and on
  // screen alike.
  expect([stored.title, chat.title]).toEqual(Array(2).fill(`${'x'.repeat(50)}...`));
  // The answer on its way still knows the old name.
  const [{ id }] = answersOf(chat);
  // Saving gave the chat another id, while its running task still sends to the local one. Events
  // under the old name must reach the same answer.
  live.receive('tarnis:conversation', eventOf('local:socket-1', id, 'message', { content: 'Hi' }));
  expect(answersOf(chat)[0].content).toBe('Hi');
});

test('regenerating one of several answers asks its model alone, with an instruction that is not kept', async () => {
  const chat = await asked('Compare', ['a', 'b']);
  const [first, second] = answersOf(chat).map(({ id }) => id);
  for (const id of [first, second])
    await write(chat, id, 'chat:completion', { content: `Text of ${id}`, done: true });
  service.asked = [];

  await chat.regenerateResponse({ id: second }, 'Shorter');
  // The question had gone to two models, so only the one behind this answer is asked. For a
  // question to a single model, the present choice would count.
  expect(service.asked).toHaveLength(1);
  expect(service.asked[0]).toMatchObject({
    model: 'b',
    messages: [{ content: 'Compare' }, { content: `Text of ${second}` }, { content: 'Shorter' }],
  });
  expect(chat.branch.at(-1)).toMatchObject({ modelIdx: 1, content: '' });
  // The question, the two answers and the new one. The instruction has reached the model but is no
  // message of the chat.
  expect(Object.keys(chat.history.messages)).toHaveLength(4);
});

test('continuing adds to the same answer; without more to add, or its model, it says so', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  await write(chat, id, 'chat:completion', { content: 'Once upon', done: true });
  await chat.continueResponse();
  // The request carries the id of the existing answer and its text as the last message, so the
  // model goes on there and no second record appears.
  expect(service.asked[1]).toMatchObject({ id, messages: [{}, { content: 'Once upon' }] });
  await write(chat, id, 'chat:completion', { content: 'Once upon a time', done: true });
  expect(toast.info).not.toHaveBeenCalled();
  // This time the answer begins and ends as "Once upon a time". Nothing was added, which is the
  // case that brings the notice.
  await chat.continueResponse();
  await write(chat, id, 'chat:completion', { content: 'Once upon a time', done: true });
  expect(toast.info).toHaveBeenCalledWith('This answer is already complete');

  // The model is looked up before the record is touched. Were it the other way round, the answer
  // would stay marked as unfinished with nobody writing it.
  models.set([model('b')]);
  await chat.continueResponse();
  expect(toast.error).toHaveBeenCalledWith('Model a not found');
  expect(chat.branch.at(-1)).toMatchObject({ done: true, content: 'Once upon a time' });
});

test('a merged answer grows, can be stopped, and leaves no empty block when it fails', async () => {
  const chat = await asked();
  const [{ id }] = answersOf(chat);
  await write(chat, id, 'chat:completion', { content: 'One', done: true });

  const thought = '<details type="reasoning" done="true">\nHm\n</details>\n';
  // Not awaited, since the merge ends only with its stream. The reasoning block is cut from the
  // text before it is sent, and the line break behind it remains.
  void chat.mergeResponses(id, [`${thought}One`, 'Two']);
  await settle();
  expect(service.asked.at(-1)!.responses).toEqual(['\nOne', 'Two']);
  service.streams[0].send('\n', 'Both');
  await settle();
  expect(answersOf(chat)[0].merged).toEqual({ status: true, content: 'Both' });
  expect(chat.submitPrompt('Next')).toBe(false);
  await chat.stopResponse();
  await settle();
  expect(chat.generating).toBe(false);
  // The one error is the refusal of "Next" above; stopping a merge adds none.
  expect(toast.error).toHaveBeenCalledOnce();

  chat.change(id, { merged: undefined });
  void chat.mergeResponses(id, ['One', 'Two']);
  await settle();
  // The stream ends with an error before any text, so `merged` is taken away again instead of
  // leaving an empty block under the answer.
  service.streams[1].send({ done: true, error: 'Too long' });
  await settle();
  expect(answersOf(chat)[0].merged).toBeUndefined();
  expect(toast.error).toHaveBeenCalledWith('Too long');
  expect(chat.generating).toBe(false);
});

// Each row gives the words of the refusal, the text and what to prepare. One missing model among
// several is enough to refuse, and four pictures are one more than the limit of three set below.
test.each([
  ['Please enter a prompt', '', () => {}],
  ['Model not selected', 'Hi', (chat: ChatSession) => chat.selectModels(['a', 'gone'])],
  [
    'Oops! There are files still uploading. Please wait for the upload to complete.',
    'Hi',
    (chat: ChatSession) => (chat.composer.files = [{ type: 'file', status: 'uploading' }]),
  ],
  [
    'You can only chat with a maximum of 3 file(s) at a time.',
    'Hi',
    (chat: ChatSession) =>
      (chat.composer.files = Array.from({ length: 4 }, () => ({ type: 'image' }))),
  ],
])('refuses with "%s" and changes nothing', (reason, text, prepare) => {
  config.set({ file: { max_count: 3 } } as never);
  const chat = newChat();
  prepare(chat);
  const files = chat.composer.files;
  chat.composer.prompt = text;
  expect(chat.submitPrompt(text)).toBe(false);
  expect(toast.error).toHaveBeenCalledExactlyOnceWith(reason);
  // What was typed and attached has to stay in the composer, since the person will want to correct
  // it and send it again.
  expect([chat.composer.prompt, chat.composer.files]).toEqual([text, files]);
  expect(chat.history.currentId).toBeNull();
});

test('only files that still belong to the conversation count towards the limit', async () => {
  config.set({ file: { max_count: 2 } } as never);
  const file = (id: string) => ({ type: 'file', id });
  const chat = newChat();
  chat.composer.files = [file('f1'), file('f2')];
  chat.submitPrompt('Read these');
  await settle();
  const [{ id }] = answersOf(chat);
  await write(chat, id, 'chat:completion', { content: 'Done', done: true });

  chat.composer.files = [file('f3')];
  // Two files of the conversation and the new one make three, above the limit of two. With the
  // first question deleted, its files no longer count, and the same prompt passes.
  expect(chat.submitPrompt('And this')).toBe(false);
  chat.deleteMessage(chat.branch[0].id);
  expect(chat.submitPrompt('And this')).toBe(true);
});

test('a picture whose upload ends after it was sent is found again', async () => {
  const chat = newChat();
  const picture = {
    type: 'image',
    itemId: 'i1',
    url: 'data:image/png;base64,AA',
    status: 'uploading',
  };
  chat.composer.files = [picture];
  chat.submitPrompt('');
  await settle();
  // The composer was cleared on sending, so the file now lives in the question. The update finds
  // it by its `itemId`, and the stored message gets the final url in place of the inline data.
  chat.composer.updateFile('i1', { url: 'r1', id: 'r1', status: 'uploaded' });
  await settle();
  expect(service.chats.get(chat.id)!.messages![0].files).toEqual([
    { ...picture, url: 'r1', id: 'r1', status: 'uploaded' },
  ]);
});
