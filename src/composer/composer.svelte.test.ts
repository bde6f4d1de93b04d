/*
 * Drives the composer in a browser with keys, pasted data and picked files, and reads the outcome
 * from the `ChatSession` behind it: the prompt, the attached files and the messages sent.
 * Conversations, jobs and inference are answered by a fake service; the other mocked modules keep
 * their own code until a test overrides a function. `beforeEach` sets the stores and makes a new
 * session, and a test changes what it needs, mostly before `open()` renders and focuses the field.
 * Input methods are played through the browser's debugging protocol, because ordinary key presses
 * don't open a composition.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { getMyEducationAiAccess } from '#api/education.ts';
import { getLibraries, searchLibraries, searchLibraryFiles } from '#api/knowledge.ts';
import { type ResourceRecord, uploadFile } from '#api/resources.ts';
import type { SessionUser } from '#api/session.ts';
import { config, models, settings, temporaryChatEnabled, user } from '#app/stores.ts';
import { FakeService, held, model, world } from '#chat/fixtures/fakeService.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { makePhoto } from '#components/common/fixtures/photo.ts';
import { toast } from '#components/common/toast.ts';
import ComposerShell from '#composer/ComposerShell.svelte';
import { loadEditor } from '#composer/loadEditor.ts';
import type MessageEditor from '#composer/rich/MessageEditor.svelte';

/**
 * The factories of `vi.mock` run before the static imports of this module are ready, so they load
 * the fixture themselves. A function declaration is hoisted and can be called that early.
 */
function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
// With `spy` a module keeps its real code and its calls are recorded. A function not overridden in
// a test therefore does its real work.
vi.mock('#api/education.ts', { spy: true });
vi.mock('#api/resources.ts', { spy: true });
vi.mock('#api/knowledge.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });
vi.mock('#composer/loadEditor.ts', { spy: true });

let session: ChatSession;

beforeEach(() => {
  // Forgets the recorded calls, which `told()` relies on, but not the implementations: a
  // `mockResolvedValue` outlasts its test.
  vi.clearAllMocks();
  sessionStorage.clear();
  // Set again for each test, because the tests about the closed school leave another answer
  // behind.
  vi.mocked(getMyEducationAiAccess).mockResolvedValue({ allowed: true });
  world.service = new FakeService();
  models.set([model('a')]);
  settings.set({});
  config.set({});
  temporaryChatEnabled.set(false);
  user.set({ role: 'user', access: { conversation: { attachments: true } } } as never);
  // Made after the stores are filled, so that it starts with model 'a' known and the right to
  // attach given.
  session = new ChatSession({ selectedModels: ['a'] });
  session.enter();
});

/**
 * The click gives the field the focus, which is also when the editor is asked for. `field` is a
 * locator that searches by role at each use, so it still fits after the plain field has given way
 * to the editor.
 */
async function open() {
  const screen = await render(ComposerShell, { session });
  const field = screen.getByRole('textbox', { name: 'Send a Message' });
  await field.click();
  return { screen, field };
}

const written = () => session.composer.prompt;
const sent = () => session.branch.filter(({ role }) => role === 'user');
/**
 * The texts of the error toasts, oldest first, as the person was told them in this test.
 */
const told = () => vi.mocked(toast.error).mock.calls.map(([text]) => text);
const names = () => session.composer.files.map(({ name }) => name);
const record = (id: string, fields = {}) => ({ id, ...fields }) as ResourceRecord;

/**
 * Sends a paste made by hand, with text, files or both. `dispatchEvent` runs the listeners before
 * it returns, so what they do without waiting can be checked on the next line.
 */
function paste(field: { element(): Element }, text: string, ...files: File[]) {
  const clipboardData = new DataTransfer();
  if (text) clipboardData.setData('text/plain', text);
  for (const file of files) clipboardData.items.add(file);
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  field.element().dispatchEvent(event);
}

/**
 * Opens or changes a composition, as an input method does while a word is being typed: the text is
 * in the field but not settled, with the cursor at its end. `Input.insertText` settles it.
 */
const compose = (text: string) =>
  cdp().send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });

// Once the editor has loaded, later composers begin with it: these two come first.
test('where the editor can not be loaded, the plain field sends as well', async () => {
  vi.mocked(loadEditor).mockRejectedValue(new Error('Offline'));
  const { field } = await open();
  // Shift+Enter breaks the line and the bare Enter sends, so 'a', a break and '- b' arrive as one
  // message.
  await userEvent.keyboard('a{Shift>}{Enter}{/Shift}- b{Enter}');
  expect(sent().map(({ content }) => content)).toEqual(['a\n- b']);
  expect(field.element()).toBeInstanceOf(HTMLTextAreaElement);
  // `clearAllMocks` would leave the rejection in force, so it is taken back here.
  vi.mocked(loadEditor).mockReset();
});

test('the editor takes over between two keys, never within a word, and where somebody writes', async () => {
  const load = held<typeof MessageEditor>();
  // Asked for with the focus, and again with the first letter.
  vi.mocked(loadEditor).mockReturnValue(load.promise);
  const { field } = await open();
  // ArrowLeft puts the cursor before 'z'. The word is then composed in the middle of the text,
  // where a lost cursor would show.
  await userEvent.keyboard('- a{Shift>}{Enter}{/Shift}z{ArrowLeft}');
  await compose('ni');
  // A busy page hears of it late.
  await expect.element(field).toHaveValue('- a\nniz');
  // The editor is ready now, but the composition is open: swapping the field would tear the word
  // apart. The pause gives a wrong swap time to happen.
  load.release((await import('#composer/rich/MessageEditor.svelte')).default);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(field.element()).toBeInstanceOf(HTMLTextAreaElement);

  // Settling the word ends the composition, and only then does the editable element take over.
  await cdp().send('Input.insertText', { text: '你' });
  await expect.element(field).toHaveAttribute('contenteditable', 'true');
  // Must land between the new character and 'z', which proves that focus and cursor came along
  // into the editor.
  await userEvent.keyboard('b');
  await expect.poll(written).toBe('- a\n你bz');
});

test('"#" and "@" bring knowledge and a model along by keyboard; other such words are words', async () => {
  const page = (...items: object[]) => ({ items, total: items.length }) as never;
  // Finds the library when its name contains the query. An empty query matches too, since each
  // string contains the empty one; '没有这个' finds nothing.
  vi.mocked(searchLibraries).mockImplementation(async (_token, query) =>
    '二次函数'.includes(query ?? '') ? page({ id: 'k1', name: '二次函数专题' }) : page(),
  );
  vi.mocked(searchLibraryFiles).mockResolvedValue(page());
  models.set([model('a'), model('b')]);
  const { screen, field } = await open();
  await userEvent.keyboard('参考#二次');
  await expect.element(screen.getByRole('option', { name: '二次函数专题' })).toBeVisible();
  // With the list open, Enter chooses instead of sending. The '#' and the query leave the text,
  // and the library becomes an entry among the files.
  await userEvent.keyboard('{Enter}');
  await expect.poll(written).toBe('参考');
  expect(session.composer.files).toMatchObject([{ id: 'k1', type: 'collection' }]);

  await userEvent.keyboard('@');
  await expect.element(screen.getByRole('option')).toHaveLength(2);
  // The first of the two models is marked to begin with, so one ArrowDown reaches 'b', and Tab
  // chooses as Enter does.
  await userEvent.keyboard('{ArrowDown}{Tab}');
  expect(session.composer.atSelectedModel?.id).toBe('b');
  // An '@' inside an address and a '#' closed by another one must not open the list.
  await userEvent.keyboard('，写信给 lin@a.example，#错题#');
  expect(field.element().querySelector('.tn-trigger')).toBeNull();
  await userEvent.keyboard('问 #');
  await expect.element(screen.getByRole('option')).toBeVisible();
  await userEvent.keyboard('没有这个');
  // Until it is known that there is nothing to choose, Enter waits.
  await expect
    .poll(async () => {
      // Pressed anew at each poll, as an Enter that comes while the search is running sends
      // nothing. Expecting a single message also shows that the earlier Enters sent none.
      await userEvent.keyboard('{Enter}');
      return sent().map(({ content }) => content);
    })
    .toEqual(['参考，写信给 lin@a.example，#错题#问 #没有这个']);
});

test('Enter sends the lines as they were written, and nothing when there is nothing', async () => {
  const { field } = await open();
  // Nothing is written yet, so this must send nothing; the single message expected below would
  // otherwise have company.
  await userEvent.keyboard('{Enter}');
  await expect.poll(written).toBe('');
  // Two breaks in a row leave an empty line, which must survive the way through the editor.
  await userEvent.keyboard('a{Shift>}{Enter}{Enter}{/Shift}b{Enter}');
  expect(sent().map(({ content }) => content)).toEqual(['a\n\nb']);
  await expect.poll(written).toBe('');
  await expect.element(field).toHaveFocus();
});

test('whoever wants Ctrl+Enter to send gets a line break from Enter', async () => {
  settings.set({ ctrlEnterToSend: true });
  await open();
  await userEvent.keyboard('a{Enter}b{Control>}{Enter}{/Control}');
  expect(sent().map(({ content }) => content)).toEqual(['a\nb']);
});

test('the keys that write a Chinese word neither send nor stop anything', async () => {
  await open();
  // The run started next gives Escape something to stop. While the word is being composed the key
  // belongs to the input method, so `stopResponse` stays untouched.
  const stop = vi.spyOn(session, 'stopResponse');
  session.runs.start('answer', []);
  await compose('ni hao');
  await userEvent.keyboard('{Escape}');
  expect(stop).not.toHaveBeenCalled();
  // Without a run under way, nothing but the open composition can hold back the Enter that
  // follows.
  session.runs.end(session.runs.all[0], 'done');

  await compose('ni hao');
  // Browsers report key code 229 for a key that the input method is handling. This Enter confirms
  // the word and must not send it.
  const press = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 };
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press });
  expect(sent()).toEqual([]);
  await cdp().send('Input.insertText', { text: '你好' });
  await expect.poll(written).toBe('你好');
  await userEvent.keyboard('{Enter}');
  expect(sent()[0].content).toBe('你好');
});

test('Escape stops the answer; with none on its way it clears the filters', async () => {
  await open();
  const stop = vi.spyOn(session, 'stopResponse');
  // The spy calls through, so the first Escape really ends the run and leaves the filters alone.
  // The second finds no run and clears them.
  session.composer.selectedFilterIds = ['web'];
  session.runs.start('answer', []);
  await userEvent.keyboard('{Escape}');
  expect(stop).toHaveBeenCalledOnce();
  expect(session.composer.selectedFilterIds).toEqual(['web']);
  await userEvent.keyboard('{Escape}');
  expect(session.composer.selectedFilterIds).toEqual([]);
});

// 1000 characters stay text and 1001 become a file, but only if the setting is on and the person
// may attach; otherwise the long text stays text too.
test.each([
  [1000, true, true, false],
  [1001, true, true, true],
  [1001, false, true, false],
  [1001, true, false, false],
])('%i pasted characters (as files: %s, may attach: %s) become a file: %s', async (...given) => {
  const [length, largeTextAsFile, attachments, becomesFile] = given;
  settings.set({ largeTextAsFile });
  user.set({ role: 'user', access: { conversation: { attachments } } } as unknown as SessionUser);
  vi.mocked(uploadFile).mockResolvedValue(record('r1'));
  const { field } = await open();
  paste(field, '字'.repeat(length));
  // No waiting is needed: `attachText` adds its entry before the upload is awaited. The digits in
  // the name are the time of pasting.
  if (becomesFile) expect(names()).toEqual([expect.stringMatching(/^Pasted_Text_\d+\.txt$/)]);
  else expect(names()).toEqual([]);
});

test('files that can not come along are refused, and a failed upload gives its place back', async () => {
  config.set({
    file: { max_count: 2, max_size: 1, media_processing: {}, image_compression: {} },
  });
  const { screen, field } = await open();
  const uploads = [held<ResourceRecord>(), held<ResourceRecord>()];
  // Handed out in order of the calls: 'a.txt' gets the first promise and 'b.txt' the second. The
  // files refused before them never reach `uploadFile` and use none up.
  for (const { promise } of uploads) vi.mocked(uploadFile).mockReturnValueOnce(promise);
  const pick = (...files: File[]) => userEvent.upload(screen.getByLabelText('Upload Files'), files);
  const notes = (name: string) => new File(['a² + b²'], name);

  await pick(new File([], 'empty.txt'));
  // Three files exceed the limit of two, so the batch is refused whole instead of keeping the
  // first two.
  await pick(notes('a.txt'), notes('b.txt'), notes('c.txt'));
  expect(told()).toEqual([expect.stringMatching(/empty/), expect.stringMatching(/maximum of 2/)]);
  expect(names()).toEqual([]);

  await pick(notes('a.txt'), notes('b.txt'));
  await expect.poll(names).toEqual(['a.txt', 'b.txt']);
  await field.fill('Compare them');
  // Both uploads are still open, so the message is held back and its text stays for the Enter
  // further down.
  await userEvent.keyboard('{Enter}');
  expect(told().at(-1)).toMatch(/still uploading/);

  // The entry is still in the composer, so the failure removes it and shows its reason; 'b.txt'
  // moves up to index 0.
  uploads[0].refuse('Unreadable');
  await expect.poll(names).toEqual(['b.txt']);
  expect(told().at(-1)).toBe('Unreadable');
  // `upload` takes the content type out of `meta` and uses the id as `url` as well.
  const stored = { meta: { content_type: 'text/plain' }, data: { content: 'a² + b²' } };
  uploads[1].release(record('r2', stored));
  await expect.poll(() => session.composer.files[0].id).toBe('r2');
  await userEvent.keyboard('{Enter}');
  expect(sent()[0].files).toMatchObject([{ id: 'r2', url: 'r2', content_type: 'text/plain' }]);
  // The text of a book would travel with every save of the chat.
  expect(JSON.stringify(sent())).not.toContain('a² + b²');
});

test('a photo can be sent before it is uploaded; its message learns the address later', async () => {
  const upload = held<ResourceRecord>();
  vi.mocked(uploadFile).mockReturnValueOnce(upload.promise);
  const { screen, field } = await open();
  paste(field, '', await makePhoto('photo.jpg'));
  // Cancelling declines the change to the picture, not the picture itself: it goes on to its
  // upload.
  await screen.getByText('Cancel').click();
  await expect.element(screen.getByText('Uploading image...')).toBeInTheDocument();
  await screen.getByRole('button', { name: 'Send message' }).click();

  const file = () => sent()[0].files![0];
  // Until the upload ends, the message carries the picture itself as a data URL.
  expect(file().url).toMatch(/^data:image\/jpeg/);
  // The entry has left the composer for a sent message. `updateFile` still finds it by its
  // `itemId` and puts the id in place of the data.
  upload.release(record('r1'));
  await expect.poll(file).toMatchObject({ id: 'r1', url: 'r1', status: 'uploaded' });
});

test('a question waits for its photos; those that wait when the page is left come as they are', async () => {
  const { screen, field } = await open();
  await field.fill('Solve these');
  paste(field, '', await makePhoto('1.jpg'), await makePhoto('2.jpg'));
  // No photo is among the files yet, but `batches` went up with the paste, and that alone keeps
  // the question from going without them.
  expect(session.submitPrompt(written())).toBe(false);
  expect(told()).toEqual([expect.stringMatching(/still uploading/)]);

  await expect.element(screen.getByRole('application')).toBeVisible();
  // Leaves while the first photo is open for editing and the second waits in the queue. The
  // session outlives the component, so both still arrive, in order and unedited.
  await screen.unmount();
  await expect.poll(names).toEqual(['1.jpg', '2.jpg']);
  expect(session.submitPrompt(written())).toBe(true);
});

test('nothing of a temporary chat is uploaded', async () => {
  temporaryChatEnabled.set(true);
  const { field } = await open();
  // The text is read here in the browser and becomes the `content` of the entry, which counts as
  // 'uploaded' although `uploadFile` was never called.
  paste(field, '', new File(['a² + b² = c²'], 'notes.md'));
  await expect
    .poll(() => session.composer.files)
    .toMatchObject([{ type: 'text', content: 'a² + b² = c²', status: 'uploaded' }]);
  expect(uploadFile).not.toHaveBeenCalled();
});

test('models without files, and people without the right, keep none', async () => {
  session.composer.files = [{ type: 'collection', id: 'k1' }];
  const { screen } = await open();
  // Opening alone must not drop files that the model can take.
  expect(session.composer.files).toHaveLength(1);
  // Changed while the composer is open: it has to follow the models and empty the files by itself,
  // with no click or key.
  models.set([model('a', { meta: { capabilities: { file_upload: false } } })]);
  await expect.poll(() => session.composer.files).toEqual([]);
  await screen.getByRole('button', { name: 'Add files and tools' }).click();
  await expect.element(screen.getByText('Model(s) do not support file upload')).toBeVisible();
});

test('a knowledge base comes along once, and the menu gives the cursor back', async () => {
  // The second page is empty, so a menu that reads on comes to an end.
  vi.mocked(getLibraries).mockImplementation(async (_token, page) =>
    page === 1
      ? { items: [{ id: 'k1', name: 'Physics' } as never], total: 1 }
      : { items: [], total: 1 },
  );
  const { screen, field } = await open();
  const choose = async () => {
    await screen.getByRole('button', { name: 'Add files and tools' }).click();
    const entry = screen.getByRole('menuitem', { name: 'Attach Knowledge' });
    // `query()` looks once and gives null where there is no such entry; the step is then skipped.
    if (entry.query()) await entry.click();
    await screen.getByRole('menuitem', { name: 'Physics' }).click();
  };
  await choose();
  await expect.element(field).toHaveFocus();
  await choose();
  // Matching an array also compares its length, so a second 'k1' would fail here.
  expect(session.composer.files).toMatchObject([
    { id: 'k1', type: 'collection', status: 'processed' },
  ]);
  // A library that is already attached adds nothing, and the menu stays open instead of closing as
  // after a real choice.
  await expect.element(screen.getByRole('menuitem', { name: 'Physics' })).toBeVisible();
});

test('a text from elsewhere asks for its blanks, and is complete only when they are filled', async () => {
  const { screen } = await open();
  const done = vi.fn();
  // Not awaited, because the dialog it opens is answered by the next lines.
  void screen.component.setText('Explain {{topic}} in {{count | number:default=3}} steps', done);
  await screen.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling keeps the text with its blanks as written, and `done` isn't told, since the text
  // isn't complete.
  await expect.poll(written).toBe('Explain {{topic}} in {{count | number:default=3}} steps');
  expect(done).not.toHaveBeenCalled();

  void screen.component.setText('Explain {{topic}} in {{count | number:default=3}} steps', done);
  // Only the topic is filled in; the count takes its default of 3.
  await screen.getByLabelText('Topic').fill('tides');
  await userEvent.keyboard('{Enter}');
  await expect.poll(written).toBe('Explain tides in 3 steps');
  await expect.poll(() => done.mock.calls).toEqual([['Explain tides in 3 steps']]);
});

test('texts that come before the composer has loaded: the last one stands', async () => {
  const screen = await render(ComposerShell, { session });
  // Called straight after rendering, without a click or a wait, so both texts can arrive before
  // there is a field to hold them.
  void screen.component.setText('first');
  void screen.component.setText('second {{blank}}', undefined, { processVariables: false });
  await expect.poll(written).toBe('second {{blank}}');
  // Typing replaces the blank: it was selected and the field had the focus, though nobody clicked.
  // `processVariables: false` had left it in the text without asking.
  await userEvent.keyboard('word');
  await expect.poll(written).toBe('second word');
});

test.each([
  ['graduated', 'You have left the school.'],
  ['time_based', 'It opens tomorrow at 7:30 AM.'],
])('the school says why it is closed, as long as it is: %s', async (reason, message) => {
  vi.mocked(getMyEducationAiAccess).mockResolvedValue({ allowed: false, reason, message });
  const { screen } = await open();
  await expect.element(screen.getByRole('alert')).toHaveTextContent(message);
  vi.mocked(getMyEducationAiAccess).mockResolvedValue({ allowed: true });
  // Coming back to the page asks for the access again; the new answer set above only takes effect
  // through this event.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();
});
