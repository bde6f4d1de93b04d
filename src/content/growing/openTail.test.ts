/*
 * Runs the settling of a half-written text over a table of cases: each row names a rule, gives the
 * text as far as it has come, and says what may be shown of it. The rows go from formulas,
 * emphasis, code and links to tags, then to lines and blocks whose kind is still undecided.
 */
import { expect, test } from 'vitest';
import { settleOpenTail } from '#content/growing/openTail.ts';

// Marks close in reverse order of opening: "a **b *c" leaves "**" and "*" open, so "*" and then
// "**" are added, which reads "a **b *c***". In "a **bold*" the last sign is held back first, and
// only then does "**" close.
test.each([
  ['a price shows with the next word', 'costs $5 for a', 'costs $5 for a'],
  ['a formula waits for its end', 'so $x^2 + ', 'so '],
  ['a line of bare TeX waits as well', 'so\nf(x) = \\frac{1}{2', 'so\nf(x) = '],
  ['a finished formula stays', 'so $x^2$ is', 'so $x^2$ is'],
  ['display math waits as a whole', 'so\n\n$$\na &= b\n\nc', 'so\n\n'],
  ['bold closes', 'a **bo', 'a **bo**'],
  ['a half closing mark goes', 'a **bold*', 'a **bold**'],
  ['a mark alone shows nothing', 'a **', 'a '],
  ['a finished mark stays', 'a **b**', 'a **b**'],
  ['emphasis in emphasis closes inside out', 'a **b *c', 'a **b *c***'],
  ['a sign between figures is no mark', '2 * 3 = 6', '2 * 3 = 6'],
  ['code closes', 'use `npm i', 'use `npm i`'],
  ['a link shows its text', 'see [the page](https://exa', 'see the page'],
  ['a citation waits', 'as said [1', 'as said '],
  ['an image waits', 'look ![cat](https://exa', 'look '],
  ['a tag waits', 'a <details type="rea', 'a '],
  ['a tag that marks words ends with them', 'a <b>bo', 'a <b>bo</b>'],
  ['one that is spoken of stands alone', '写 <b> 标签和<div>', '写 <b> 标签和'],
  ['an exponent waits', '3×10<sup>8</su', '3×10'],
  ['a finished one stays', '3×10<sup>8</sup> m', '3×10<sup>8</sup> m'],
  ['a comparison does not', 'a < b', 'a < b'],
  ['not even without blanks', 'if x<y and', 'if x<y and'],
  ['a dash may become a list', 'steps:\n-', 'steps:\n'],
  ['what an item begins with waits, and is no underline', '其中：\n- $\\rho', '其中：\n'],
  ['nor in a quote', '> 其中：\n> -', '> 其中：\n'],
  ['a number may become one', 'steps:\n1.', 'steps:\n'],
  ['a table waits for its second line', 'x\n\n| a | b |\n|--', 'x\n\n'],
  ['its rows do not', '| a | b |\n|--|--|\n| 1 | **2', '| a | b |\n|--|--|\n| 1 | **2**'],
  ['a fence waits for its language', 'x\n```pyth', 'x\n'],
  ['code hides half a fence', '```js\nlet a;\n``', '```js\nlet a;'],
  ['code stays as it is', '```js\nlet a = "**', '```js\nlet a = "**'],
])('%s', (_, text, shown) => {
  // The comparison is exact, so a blank before the cut counts: "so $x^2 + " must give "so ".
  expect(settleOpenTail(text)).toBe(shown);
});
