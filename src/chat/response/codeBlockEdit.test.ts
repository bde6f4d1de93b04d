/*
 * Saves new code into a single fenced block whose shape is unusual in some way.
 */
import { expect, test } from 'vitest';
import { replaceCode } from '#chat/response/codeBlockEdit.ts';

test.each([
  ['the language is named like the code', '```js\njs\n```', 'let a', '```js\nlet a\n```'],
  ['the block was empty', '```\n```', 'a', '```\na\n```'],
  ['the answer broke off inside it', '```js\na', 'b', '```js\nb\n```'],
  ['the code holds a fence', '```md\na\n```', '```\nb\n```', '````md\n```\nb\n```\n````'],
])('when %s', (_, raw, newContent, expected) => {
  const save = { raw, oldContent: '', newContent, occurrence: 0 };
  // The `\r\n` before the block comes back as `\n`, because `replaceCode` evens out line ends
  // before it searches.
  expect(replaceCode(`Look:\r\n\r\n${raw}`, save)).toBe(`Look:\n\n${expected}`);
});
