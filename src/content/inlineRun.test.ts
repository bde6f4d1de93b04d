/*
 * Checks how Markdown flattens to one run, read back as plain text, and which texts count as
 * having markup. The last two tables are opposites: one must be sent to the renderer, the other
 * must come out as text tokens alone.
 */
import { expect, test } from 'vitest';
import { readInlineRun } from '#content/inlineRun.ts';
import { mayHaveMarkup } from '#content/plainText.ts';
import { extractMarkedTokenText } from '#content/tokenText.ts';

// Blocks end up one break apart however many blank lines lay between them, and a list that starts
// at 3 is counted from 1 again.
test.each([
  ['a\n\nb\n\n\n## c', 'a\nb\nc'],
  ['3. a\n4. b', '1. a\n2. b'],
  ['- a\n- b', '• a\n• b'],
  ['- 5 + 9 = ?', '- 5 + 9 = ?'],
  ['| a | b |\n|---|---|\n| 1 | 2 |', 'a · b\n1 · 2'],
  ['<details type="reasoning">a</details>\n<details><summary>s</summary>b</details>', 's b'],
  ['```js\na\nb\n```', 'a\nb'],
  ['<p>a <b>b</b></p>', 'a b'],
  ['请解释 <script> 标签', '请解释 <script> 标签'],
  ['a snippet\n\n<p class="', 'a snippet\n<p class="'],
])('%j', (text, run) => expect(extractMarkedTokenText(readInlineRun(text))).toBe(run));

test.each([
  'www.tarnis.cn',
  'li@tarnis.cn',
  ':smile:',
  '1) a',
  '+ a',
  '\ta',
  '&amp;',
  'a  \nb',
  '\\(x\\)',
])('%j needs the renderer: it does not read as it is written', (text) =>
  expect(mayHaveMarkup(text)).toBe(true),
);

test.each(['浮力单元测验（第3次）', 'x = 3 + 2^2', "What's “this” - a 1.5 m wave?", '  a  '])(
  '%j reads as it is written',
  (text) => {
    expect(mayHaveMarkup(text)).toBe(false);
    expect(readInlineRun(text).every(({ type }) => type === 'text')).toBe(true);
  },
);
