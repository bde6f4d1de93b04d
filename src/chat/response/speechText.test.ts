/*
 * Checks what is left to be spoken of a text and where each mode cuts it.
 */
import { expect, test } from 'vitest';
import { splitSpeechText } from '#chat/response/speechText.ts';

// "Yes." has one word, fewer than four, so `mergeShort` adds "It is so." to it.
test.each([
  ['a short sentence takes the next', 'Yes. It is so.', 'punctuation', ['Yes. It is so.']],
  [
    'marks are not spoken',
    '## **Bold** [link](http://x) `code` 🎉',
    'paragraphs',
    ['Bold link code'],
  ],
  ['code is not spoken', '```js\na. b\n```', 'punctuation', []],
  [
    'Chinese parts at line ends',
    '第一句。第二句。\n第三句。',
    'paragraphs',
    ['第一句。第二句。', '第三句。'],
  ],
  ['the whole text', 'a\n\nb', 'none', ['a\nb']],
])('%s', (_, text, mode, pieces) => expect(splitSpeechText(text, mode)).toEqual(pieces));
