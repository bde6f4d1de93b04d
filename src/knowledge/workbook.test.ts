/*
 * Gives readWorkbook raw bytes, typed by hand or written by the xlsx library, and checks the
 * sheets that come out. The first tests compare a whole sheet as one string; the last looks at
 * single cells for merges, numbers and links.
 */
import { utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { readWorkbook } from '#knowledge/workbook.ts';

const texts = ({ rowCount, row }: ReturnType<typeof readWorkbook>[number]) =>
  Array.from({ length: rowCount }, (_, index) => row(index).map(({ text }) => text));

/** "学号,姓名", as Chinese Excel saves it. */
const GB18030 = [0xd1, 0xa7, 0xba, 0xc5, 0x2c, 0xd0, 0xd5, 0xc3, 0xfb, 0x0a];

test.each([
  ['a Chinese CSV file', Uint8Array.of(...GB18030, ...Buffer.from('007,')), '学号,姓名;007,'],
  [
    'a UTF-8 CSV file',
    Buffer.from('\ufeff日期;分数\n2026-01-02;"3;5"'),
    '日期,分数;2026-01-02,3;5',
  ],
  [
    'classes and scores',
    Buffer.from('8-3,3:2,=1+1,1/2,\n="007","=""008""",1e5,TRUE,3%'),
    '8-3,3:2,=1+1,1/2,;007,008,1e5,TRUE,3%',
  ],
  [
    'a web table named .xls',
    Buffer.from('<table><tr><td>8-3</td><td>20260112345678901</td></tr></table>'),
    '8-3,20260112345678901',
  ],
  ['nothing', new Uint8Array(), ''],
])('reads %s', (_kind, bytes, expected) => {
  // A small Buffer may be a view into a larger shared pool, and its `buffer` would be that whole
  // pool. The copy has a buffer of just these bytes.
  const [sheet] = readWorkbook(new Uint8Array(bytes).buffer);
  // Rows are joined by ';', and the cells of a row by ',' as an array turns into text. So
  // '2026-01-02,3;5' is one row whose second cell is '3;5'.
  expect(texts(sheet).join(';')).toBe(expected);
});

test.each([
  ['torn', write(utils.book_new(utils.aoa_to_sheet([[1]])), { type: 'array' }).slice(0, 900)],
  ['no table at all', Uint8Array.of(1, 0, 2, 0).buffer],
])('a file that is %s fails', (_kind, data) => {
  expect(() => readWorkbook(data)).toThrow();
});

test('merged cells, numbers and links come as the workbook has them', () => {
  const grades = utils.aoa_to_sheet([
    ['期中', null],
    ['李子墨', 84],
    ['课标', '宏'],
  ]);
  // Columns 0 to 1 give a colspan of 1 - 0 + 1 = 2. `row` leaves B1 out, while `texts` repeats the
  // text of A1 for it.
  grades['!merges'] = [utils.decode_range('A1:B1')];
  grades.A3.l = { Target: 'https://example.org/' };
  grades.B3.l = { Target: 'javascript:alert(1)' };
  const book = utils.book_new(grades, '成绩');
  utils.book_append_sheet(book, utils.aoa_to_sheet([]), '空');

  const [sheet, empty] = readWorkbook(write(book, { type: 'array' }));
  expect(sheet).toMatchObject({ name: '成绩', columns: ['A', 'B'], firstRow: 1, rowCount: 3 });
  expect(sheet.row(0)).toMatchObject([{ text: '期中', colspan: 2, rowspan: 1 }]);
  expect(sheet.texts(0)).toEqual(['期中', '期中']);
  expect(sheet.row(1)).toMatchObject([{ isNumber: false }, { text: '84', isNumber: true }]);
  expect(sheet.row(2)).toMatchObject([{ link: 'https://example.org/' }, { link: null }]);
  // A sheet without a range counts as A1:A1, which makes one row with an empty text.
  expect(empty.rowCount).toBe(1);
});
