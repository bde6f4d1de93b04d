/*
 * Drives the rich text input in a real browser by keys, pastes, input method events and pointer
 * moves, and compares the Markdown it gives back. Most tests open a fresh field, act on it, then
 * read the text; where the look matters too, they search the rendered HTML. The pasted samples
 * stand apart as constants, because their odd markup is what is being tested.
 */
import { expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import RichTextInput from '#composer/rich/RichTextInput.svelte';

/**
 * Given properties win over the message input default. The key listener is a spy passed in a
 * second render, and the HTML and text are functions, so they give the state at the time of the
 * call.
 */
async function open(properties = {}) {
  const screen = await render(RichTextInput, { messageInput: true, ...properties });
  const field = screen.getByRole('textbox');
  const onkeydown = vi.fn();
  await screen.rerender({ onkeydown });
  return {
    screen,
    onkeydown,
    html: () => field.element().innerHTML,
    text: () => screen.component.getMarkdown(),
    paste(types: Record<string, string>) {
      const clipboardData = new DataTransfer();
      for (const [type, content] of Object.entries(types)) clipboardData.setData(type, content);
      // A dispatched paste event inserts nothing by itself in a browser, so whatever arrives in
      // the field was put there by the component.
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      field.element().dispatchEvent(event);
    },
  };
}

const NEW_LINE = '{Shift>}{Enter}{/Shift}';

// In the key syntax `[[` types a single bracket. The first row is bold although plain CommonMark
// would not close it between a full-width colon and a letter. An Enter in an empty list item
// leaves the list, while in code it adds an empty line.
test.each([
  ['**注意：**开口向*上*，用`x`', '**注意：**开口向*上*，用`x`', ['strong', 'em', 'code']],
  ['2*3*4 和 __init__，a ~ b', '2*3*4 和 __init__，a ~ b', []],
  ['+ 5 − 3', '+ 5 − 3', []],
  [`## 提纲{Enter}正文${NEW_LINE}第二行`, '## 提纲\n正文\n第二行', ['h2']],
  ['1. 配方{Enter}求解{Enter}{Enter}错在哪？', '1. 配方\n2. 求解\n\n错在哪？', ['ol']],
  ['- [[ ] 采访{Enter}照片', '- [ ] 采访\n- [ ] 照片', ['ul[data-type="taskList"]']],
  [`\`\`\`py${NEW_LINE}if a:{Enter}{Tab}b{Enter}{Enter}c`, '```py\nif a:\n\tb\n\nc\n```', ['pre']],
])('typing %j writes %j', async (keys, written, elements) => {
  const { html, text } = await open();
  await userEvent.keyboard(keys);
  expect(text()).toBe(written);
  const shown = new DOMParser().parseFromString(html(), 'text/html');
  for (const element of elements) expect(shown.querySelector(element), element).not.toBeNull();
});

// The filter keeps letters out of the count. Enter in a list, with Control or with Shift stays
// with the editor; only the plain one after "d", in an ordinary paragraph, reaches the caller.
test('Enter is the caller’s, except where it goes on with a list, a heading or code', async () => {
  const { onkeydown } = await open();
  const heard = () => onkeydown.mock.calls.filter(([{ key }]) => key === 'Enter').length;
  await userEvent.keyboard(`- a{Enter}b{Control>}{Enter}{/Control}${NEW_LINE}`);
  expect(heard()).toBe(0);
  await userEvent.keyboard(`{Enter}c${NEW_LINE}`);
  expect(heard()).toBe(0);
  await userEvent.keyboard('d{Enter}');
  expect(heard()).toBe(1);
});

/**
 * The list exists only as paragraphs with a level in their style and a marker typed as text, so
 * "1." and "·" must become list signs and not be repeated in the items.
 */
const WORD = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style>p { margin: 0 }</style></head><body>
<p class=MsoNormal><b><span style='font-size:12pt'>粗</span></b>体<o:p></o:p></p>
<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><![if !supportLists]><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span><![endif]>一</p>
<p class=MsoListParagraph style='mso-list:l0 level2 lfo1'><![if !supportLists]><span style='mso-list:Ignore'>·<span>&nbsp; </span></span><![endif]>二</p>
<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><![if !supportLists]><span style='mso-list:Ignore'>2.<span>&nbsp; </span></span><![endif]>三</p></body></html>`;
/**
 * The cell that spans two rows leaves an empty cell in the second, which keeps 21 in its column.
 */
const SHEET =
  '<table><colgroup><col width=64></colgroup><tr><td>路口</td><td>深|度</td></tr><tr><td rowspan=2>学府<br>路口</td><td align=right>18</td></tr><tr><td>21</td></tr></table>';
/**
 * One single cell is a frame and not a table; the two breaks between the blocks give two empty
 * lines.
 */
const FRAME =
  '<table><tr><td><div>def f():</div><br><br><div>&nbsp; return 1</div></td></tr></table>';
const MAIL = '<div>老师好：</div><div><span><br></span></div><div>作业在这里。</div>';
const SOFT_BREAK = '<p><span>第一行</span><span><br></span><span>第二行</span></p>';
const WEB =
  '<h2 onclick="x()">题</h2><p>看<a href="javascript:x()">这里</a><img src=x onerror="x()"></p><script>x()</script>';

/**
 * Three sources of a formula: a TeX annotation beside its visible copy, the alternative text of a
 * picture, and bare MathML that has to be translated. Raised and lowered digits outside formulas
 * become Unicode signs.
 */
const FORMULAS = `<p>解 <span class="katex"><span class="katex-mathml"><math><semantics><mrow><msup><mi>x</mi><mn>2</mn></msup></mrow><annotation encoding="application/x-tex">x^2</annotation></semantics></math></span><span class="katex-html">x<span>2</span></span></span>，
<img alt="{\\displaystyle a_{1}}" src="https://a.example/1.svg"> 与 3×10<sup>−3</sup> mol H<sub>2</sub>O</p>
<p>又 <mjx-container><math><mfrac><mi>a</mi><mi>b</mi></mfrac></math></mjx-container></p>`;
/**
 * The formula sits inside a conditional comment with a picture as its substitute; it must come out
 * once, without the picture.
 */
const EQUATION = `<p>解 <!--[if gte msEquation 12]><m:oMath><m:rad><m:radPr><m:degHide m:val="on"/></m:radPr><m:deg></m:deg><m:e><i><span
style='font-family:"Cambria Math",serif'><m:r>x</m:r></span></i></m:e></m:rad></m:oMath><![endif]--><![if !msEquation]><img src="file:///C:/1.png"><![endif]></p>`;

test.each([
  [
    'a page with formulas',
    { 'text/html': FORMULAS },
    '解 $x^2$， $a_{1}$ 与 3×10⁻³ mol H₂O\n又 $\\frac{a}{b}$',
  ],
  ['a document with formulas', { 'text/html': EQUATION }, '解 $\\sqrt{x}$'],
  ['a word processor', { 'text/html': WORD }, '**粗**体\n1. 一\n   - 二\n2. 三'],
  [
    'a spreadsheet',
    { 'text/html': SHEET },
    '| 路口 | 深\\|度 |\n| --- | --- |\n| 学府 路口 | 18 |\n|  | 21 |',
  ],
  ['a text in a frame', { 'text/html': FRAME }, 'def f():\n\n\n  return 1'],
  ['a mail', { 'text/html': MAIL }, '老师好：\n\n作业在这里。'],
  ['a document with a line break', { 'text/html': SOFT_BREAK }, '第一行\n第二行'],
  ['a web page', { 'text/html': WEB }, '## 题\n看这里'],
  ['a program', { 'text/plain': 'def f():\r\n\r\n    return 1' }, 'def f():\n\n    return 1'],
])('what is copied from %s is sent as it is seen', async (_, types, written) => {
  const { html, paste, text } = await open();
  // The plain "x" accompanies every HTML sample, so a result without it shows that the HTML was
  // preferred. The program row replaces it with its own text.
  paste({ 'text/plain': 'x', ...types });
  expect(text()).toBe(written);
  expect(html()).not.toMatch(/onclick|onerror|javascript|script/);
});

// The first row builds the word letter by letter before it is committed, the second commits it
// with no composition. The sign typed afterwards must land behind the word, which shows where the
// caret was left.
test.each([
  ['a word of an input method', ['n', 'ni']],
  ['a word at once', []],
])('%s replaces everything selected, tables too', async (_, letters) => {
  const { text } = await open({ value: '| a | b |\n| --- | --- |\n| c | d |' });
  await userEvent.keyboard('{Control>}a{/Control}');
  for (const written of letters) {
    const place = { selectionStart: written.length, selectionEnd: written.length };
    await cdp().send('Input.imeSetComposition', { text: written, ...place });
  }
  await cdp().send('Input.insertText', { text: '你' });
  await userEvent.keyboard('好');
  await expect.poll(text).toBe('你好');
});

test('without rich text, signs stay signs and only the text of a paste is taken', async () => {
  const { html, paste, text } = await open({ richText: false });
  await userEvent.keyboard('**a** - b');
  paste({ 'text/plain': '\n- c\n\nd', 'text/html': '<b>c</b>' });
  expect(text()).toBe('**a** - b\n- c\n\nd');
  expect(html()).not.toMatch(/<(?:strong|ul)/);
});

// The suggestion lives in an attribute until Tab, so it is missing from the text that would be
// sent. Two characters typed in a row lead to one request, with both.
test('the words that may follow are written only once they are accepted', async () => {
  const complete = vi.fn(async () => '定理是什么？');
  const { html, text } = await open({ complete });
  await userEvent.keyboard('勾股');
  await expect.poll(html).toContain('data-suggestion="定理是什么？"');
  expect(text()).toBe('勾股');
  await userEvent.keyboard('{Tab}');
  expect(text()).toBe('勾股定理是什么？');
  expect(complete).toHaveBeenCalledExactlyOnceWith('勾股');
});

// The offsets count from the target's left edge and its middle: -4 drops above, 4 below, and 40
// instead of 20 to the right nests the item. An item moved into another kind of list takes on that
// kind, so a ticked "a" becomes "3." and a numbered "c" an open task.
test.each([
  // Which item goes where: above it, below it, or, further in, under it.
  ['- a\n- b\n- c', 'c', 'a', [20, -4], '- c\n- a\n- b'],
  ['- a\n- b\n- c', 'a', 'b', [40, 4], '- b\n  - a\n- c'],
  ['- [x] a\n\n1. b\n2. c', 'a', 'c', [20, 4], '1. b\n2. c\n3. a'],
  ['1. b\n2. c\n\n- [x] a', 'c', 'a', [20, 4], '1. b\n\n- [x] a\n- [ ] c'],
] as const)('in %j, %s dragged to %s gives %j', async (value, from, to, [x, y], expected) => {
  const { screen, text } = await open({ value, dragHandle: true });
  const item = (name: string) =>
    screen.getByText(name, { exact: true }).last().element().closest('li')!;
  const [source, target] = [item(from), item(to)];
  const handle = source.querySelector('.tn-list-handle')!;
  const box = target.getBoundingClientRect();
  const tell = (element: Element | Window, type: string, clientX: number, clientY: number) =>
    element.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true }));
  tell(handle, 'pointerdown', 0, 0);
  tell(window, 'pointermove', box.left + x, box.top + box.height / 2 + y);
  // Releasing at 0, 0 shows that the last move decides the place, not the release.
  tell(window, 'pointerup', 0, 0);
  // Runs of line breaks are reduced on both sides, so only the order, nesting and signs of the
  // items count.
  expect(text().trim().replace(/\n+/g, '\n')).toBe(expected.replace(/\n+/g, '\n'));
});

test('links and pictures stay what they are, wherever the files beside the text lie', async () => {
  const value = '看[这里](https://a.example/x)\n\n![图](data://f1 "浮力")';
  const files = [{ id: 'f1', url: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' }];
  const { html, text } = await open({ value, files, link: true, image: true, messageInput: false });
  expect(text()).toBe(value);
  expect(html()).toMatch(/<a [^>]*href="https:\/\/a.example\/x"/);
  expect(html()).toContain('src="data:image/gif');
});
