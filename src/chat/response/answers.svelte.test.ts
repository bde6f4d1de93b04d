/*
 * Renders one answer in a browser and acts on it as a reader would: editing it, saving a code
 * block, copying it whole or by selection. `beforeEach` builds a new fake service and session,
 * `show` puts a question and the answer under test into that session's history, and `content`
 * reads the last message back. So the tests can compare what stands on the page with what the
 * session has kept.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { config, models, settings, user } from '#app/stores.ts';
import Answer from '#chat/fixtures/Answer.svelte';
import { FakeService, model, world } from '#chat/fixtures/fakeService.ts';
import { wasEditing } from '#chat/messages/MessageEditor.svelte';
import { buildHistoryFromMessages } from '#chat/record/messageTree.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import type { ChatMessage } from '#chat/types.ts';
import { copyToClipboard } from '#components/common/clipboard.ts';
import { toast } from '#components/common/toast.ts';

/**
 * `vi.mock` is lifted above the imports, so its factories can't rely on the names imported there
 * and load the fixture when they run.
 */
function fixture() {
  return import('#chat/fixtures/fakeService.ts');
}
vi.mock('#api/conversations.ts', async () => (await fixture()).fakeModule('conversations'));
vi.mock('#api/jobs.ts', async () => (await fixture()).fakeModule('jobs'));
vi.mock('#api/inference.ts', async () => (await fixture()).fakeModule('inference'));
vi.mock('#components/common/clipboard.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

let session: ChatSession;

beforeEach(() => {
  // The spies outlive a test; with old calls left in them, `toHaveBeenCalledWith` could pass on
  // what an earlier test did.
  vi.clearAllMocks();
  vi.mocked(copyToClipboard).mockResolvedValue(true);
  world.service = new FakeService();
  models.set([model('a')]);
  settings.set({});
  config.set({});
  user.set({ role: 'user', access: {} } as never);
  session = new ChatSession({ id: 'local:chat', selectedModels: ['a'] });
  session.enter();
});

/**
 * `answer` is spread last, so a row may turn `done: true` into false for an answer that is still
 * coming.
 */
function show(answer: Partial<ChatMessage>) {
  session.history = buildHistoryFromMessages([
    { role: 'user', content: 'Why?', models: ['a'] },
    { role: 'assistant', model: 'a', done: true, ...answer },
  ]);
  return render(Answer, { session });
}
const content = () => session.branch.at(-1)!.content;

const thought =
  '<details type="reasoning" done="true">\n<summary>Thought</summary>\nHm\n</details>\n';
/**
 * 30 times 7 characters come before the word and 60 times 5 after it, so the edit lies 210
 * characters in, far from either end.
 */
const long = (word: string) => `${'Begin. '.repeat(30)}${word}${' End.'.repeat(60)}`;

test('an edit in the middle of a long answer shows, and what the model thought stays', async () => {
  const screen = await show({ content: thought + long('wrong') });
  await screen.getByRole('button', { name: 'Edit' }).click();
  const field = screen.getByRole('textbox', { name: 'Edit response' });
  const text = (field.element() as HTMLTextAreaElement).value;
  expect(text).not.toContain('Hm');
  await field.fill(text.replace('wrong', 'right'));
  await userEvent.keyboard('{Control>}{Enter}{/Control}');

  await expect.element(screen.getByText(/right/)).toBeVisible();
  // The field held no reasoning, so this equality shows that saving put the block back in front,
  // sign for sign.
  expect(content()).toBe(thought + long('right'));
});

test('an edit that is refused keeps the typed text', async () => {
  const screen = await show({ content: 'Because.' });
  await screen.getByRole('button', { name: 'Edit' }).click();
  const field = screen.getByRole('textbox', { name: 'Edit response' });
  await field.fill('My own words');
  // Taken away only once the editor is open, so that the refusal comes at saving.
  session.selectModels(['']);
  await screen.getByRole('button', { name: 'Save', exact: true }).click();

  expect(toast.error).toHaveBeenCalledWith('Model not selected');
  await expect.element(field).toHaveValue('My own words');
  expect(content()).toBe('Because.');
});

test('an edit that was left in the middle is found again', async () => {
  const screen = await show({ content: 'Because.' });
  await screen.getByRole('button', { name: 'Edit' }).click();
  await screen.getByRole('textbox', { name: 'Edit response' }).fill('Half a thou');
  await screen.unmount();

  const again = await render(Answer, { session });
  const field = again.getByRole('textbox', { name: 'Edit response' });
  await expect.element(field).toHaveValue('Half a thou');
  await again.getByRole('button', { name: 'Cancel' }).click();
  expect(wasEditing(session.history.currentId!)).toBe(false);
});

test('saving the second of two equal code blocks changes that one', async () => {
  const block = '```js\njs()\n```';
  // The same block stands three times, once inside a fold. The last is edited, and the fold's copy
  // must not upset the count by which `replaceCode` finds it.
  const folded = `<details>\n<summary>Draft</summary>\n\n${block}\n\n</details>`;
  const screen = await show({ content: `${folded}\n\n${block}\n\nthen\n\n${block}\n\nend` });
  await screen.getByText('js()').last().click();
  await expect.element(screen.getByRole('textbox')).toHaveFocus();
  // `$&` would mean the matched text if it reached `String.replace` as a replacement; it has to
  // arrive as two plain signs.
  await userEvent.keyboard('{Control>}a{/Control}$&');
  await screen.getByRole('button', { name: 'Save' }).last().click();

  expect(content()).toBe(`${folded}\n\n${block}\n\nthen\n\n\`\`\`js\n$&\n\`\`\`\n\nend`);
});

// Title, answer, what must show, what must not. Rows that don't mention `done` are finished
// answers, as `show` fills it in.
test.each<[string, Partial<ChatMessage>, string[], string[]]>([
  ['nothing has come', { done: false, content: '' }, ['Thinking...'], ['Regenerate']],
  [
    'it is looking things up',
    { done: false, content: '', statusHistory: [{ description: 'Reading' }] },
    ['Reading'],
    ['Thinking...'],
  ],
  ['words are coming', { done: false, content: 'Bec' }, ['Bec'], ['Thinking...', 'Regenerate']],
  [
    'it was stopped before a word',
    { content: '' },
    ['No answer arrived. Try again.', 'Regenerate'],
    ['Thinking...'],
  ],
  [
    'it failed halfway',
    { content: 'Bec', error: { content: 'Quota' } },
    ['Bec', 'Quota', 'Retry'],
    [],
  ],
  ['its text is the error', { content: 'Quota', error: true }, ['Quota', 'Change model'], []],
  [
    'it was interrupted',
    { content: 'Bec', interrupted: true },
    ['Bec', 'partial answer kept'],
    ['Retry'],
  ],
  [
    'it was interrupted before a word',
    { content: '', interrupted: true },
    ['No answer arrived. Try again.'],
    ['partial answer kept'],
  ],
])('when %s', async (_, answer, shown, absent) => {
  const screen = await show(answer);
  for (const text of shown) await expect.element(find(screen, text)).toBeInTheDocument();
  // These are looked up once, without waiting. That proves something only because the texts above
  // have appeared by then.
  for (const text of absent) expect(find(screen, text).elements()).toEqual([]);
});
/**
 * Names of buttons are looked up by role, so the same word in the answer's text doesn't count.
 */
const find = (screen: Awaited<ReturnType<typeof show>>, text: string) =>
  ['Regenerate', 'Retry', 'Change model'].includes(text)
    ? screen.getByRole('button', { name: text }).first()
    : screen.getByText(new RegExp(text)).first();

test('the answer is copied with its folded solutions, without what the model thought', async () => {
  const quiz = '1+1?\n\n<details>\n<summary>Solution</summary>\n\n2\n\n</details>';
  const screen = await show({ content: thought + quiz });
  await screen.getByRole('button', { name: 'Copy' }).last().click();

  expect(copyToClipboard).toHaveBeenCalledWith(quiz, null, false);
  await expect.element(screen.getByText('Copied')).toBeInTheDocument();
});

const written = `3072[1] 所，见[^1]，3×10<sup>−8</sup> 米，F<sub>浮</sub>，a<sub>n+1</sub>。$x^9$

\`\`\`py
if a:
    b()

c()
\`\`\`

| 甲 | 乙 |
|---|---|
| 子 | $z$ |

1. 先
2. 后
   - 细
   - 节`;

/** Selects from one word to another, as a pointer does, and copies. */
function copyPassage(from: string, to: string) {
  const answer = document.querySelector('#response-content-container')!;
  const texts = document.createTreeWalker(answer, NodeFilter.SHOW_TEXT);
  const find = (word: string) => {
    while (texts.nextNode())
      if (texts.currentNode.nodeValue!.includes(word)) return texts.currentNode as Text;
    throw new Error(`${word} is not on the page`);
  };
  const start = find(from);
  // Begins again at the top, since `to` may stand in the same text node as `from`, as with 甲 to 甲
  // for one cell.
  texts.currentNode = answer;
  const end = find(to);
  // The end lies behind the word: "c" ends the selection within `c()`, which is why the expected
  // code stops at "c".
  const last = end.data.indexOf(to) + to.length;
  getSelection()!.setBaseAndExtent(start, start.data.indexOf(from), end, last);
  // A made-up event carries no data of its own, and it must bubble to reach a handler on an outer
  // element.
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true });
  start.parentElement!.dispatchEvent(event);
  // Comment nodes that Svelte leaves in the page would break patterns tied to both ends, such as
  // `/^甲$/`.
  const html = event.clipboardData!.getData('text/html').replace(/<!--.*?-->/g, '');
  return { text: event.clipboardData!.getData('text/plain'), html };
}

// One cell comes without its table, because `copySelectedPassage` stops climbing at a `td`, `th`
// or `li`. A formula comes whole even when only x to 9 was selected. In plain text −8 becomes ⁻⁸,
// 浮 stands bare because `WORDS` takes a Han character, and n+1 fits neither and keeps its tags.
test.each([
  ['all of a code block', 'if', 'c', 'if a:\n    b()\n\nc', /^<pre.*<\/pre>$/s],
  ['lines of code that are set in', '    b', 'c', '    b()\n\nc', /^<pre/],
  ['a table', '甲', 'z', '甲\t乙\n子\t$z$', /^<table.*border-collapse: collapse/],
  ['one cell', '甲', '甲', '甲', /^甲$/],
  ['a list', '先', '后', '先\n后', /^<ol[^>]*><li[^>]*>先/],
  ['a list within one', '细', '节', '细\n节', /^<ul[^>]*><li>细/],
  [
    'sources, notes and figures',
    '3072',
    '。',
    '3072[1] 所，见[^1]，3×10⁻⁸ 米，F浮，a<sub>n+1</sub>。',
    /10<sup>.*8<\/sup> 米/,
  ],
  ['a part of a formula', 'x', '9', '$x^9$', /^\$x\^9\$$/],
  ['the end of a code block and the beginning of a table', 'c', '甲', 'c()\n甲', /c\(\).*<th/s],
])('a selection of %s is copied as it reads', async (_, from, to, text, html) => {
  const source = {
    source: { name: 'A' },
    document: ['a'],
    metadata: [{ source: 'A' }],
    distances: [],
  };
  const screen = await show({ content: written, sources: [source] });
  // Waits until the formula is drawn. On the page it reads x9, while the copy must give `$x^9$`.
  await expect.element(screen.getByRole('math').first()).toHaveTextContent('x9');
  expect(copyPassage(from, to)).toEqual({ text, html: expect.stringMatching(html) });
});

test('what is selected in an editor is left to it', async () => {
  const screen = await show({ content: '```js\nrun()\n```' });
  await screen.getByText('run()').click();
  await expect.element(screen.getByRole('textbox')).toHaveFocus();
  // `copySelection` returns before it writes anything when the target is inside a field, so the
  // event's data stays empty.
  expect(copyPassage('run', ')').html).toBe('');
});
