import { expect, test } from 'vitest';
import { parseCsv } from '#base/csv.ts';

test.each([
  [
    '\uFEFFname,note\r\n李, 好 \r\n\r\n',
    [
      ['name', 'note'],
      ['李', '好'],
    ],
  ],
  [
    'a,b\n"one, two","says ""hi""\nand goes"',
    [
      ['a', 'b'],
      ['one, two', 'says "hi"\nand goes'],
    ],
  ],
  [
    'a;b\n1,5;0012',
    [
      ['a', 'b'],
      ['1,5', '0012'],
    ],
  ],
  ['a,b\n,', [['a', 'b']]],
])('%j', (text, rows) => expect(parseCsv(text)).toEqual(rows));
