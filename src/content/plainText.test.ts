import { expect, test } from 'vitest';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';
import { markdownToPlainText } from '#content/plainText.ts';

test.each([
  ['## **Bold** and [link](http://a.b)\n\n- `code`', 'Bold and link code'],
  ['<details>x</details>a<script>b</script>```c```d', 'a d'],
  ['So $\\frac{1}{2} \\times x$ &amp;amp; snake_case', 'So (1)/(2) × x & snake_case'],
  ['| a | b |\n|---|---|\n| 1 | 2 |', 'a b 1 2'],
  ['<details type="reasoning">still thinking', ''],
])('%s', (text, plain) => expect(markdownToPlainText(text)).toBe(plain));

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
  [String.raw`\sqrt[3]{x} \to \infty`, 'root[3](x) → ∞'],
  [String.raw`$$\left(\alpha\right) \leftarrow \foo$$`, '(α) ← foo'],
  [String.raw`\ce{H2O}`, 'H2O'],
])('%s', (tex, text) => expect(normalizeMarkdownMathText(tex)).toBe(text));
