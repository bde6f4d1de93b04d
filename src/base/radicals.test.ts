import { expect, test } from 'vitest';
import { withoutRadicals } from '#base/radicals.ts';

test.each([
  ['⻩河的⽔⼒，第⼀⻚', '黄河的水力，第一页'],
  // Nothing else is touched, however it is written.
  ['１２ ㎏，ﬁ，々', '１２ ㎏，ﬁ，々'],
])('%s reads %s', (printed, text) => expect(withoutRadicals(printed)).toBe(text));
