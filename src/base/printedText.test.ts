import { expect, test } from 'vitest';
import { asTyped } from '#base/printedText.ts';

test.each([
  ['⻩河的⽔⼒，第⼀⻚', '黄河的水力，第一页'],
  ['eﬃcient ﬁsh', 'efficient fish'],
  ['\uf0d8水 \uf0b7 光\n\uf03d 1', '•水 • 光\n\uf03d 1'],
  // Nothing else is touched, however it is written.
  ['１２ ㎏，々', '１２ ㎏，々'],
])('%s reads %s', (printed, text) => expect(asTyped(printed)).toBe(text));
