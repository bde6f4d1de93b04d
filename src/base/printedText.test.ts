import { expect, test } from 'vitest';
import { asTyped } from '#base/printedText.ts';

test.each([
  ['⻩河的⽔⼒，第⼀⻚', '黄河的水力，第一页'],
  ['eﬃcient ﬁsh', 'efficient fish'],
  ['\uf0d8 水\n\uf095 光\n1 \uf03d 1', '• 水\n• 光\n1 \uf03d 1'],
  // Nothing else is touched, however it is written.
  ['１２ ㎏，々', '１２ ㎏，々'],
])('%s reads %s', (printed, text) => expect(asTyped(printed)).toBe(text));
