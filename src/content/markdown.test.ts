/*
 * Checks how Markdown is read and written out, mostly by tables whose rows pair a source text with
 * the tokens it must yield. Tokens are compared as strings: outline prints them as nested calls,
 * and marked reduces them to text with emphasis in angle brackets. Most tests read through
 * getMarkdownTokens; those on people's own text call lexBlocks with the defaults of ownTextLexer.
 * The later ones look at the HTML string and at the outline of headings.
 */
import type { Token, Tokens } from 'marked';
import { describe, expect, test } from 'vitest';
import { ownTextLexer } from '#content/lexer.ts';
import {
  findMarkdownDetailsEnd,
  findMarkdownMathEnd,
  getMarkdownAnswerMap,
  getMarkdownTokens,
  renderMarkdownHtml,
} from '#content/markdown.ts';
import { lexBlocks } from '#content/syntax/lexBlocks.ts';

/** Tokens in a line: `paragraph("so ", math"x^2")`. */
function outline(tokens: Token[]): string {
  // Space tokens are dropped, so blank lines between blocks need no place in the expected strings.
  return tokens
    .filter(({ type }) => type !== 'space')
    .map((token) => {
      const { type, text, raw, tokens: inner, items, header, rows } = token as Tokens.Generic;
      // A table keeps its cells in header and rows, which are flattened in reading order. The
      // commas between cells come from turning the array into a string, as in
      // table(text"a",inlineMath"|x|").
      if (rows) return `table(${[header, ...rows].flat().map((cell) => outline(cell.tokens))})`;
      // Lists hold items and other containers hold tokens; both are printed recursively. What has
      // neither is a leaf and shows its text, or its raw source where it has no text, as a br
      // does.
      if (items || inner) return `${type}(${outline(items ?? inner)})`;
      return `${type.replace(/^(inline|block)Katex$/, '$1Math')}"${text ?? raw}"`;
    })
    .join(' ');
}

describe('formulas', () => {
  // Many rows set formulas against sums of money: in "每本$3，$x$本" the first dollar sign stays text
  // and $x$ is a formula. TeX without dollar signs counts as well, but \frac{1}{2} followed by
  // "when so" stays text.
  test.each([
    ['x is $x^2$.', 'text"x is " inlineMath"x^2" text"."'],
    ['设$f(x)$为', 'text"设" inlineMath"f(x)" text"为"'],
    ['$5-$10 or $5/month and $10', 'text"$5-$10 or $5/month and $10"'],
    ['$5 a year while $x$ grows', 'text"$5 a year while " inlineMath"x" text" grows"'],
    ['每本$3，$x$本', 'text"每本$3，" inlineMath"x" text"本"'],
    ['密度是＿＿＿$kg/m^3$', 'text"密度是＿＿＿" inlineMath"kg/m^3"'],
    ['∵$AB=CD$，①$a>0$', 'text"∵" inlineMath"AB=CD" text"，①" inlineMath"a>0"'],
    ['在△$ABC$中', 'text"在△" inlineMath"ABC" text"中"'],
    [String.raw`30$^\circ$`, String.raw`text"30" inlineMath"^\circ"`],
    ['CO$_2$，log$_2$8', 'text"CO" inlineMath"_2" text"，log" inlineMath"_2" text"8"'],
    ['Ca$^{2+}$，OH$^-$', 'text"Ca" inlineMath"^{2+}" text"，OH" inlineMath"^-"'],
    [String.raw`3$\times$10`, String.raw`text"3" inlineMath"\times" text"10"`],
    ...['90°', 'x≠0', '△ABC', 'AB ⊥ CD', 'A∪B', 'n!', '37℃', '5 cm', ' x '].map((tex) => [
      `$${tex}$`,
      `inlineMath"${tex}"`,
    ]),
    [String.raw`$a\label{x}$`, 'inlineMath"a"'],
    ['$30%~50%$', String.raw`inlineMath"30\%\sim 50\%"`],
    ...[
      '苹果$3/斤，梨$4/斤',
      'Add $HOME/bin to $PATH',
      'cost $12 (adults)/$8',
      '价格$5/月，见$x',
      'US$5 and a$b$',
      'HK$20，C$30',
      '10$的书和20$的笔',
      '5×$10=$50，≈$6',
      'var$_GET and $_POST',
    ].map((text) => [text, `text"${text}"`]),
    [String.raw`\frac{1}{2}.`, String.raw`inlineMath"\frac{1}{2}" text"."`],
    [String.raw`f(x) = \frac{x}{2}`, String.raw`inlineMath"f(x) = \frac{x}{2}"`],
    [String.raw`\frac{1}{2} when so`, String.raw`text"\frac{1}{2} when so"`],
    [String.raw`\frac{1}{2} 时`, String.raw`text"\frac{1}{2} 时"`],
    [String.raw`a \(x\) \[y\]`, 'text"a " inlineMath"x" text" " inlineMath"y"'],
    [String.raw`\ce{H2O} and`, String.raw`inlineMath"\ce{H2O}" text" and"`],
    ['`$x$` and $`', 'codespan"$x$" text" and $`"'],
  ])('%s', (text, expected) => {
    // Each row makes a single paragraph, so the rows list only what stands inside it.
    expect(outline(getMarkdownTokens(text))).toBe(`paragraph(${expected})`);
  });

  // The bars of $|x|$ must not split a table cell, and the same table inside a fence must remain
  // code.
  test.each([
    ['$$\na\n\nb = c\n$$', 'blockMath"\na\n\nb = c\n"'],
    ['\\begin{flalign*}\na\n\\end{flalign*}', 'blockMath"\\begin{align*}\na\n\\end{align*}"'],
    ['\\begin{displaymath}\na\n\\end{displaymath}', 'blockMath"\na\n"'],
    ['| a |\n|---|\n| $|x|$ |', 'table(text"a",inlineMath"|x|")'],
    ['| a |\n|---|\n| `&#124;` |', 'table(text"a",codespan"&#124;")'],
    ['```\n| a |\n|---|\n| $|x|$ |\n```', 'code"| a |\n|---|\n| $|x|$ |"'],
  ])('%s', (text, expected) => {
    expect(outline(getMarkdownTokens(text))).toBe(expected);
  });

  test('end where they end, and never lie in code', () => {
    const text = '```\n$a$\n```\n`$b$` $c + d$ e';
    // Every position is asked, so a formula wrongly found in the fence or in the code span would
    // add another end to the set.
    const ends = [...text].map((_, position) => findMarkdownMathEnd(text, position));
    expect(new Set(ends)).toEqual(new Set([null, text.indexOf(' e')]));
    // The first position that has an end must be the dollar sign that opens the formula, not one
    // before it.
    expect(ends.indexOf(text.indexOf(' e'))).toBe(text.indexOf('$c'));
  });
});

// For <br> the surroundings decide: between words, as in "钠<br>元素", it breaks the line, but in
// quotes or before "标签" it is being talked about and stays text.
test.each([
  ['[1] [2#p3, 4][5]', 'citation"[1]" text" " citation"[2#p3, 4][5]"'],
  ['[1](http://a.b) [^1]', 'link(text"1") text" " footnote"1"'],
  ['~a~ ~~b~~ 5~10', 'text"~a~ " del(text"b") text" 5~10"'],
  [
    '见https://example.com/a，或 www.b.cn。',
    'text"见" link(text"https://example.com/a") text"，或 " link(text"www.b.cn") text"。"',
  ],
  [
    'a <script>b</script> <b>c</b>',
    'text"a " html"<script>b</script>" text" " html"<b>" text"c" html"</b>"',
  ],
  ['<@U:1|Li> <#t>', 'mention"<@U:1|Li>" text" " mention"<#t>"'],
  ['H<sub>2</sub>O 10<sup>8</sup>', 'text"H" sub(text"2") text"O 10" sup(text"8")'],
  ['x<y and y>z, vector<int>', 'text"x<y and y>z, vector<int>"'],
  [
    '请解释 <div> 标签 <b>a</b> </i>',
    'text"请解释 " text"<div> 标签 " html"<b>" text"a" html"</b>" text" " text"</i>"',
  ],
  ['说说 <br> 标签，一行<br>又一行', 'text"说说 " text"<br> 标签，一行" html"<br>" text"又一行"'],
  ['“<br>”和"<br>"', 'text"“" text"<br>”和"" text"<br>""'],
  ['钠<br>元素 "Na"<br>"K"', 'text"钠" html"<br>" text"元素 "Na"" html"<br>" text""K""'],
  ['用<br>标签，可以换行', 'text"用" text"<br>标签，可以换行"'],
  ['<details> 是折叠标签', 'text"<details> 是折叠标签"'],
  ['a<b and c>d <b>e</b>', 'text"a<b and c>d " html"<b>" text"e" html"</b>"'],
])('%s', (text, expected) => {
  expect(outline(getMarkdownTokens(text))).toBe(`paragraph(${expected})`);
});

test.each([
  ['[答案]: B\n[题目]: 3x+5=20', 'paragraph(text"[答案]: B" br"\n" text"[题目]: 3x+5=20")'],
  ['[ship]: /ʃɪp/', 'paragraph(text"[ship]: /ʃɪp/")'],
  ['[^1]: 见第三章', 'paragraph(footnote"1" text": 见第三章")'],
  [
    '[书][1]\n\n[1]: https://a.cn "题"\n[2]: /files/a.pdf',
    'paragraph(link(text"书")) def"[1]: https://a.cn "题"\n" def"[2]: /files/a.pdf"',
  ],
])('%s defines only addresses', (text, expected) => {
  expect(outline(getMarkdownTokens(text))).toBe(expected);
});

test('people speak of the tags that they write', () => {
  const read = (text: string) => outline(lexBlocks(text, ownTextLexer.defaults));
  // Emphasis still works between tags that are read as words.
  expect(read('请解释 <html> 和 <b>*a*</b>')).toBe(
    'paragraph(text"请解释 <html> 和 <b>" em(text"a") text"</b>")',
  );
  expect(read('<div>\n<details>x</details>')).toBe(
    'paragraph(text"<div>" br"\n" text"<details>x</details>")',
  );
});

test('programs that people paste stay indented', () => {
  const program = 'class A:\n\n    def f(self):\n        return **1**\n\n\tx';
  // The br token takes the eight blanks after its newline into its raw source, so they show there
  // and not before "return". At the start of a paragraph, the blanks or the tab stay in the text.
  // Indented lines become paragraphs here, not code blocks, so **1** is strong.
  expect(outline(lexBlocks(program, ownTextLexer.defaults))).toBe(
    'paragraph(text"class A:") paragraph(text"    def f(self):" br"\n        " text"return " strong(text"1")) ' +
      'paragraph(text"\tx")',
  );
});

/** Emphasis in angle brackets. */
const marked = (tokens: Token[]): string =>
  tokens
    .map((token) => {
      const { type, text, tokens: inner } = token as Tokens.Generic;
      // Both kinds look the same here, so these rows do not tell em from strong.
      if (type === 'em' || type === 'strong') return `<${marked(inner ?? [])}>`;
      // Code and formulas show their text without delimiters: $a*b$ comes out as a*b.
      return type === 'paragraph' ? marked(inner ?? []) : text;
    })
    .join('');

// The sign 𠮷 takes two UTF-16 units, so a look at one unit beside the stars would see only half of
// it.
test.each([
  ['**注意：**这是**《红楼梦》**的', '<注意：>这是<《红楼梦》>的'],
  ['这是**“重点”**的，*（一）*呢', '这是<“重点”>的，<（一）>呢'],
  ['（**(x)**）与**a"**）', '（<(x)>）与<a">）'],
  ['𠮷**《𠮷》**𠮷，`**a：**b`', '𠮷<《𠮷》>𠮷，**a：**b'],
  ['x**2 + y**2, 2*3*4, a*b*c', 'x**2 + y**2, 2*3*4, a*b*c'],
  ['in**ter**national un*kind*ly', 'in<ter>national un<kind>ly'],
  ['*so $a*b$ and $x^*$*', '<so a*b and x^*>'],
])('stars in %s', (text, expected) => {
  expect(marked(getMarkdownTokens(text))).toBe(expected);
});

test('folded blocks nest, show tags in their title, and may be open to the end', () => {
  const [outer] = getMarkdownTokens(
    '<details type="x" open>\n<summary>A <b>b</b></summary>\n<details>\nin\n</details>\nout\n</details>',
  ) as unknown as [{ attributes: object; summaryTokens: Token[]; tokens: Token[] }];
  // An attribute without a value reads as an empty string.
  expect(outer.attributes).toEqual({ type: 'x', open: '' });
  expect(outline(outer.summaryTokens)).toContain('&lt;b&gt;');
  // The first closing tag belongs to the inner block, so "out" must still lie in the outer one.
  expect(outline(outer.tokens)).toBe('details(paragraph(text"in")) paragraph(text"out")');

  const open = 'a <details><details></details> b';
  // Position 5 lies within the first opening tag. The one closing tag goes to the inner block, so
  // the outer block runs to the end of the text. Position 0 lies before it and gives null.
  expect(findMarkdownDetailsEnd(open, 5)).toBe(open.length);
  expect(findMarkdownDetailsEnd(open, 0)).toBeNull();
});

test('HTML strings hold formulas and safe addresses alone', async () => {
  const html = await renderMarkdownHtml(
    '[a](javascript:b) [c](./d) ![e](data:image/svg+xml;base64,A)\n\n$x^2$ \\ce{H2O}\n\n' +
      '<details open type="x"><summary>s</summary>t</details>',
  );
  // A refused link leaves its content and a refused picture its alternative text, hence the bare
  // "a" and "e".
  expect(html).toContain(
    '<p>a <a href="./d" target="_blank" rel="nofollow noopener noreferrer">c</a> e</p>',
  );
  expect(html.match(/class="katex"/g)).toHaveLength(2);
  expect(html).not.toContain('katex-error');
  // The attribute open is kept, and type="x" is gone.
  expect(html).toContain('<details open="">');
});

// With three times 3, the second item gets max(3 + 1, 3) = 4 and the third 5. A start of 0 counts
// as 1, so the first item gets max(0 + 1, 0) = 1 and the next 2.
test.each([
  ['1. A\n3. C\n7. B', '1 3 7'],
  ['3. a\n3. b\n3. c', '3 4 5'],
  ['0. a\n1. b', '1 2'],
])('the items of %j are numbered %s', async (text, numbers) => {
  const html = await renderMarkdownHtml(text);
  expect(Array.from(html.matchAll(/<li value="(\d+)"/g), ([, number]) => number).join(' ')).toBe(
    numbers,
  );
});

test('links lead where they say: references count with their semicolon alone', async () => {
  // HTML would read "&reg" in "&region" as a sign even without its semicolon; here it must remain
  // part of the address. "&#58;" does have one and becomes a colon, so the second address is a
  // script and only "b" is left.
  const html = await renderMarkdownHtml(
    '[a](https://x.cn/?a=1&amp;b=2&region=cn "&quot;z&quot;") [b](javascript&#58;alert)',
  );
  expect(html).toContain('href="https://x.cn/?a=1&amp;b=2&amp;region=cn" title="&quot;z&quot;"');
  expect(html).toContain('</a> b</p>');
});

describe('the outline of an answer', () => {
  const map = (content: string) => getMarkdownAnswerMap(content, 'm');

  test('names its sections and the headings they stand for', () => {
    const content =
      '# Title\n\n<details>\n\n## Hidden\n\n</details>\n\n## One $x$\n\n- a\n\n### Part\n\n## Two';
    // The text of "One x" runs on to "Two" and so takes in "Part", which has an entry of its own
    // as well.
    expect(map(content).map(({ title, targetId, text }) => [title, targetId, text])).toEqual([
      ['One x', 'm-heading-1', 'One x\n\na\n\nPart'],
      ['Part', 'm-heading-2', 'Part'],
      ['Two', 'm-heading-3', 'Two'],
    ]);
  });

  test('needs two headings that say something', () => {
    expect(map('# One\n\ntext')).toEqual([]);
    // A heading that is only a number does not count, which leaves one heading and so no outline.
    expect(map('## One\n\n## 2')).toEqual([]);
  });
});
