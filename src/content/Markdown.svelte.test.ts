/*
 * Renders Markdown in a real browser and looks at what the reader ends up with. Several tests play
 * an answer that is still being written: the same component is rendered again with longer content
 * and `done: false`, then with `done: true`. Others check what is left of foreign HTML, how long
 * texts are shown in part and whole on paper, and how code blocks are edited. Long texts matter
 * here because parts out of view are not in the document.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { settings } from '#app/stores.ts';
import Markdown from '#content/Markdown.svelte';
import MarkdownHtml from '#content/MarkdownHtml.svelte';
import { loadMathRenderer } from '#content/math/mathRenderer.ts';
import { samples } from '#gallery/contentSamples.ts';

/**
 * Numbered words, "word0 word1 …", to make a text of a chosen length.
 */
const words = (count: number) => Array.from({ length: count }, (_, at) => `word${at}`).join(' ');

test('a selection in a finished paragraph lives through the words that follow, and the end', async () => {
  const start = 'First **paragraph** with `code`.\n\nSecond';
  const screen = await render(Markdown, { content: start, done: false });
  await screen.rerender({ content: `${start} paragraph`, done: false });
  const paragraph = screen.container.querySelector('p')!;
  getSelection()!.selectAllChildren(paragraph);
  const selected = getSelection()!.toString();

  // Each ending takes the place of the one before: more words, then a list, then a list with 900
  // words after it.
  for (const end of [' goes on', ' goes on\n\n- and', ` goes on\n\n- and on\n\n${words(900)}`])
    await screen.rerender({ content: `${start} paragraph${end}`, done: false });
  await screen.rerender({ content: `${start} paragraph goes on.`, done: true });

  expect(selected).toContain('First paragraph with');
  expect(getSelection()!.toString()).toBe(selected);
  // It must be the very same element, since a paragraph that is replaced takes the selection with
  // it.
  expect(screen.container.querySelector('p')).toBe(paragraph);
});

test('an answer that ends out of view keeps its height', async () => {
  const start = `${words(1500)}\n\nThe end`;
  const screen = await render(Markdown, { content: start, done: false });
  await expect.element(screen.getByText('The end')).toBeInTheDocument();
  await new Promise((resolve) => setTimeout(resolve, 300));
  const content = start + '\n\nComes late.'.repeat(60);
  await screen.rerender({ content, done: false });
  // Measured while still writing, with the late paragraphs already in.
  const { scrollHeight } = screen.container;

  await screen.rerender({ content, done: true });
  // Once done, this part is out of view and leaves the document, yet the height below must not
  // change, or the page would jump.
  await expect.element(screen.getByText('The end')).not.toBeInTheDocument();
  expect(screen.container.scrollHeight).toBe(scrollHeight);
});

test('what the reader opened stays open while the answer goes on', async () => {
  // `done` goes into the attribute unescaped. The value `true" duration="3` therefore closes the
  // quote and adds a second attribute, giving `done="true" duration="3"`.
  const text = (done: string, rest: string) =>
    `<details type="reasoning" done="${done}">\n<summary>Thinking...</summary>\nLet me see\n</details>\n` +
    `<details>\n<summary>More</summary>\n\nFolded\n</details>\n\n${rest}`;
  const screen = await render(Markdown, { content: text('false', ''), done: false });
  await screen.getByRole('button', { name: /Thinking/ }).click();
  await screen.getByText('More').click();

  await screen.rerender({ content: text('true" duration="3', 'The answer'), done: false });
  await screen.rerender({ content: text('true" duration="3', 'The answer is here.'), done: true });

  // Both folds were opened by hand before the rest arrived. The first also got a new title in the
  // meantime, which must not close it.
  await expect.element(screen.getByText('Let me see')).toBeVisible();
  await expect.element(screen.getByText('Folded')).toBeVisible();
  await expect.element(screen.getByText('Thought for 3 seconds')).toBeVisible();
});

test('text of strangers leaves neither scripts nor frames nor events nor unsafe links', async () => {
  const screen = await render(Markdown, { content: samples['What strangers write'] });
  await expect.element(screen.getByText('一段带事件的文字')).toBeVisible();

  await expect.element(screen.getByText(/点我/)).toBeVisible();
  const found = screen.container.querySelectorAll(
    'a, script, iframe, img, svg, [onclick], [onerror]',
  );
  // Comparing the HTML of what was found, rather than a count, shows the offending element when
  // this fails.
  expect(Array.from(found, (element) => element.outerHTML)).toEqual([]);
  // A script can act and leave no element behind, so the title is looked at too.
  expect(document.title).not.toBe('owned');
});

test('a bracket is a mark when each of its numbers has a source, else it is text', async () => {
  const content =
    '在区间 [1, 5] 上单调递增，[1937] 年，`a`[0]，arr[0][1]。黄河[1]很长[1, 2]，很黄[2#p3]。';
  // Two sources, so only the numbers 1 and 2 can be marks. `[1, 5]` stays text because there is no
  // fifth source, and `arr[0][1]` stays text although 1 has one.
  const sourceIds = ['https://river.cn/a', '地理.pdf'];
  const screen = await render(Markdown, { content, sourceIds });
  const marks = screen.container.querySelectorAll('.tn-cite');
  // A web source shows its host and a file its number; `[1, 2]` becomes one mark, the first source
  // and "+1" for the other.
  expect(Array.from(marks, (mark) => mark.textContent)).toEqual(['river.cn', 'river.cn+1', '2']);
  // With the marks gone, the remaining text shows that nothing else was taken out.
  marks.forEach((mark) => mark.remove());
  expect(screen.container.textContent).toBe(
    '在区间 [1, 5] 上单调递增，[1937] 年，a[0]，arr[0][1]。黄河很长，很黄。',
  );
});

/**
 * A box that would cover the whole window, with a form in it.
 */
const PHISHING =
  '<div style="position:fixed;inset:0"><form action="https://example.com"><input></form></div>';

test('the answers to single questions keep their numbers', async () => {
  const screen = await render(Markdown, { content: '1. A\n3. C\n7. B' });
  await expect.element(screen.getByText('B')).toBeVisible();
  const items = screen.container.querySelectorAll('li');
  // `value` is the number that an item was given. A list that merely counted on would show 1, 2
  // and 3.
  expect(Array.from(items, ({ value }) => value)).toEqual([1, 3, 7]);
});

test('escaped tags of strangers stay text, however often they were escaped', async () => {
  let hidden = PHISHING;
  for (let times = 0; times < 9; times++)
    hidden = hidden.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
  const screen = await render(Markdown, { content: `<p>Look: ${hidden}</p>` });
  // Waits for the text to appear, so that the check below does not pass on an empty page.
  await expect.element(screen.getByText(/Look: <div/)).toBeVisible();
  expect(screen.container.querySelector('form, input, [style*=fixed]')).toBeNull();
});

test('a notice keeps to its place, asks for nothing and opens its links beside the page', async () => {
  const content = `${PHISHING}<style>body { opacity: 0 }</style>\n\n[More](https://example.com)`;
  const screen = await render(MarkdownHtml, { content });
  const link = screen.getByRole('link', { name: 'More' });
  await expect.element(link).toHaveAttribute('target', '_blank');
  const notice = screen.container.querySelector('.markdown-prose')!;
  expect(notice.querySelector('form, style')).toBeNull();
  const covering = notice.querySelector('[style]')!.getBoundingClientRect();
  // A fixed box over the window would be as high as the window; held inside the notice, it is no
  // higher than the notice.
  expect(covering.height).toBeLessThanOrEqual(notice.getBoundingClientRect().height);
});

test('paper takes all of a long text, with its formulas', async () => {
  const formulas = Array.from({ length: 90 }, (_, at) => `So $x_{${at}}$ is.\n\n`).join('');
  const content = `${words(1500)}\n\n${formulas}This ends it`;
  // Loaded beforehand, so that the formulas can be drawn the moment they are asked for.
  await loadMathRenderer();
  const screen = await render(Markdown, { content });
  // On screen the end of so long a text is not in the document yet.
  expect(screen.container.textContent).not.toContain('ends it');

  // The checks follow without waiting, because the browser prints as soon as the handlers of this
  // event return.
  dispatchEvent(new Event('beforeprint'));
  expect(screen.container.textContent).toContain('ends it');
  expect(screen.container.querySelectorAll('[role=math] .katex-html')).toHaveLength(90);
  dispatchEvent(new Event('afterprint'));
});

test('signs that repeat without sense show as they are', async () => {
  for (const signs of ['_{', '**（', '|a\n']) {
    // 12,000 characters in each case, such as `_{` 6,000 times. Read as nested marks they could
    // become thousands of elements, hence the limit of 50 below.
    const content = signs.repeat(12_000 / signs.length).trim();
    const screen = await render(Markdown, { content, done: false });
    expect(screen.container.querySelectorAll('*').length).toBeLessThan(50);
    // Taken away before the next signs are rendered.
    await screen.unmount();
  }
});

test('what cannot be drawn shows as it was written', async () => {
  // With the folds expanded, all 400 nested levels would have to be drawn. Instead the source must
  // appear unchanged, down to the last line break.
  settings.set({ expandDetails: true });
  const content = '<details>\n'.repeat(400);
  const screen = await render(Markdown, { content });
  expect(screen.container.textContent).toBe(content);
  // The settings are shared with the other tests, so they are put back.
  settings.set({});
});

test('a heading of the outline comes back before it is jumped to', async () => {
  const { bringHeading } = await import('#content/headingJump.ts');
  const section = (part: number) => `## Part ${part}\n\n${words(300)}\n\n`;
  const content = Array.from({ length: 12 }, (_, part) => section(part)).join('');
  const screen = await render(Markdown, { id: 'chat-1', content });
  // The last section is too far down to be in the document at first.
  expect(screen.container.textContent).not.toContain('Part 11');

  // The id is that of the message followed by the position of the heading, counted from 0, so 11
  // is the twelfth and last.
  const heading = await bringHeading('chat-1-heading-11');
  expect(heading?.textContent).toBe('Part 11');
});

test('a saved code block tells its whole Markdown, before and after', async () => {
  const saves: unknown[] = [];
  const content = 'Look:\n\n```js\nlet a = 1;\n```\n';
  const screen = await render(Markdown, {
    content,
    save: true,
    onSave: (save) => saves.push(save),
  });
  // A click on the code opens the editor.
  await screen.getByText('let').click();
  await expect.element(screen.getByRole('textbox')).toHaveFocus();
  // Goes to the end of the code first, so that the comment is added after it.
  await userEvent.keyboard('{Control>}{End}{/Control}// b');
  await screen.getByText('Save').click();

  expect(saves).toMatchObject([
    { raw: '```js\nlet a = 1;\n```\n', oldContent: 'let a = 1;', newContent: 'let a = 1;// b' },
  ]);
});

test('code opens with Enter, and what was typed there is still there after folding', async () => {
  const screen = await render(Markdown, { content: '```python\nprint(1)\n```' });
  const code = screen.getByLabelText('Code');
  // Opened by keyboard alone, without a click.
  (code.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('textbox')).toHaveFocus();
  // Typing begins at the start of the code, so the new line comes before `print(1)`.
  await userEvent.keyboard('a = 2{Enter}');

  await screen.getByText('Collapse').click();
  await screen.getByText('Expand').click();
  // The text of the box has no line break in it, which is why the two lines run together.
  await expect.element(screen.getByRole('textbox')).toHaveTextContent('a = 2print(1)');
});
