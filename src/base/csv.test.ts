/*
 * Checks by tables of examples that CSV is split into the right rows, that a list finds its own
 * titles, and that cells survive writing and reading. The same `parseCsv` reads what people paste
 * and what `csvText` has written, so the last table runs both ways.
 */
import { expect, test } from 'vitest';
import { csvText, parseCsv, titledRows } from '#base/csv.ts';

// In the last example the tab of `2026\t,x` stands beside a comma and is only trimmed away.
// `\tx\ty, z` has a tab within a cell, so this row is split at tabs instead and keeps its comma.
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
  [
    'a,b\n1\t2, 3\n4，5',
    [
      ['a', 'b'],
      ['1', '2, 3'],
      ['4', '5'],
    ],
  ],
  // School systems put a tab beside long numbers, and people one into a note.
  [
    'a,b,c\n2026\t,x,"139\t"\n\t2027,"x\ty",\n2028\t,x,y\t\n\tx\ty, z',
    [
      ['a', 'b', 'c'],
      ['2026', 'x', '139'],
      ['2027', 'x\ty', ''],
      ['2028', 'x', 'y'],
      ['', 'x', 'y, z'],
    ],
  ],
])('%j', (text, rows) => expect(parseCsv(text)).toEqual(rows));

test.each([
  'name,email\n李,li@x.cn',
  '八年级名单\n姓名;email\n李;li@x.cn',
  'name,email,phone\n姓名\temail\n李\tli@x.cn',
])('the list in %j begins below its own titles', (text) => {
  // Where two rows in succession hold `email`, the lower one gives the titles: two of them in the
  // third example, not the three above.
  const { titles, rows } = titledRows(text, (cell) => cell === 'email');
  expect([titles.length, rows.map(({ cells }) => cells)]).toEqual([2, [['李', 'li@x.cn']]]);
});

test.each([
  ['学号,邮箱,家长,\n学号,邮箱,姓名,手机号\n', '学号,邮箱,家长姓名,家长手机号'],
  [',,家长,\n姓名,邮箱,姓名,手机号\n', '姓名,邮箱,家长姓名,家长手机号'],
  ['基本信息,,监护人,监护人\n姓 名,邮箱,姓名,监护人\n', '姓 名,邮箱,监护人姓名,监护人'],
  ['家长通讯录,,,\n姓名,邮箱,手机号,\n', '姓名,邮箱,手机号,'],
  ['家庭联系册,,班主任：王\n姓名,邮箱,备注\n', '姓名,邮箱,备注'],
  ['班级：八（1）班,联系人：王\n姓名,邮箱\n', '姓名,邮箱'],
  ['学生,,家长信息：\n姓名,邮箱,手机号\n', '姓名,邮箱,家长信息：手机号'],
])('what stands below the parents in %j is theirs', (text, titles) => {
  // In the first example the blank after 家长 continues its group, so 手机号 becomes 家长手机号, while 学号
  // and 邮箱 stand before the group and keep their names.
  expect(titledRows(text, (cell) => cell === '邮箱').titles.join(',')).toBe(titles);
});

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
  ['a\tb', '"a\tb"'],
])('%s is nothing that a spreadsheet runs, and is read back as it was', (cell, written) => {
  // Writing adds one apostrophe and reading takes one away, so `'=1` travels as `''=1`. Plain
  // numbers get none.
  expect([csvText([[cell]]), parseCsv(written)]).toEqual([written, [[cell]]]);
});
