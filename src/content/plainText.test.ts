import { expect, test } from 'vitest';
import { readBlocks } from '#content/blockText.ts';
import { keepSigns } from '#content/keepSigns.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';
import { markdownToPlainText } from '#content/plainText.ts';
import { getMarkedCellText } from '#content/tokenText.ts';

/** What pupils ask and models answer, and how it reads without its marks. */
const schoolTexts: [written: string, read: string][] = [
  ['2*3*4 等于多少，$5 和 $10 差多少', '2*3*4 等于多少，$5 和 $10 差多少'],
  ['a * b, x**2 + y**2, f(x)*g(x)*h(x)', 'a * b, x**2 + y**2, f(x)*g(x)*h(x)'],
  ['已知 $x^2+1=0$，求$x$的值', '已知 x^2+1=0，求x的值'],
  [String.raw`在 $\triangle ABC$ 中，$\angle A=90^\circ$`, '在 △ABC 中，∠A=90°'],
  [String.raw`\frac{1}{2}+x.`, '(1)/(2)+x.'],
  ['US$5 a$b$，\\$5 与 \\*', 'US$5 a$b$，$5 与 *'],
  ['**注意：**这是**《红楼梦》**的*重点*', '注意：这是《红楼梦》的重点'],
  ['***粗斜*** _so_ __强__ ~~旧~~ 5~10', '粗斜 so 强 旧 5~10'],
  ['snake_case_name 和 __init__ 方法，中_文_字', 'snake_case_name 和 __init__ 方法，中_文_字'],
  ['`a*b`、`<html>` 和 ``c`d``', 'a*b、<html> 和 c`d'],
  ['H<sub>2</sub>O 与 3×10<sup>8</sup>，5<sup>th</sup>', 'H2O 与 3×10^8，5th'],
  ['x<y and y>z，`<b>` 与 vector<int>', 'x<y and y>z，<b> 与 vector<int>'],
  ['注<b>意</b>这里', '注意这里'],
  ['见 https://a.b/c_d_e?x=*1*&region=cn', '见 https://a.b/c_d_e?x=*1*&region=cn'],
  ['[圆](https://a.b/圆_(几何) "标题")与![图](a.png)', '圆与图'],
  ['1. 打开\n2. 关闭', '1. 打开 2. 关闭'],
  ['## 标题\n\n- 一\n- [x] 二\n\n---\n\n> 三\n> 四', '标题 一 二 三 四'],
  ['| a | P(A) |\n|---|---|\n| $|x|$ | `b` |', 'a P(A) |x| b'],
  ['| | |\n|--|--|\n| + | Yes |', '+ Yes'],
  ['P(A|B) 是什么', 'P(A|B) 是什么'],
  ['&amp; &lt;b&gt; AT&T :heart_eyes: 😀', '& <b> AT&T :heart_eyes: 😀'],
  ['[答案]: B', '[答案]: B'],
  ['<@U:1|李明> 你好，水[1]', '@李明 你好，水[1]'],
];

const byTokens = (text: string) =>
  readBlocks(getMarkdownTokens(text), {
    code: () => '',
    table: ({ header, rows }) => [header, ...rows].flat().map(getMarkedCellText).join(' '),
    marks: false,
  })
    .replace(/\s+/g, ' ')
    .trim();

test.each(schoolTexts)('%s reads alike with the lexer and without', (written, read) => {
  expect([markdownToPlainText(written), byTokens(written)]).toEqual([read, read]);
});

test.each([
  '>',
  '+ 3',
  '* 3',
  '- 5 + 9 = 4',
  '解：\n5 + 3\n=\n- 5 + 13\n>= 7',
  '1. - 3\n2. + 5',
  '# 注释',
  '0. 5',
])('the answer %j reads as it is written', (answer) => {
  const read = answer.replaceAll('\n', ' ');
  const kept = keepSigns(answer);
  expect([markdownToPlainText(kept), byTokens(kept)]).toEqual([read, read]);
});

test.each([
  '```\n- 3\n> 4',
  '$$\nx = 3\n- 3\n$$',
  'a | b\n- | -\n1 | 2',
  '![图](a.png) **重点** 2*3*4',
  '*   去分母：\n\n    $$2x = 4$$',
])('%j in an answer is what it was', (answer) => {
  const read = (text: string) =>
    getMarkdownTokens(text).map(({ type, ...token }) => [type, 'text' in token && token.text]);
  expect(read(keepSigns(answer))).toEqual(read(answer));
});

test('the line below a sum makes no heading of it', () => {
  const types = getMarkdownTokens(keepSigns('  5\n+ 3\n---\n  8')).map(({ type }) => type);
  expect(types.filter((type) => type !== 'space')).toEqual(['paragraph', 'hr', 'paragraph']);
});

test.each([
  ['thoughts, code and scripts', '<think>x</think>a<script>b</script>```c```d', 'a d'],
  ['folded text', '<details>x</details>a', 'a'],
  ['what is still thought', '<details type="reasoning">`still` thinking', ''],
  [
    'no tag that is spoken of',
    '请解释 <div> 和 <script> 标签，`<details>` 呢',
    '请解释 <div> 和 <script> 标签，<details> 呢',
  ],
])('a line leaves out %s', (_, text, line) => expect(markdownToPlainText(text)).toBe(line));

test.each([
  [6, '👨‍👩‍👧‍👦👨‍👩‍👧‍👦 abcdef', '👨‍👩‍👧‍👦👨‍👩‍👧‍👦 ab…'],
  [3, 'abc', 'abc'],
  [1, 'abc', '…'],
  [0, 'abc', ''],
])('at most %i characters', (maxLength, text, plain) =>
  expect(markdownToPlainText(text, { maxLength })).toBe(plain),
);

test.each([
  [String.raw`\frac{\frac{a}{b}}{c}`, '((a)/(b))/(c)'],
  [String.raw`\frac12 + \frac{x}3 + \sqrt\pi`, '(1)/(2) + (x)/(3) + √(π)'],
  [String.raw`\sqrt[3]{x} \to \infty`, 'root[3](x) → ∞'],
  [String.raw`$$\left(\alpha\right) \leftarrow \foo$$`, '(α) ← foo'],
  [String.raw`\ce{H2O}`, 'H2O'],
  [String.raw`\triangle\text{ABC}: AB\perp\overline{CD}`, '△ABC: AB⊥CD'],
  [String.raw`\triangle ABC\backsim\triangle DEF, x\lt 3`, '△ABC∽△DEF, x< 3'],
  [String.raw`\left\{\begin{array}{l}x=1\\y=2\end{array}\right.`, '{x=1 y=2'],
  [String.raw`12\pi\mathrm{cm}, \sin\mathrm{A}`, '12πcm, sin A'],
  [String.raw`\sin A=\frac{\text{对边}}{\text{斜边}}`, 'sin A=(对边)/(斜边)'],
  [String.raw`\boxed{\frac{-b+\sqrt{b^{2}-4ac}}{2a}}`, '(-b+√(b^{2}-4ac))/(2a)'],
  [String.raw`6O_2 \xrightarrow{h\nu} \mathrm{C_6H_{12}O_6}`, '6O_2 → C_6H_{12}O_6'],
])('%s', (tex, text) => expect(normalizeMarkdownMathText(tex)).toBe(text));
