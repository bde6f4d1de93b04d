import { expect, test } from 'vitest';
import { csvText, parseCsv } from '#base/csv.ts';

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

test.each([
  ['=HYPERLINK("http://x","y")', `"'=HYPERLINK(""http://x"",""y"")"`],
  ['@me', "'@me"],
  ['-2+3', "'-2+3"],
  ["'=1", "''=1"],
  ['-2.5', '-2.5'],
  ['+8613800000000', '+8613800000000'],
  ["'quoted'", "'quoted'"],
  // For spreadsheets a row ends there, too.
  ['a\r=1', '"a\r=1"'],
])('%s is nothing that a spreadsheet runs, and is read back as it was', (cell, written) => {
  expect([csvText([[cell]]), parseCsv(written)]).toEqual([written, [[cell]]]);
});
