/*
 * Builds files in memory and follows them through `readAccountImportFile` to the CSV text for the
 * service. A list whose titles are all known, or that has none, comes back in our nine columns; a
 * list with other titles keeps its own. A list without people gives an empty text.
 */
import { utils, write } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { ACCOUNT_IMPORT_COLUMNS, readAccountImportFile } from '#console/accountImport.ts';

const HEADER = ACCOUNT_IMPORT_COLUMNS.join(',');
/**
 * The file has no type, so the ending alone, in capitals here, must show that it is CSV.
 */
const csv = (...parts: BlobPart[]) => new File(parts, 'list.CSV');
/** "李伟" as Chinese spreadsheet programs save them. */
const GBK = new Uint8Array([0xc0, 0xee, 0xce, 0xb0]);

function workbook(rows: string[][], ...merged: string[]) {
  const sheet = utils.aoa_to_sheet(rows);
  sheet['!merges'] = merged.map(utils.decode_range);
  const book = utils.book_new(sheet, 'Students');
  return new File([write(book, { type: 'array', bookType: 'xlsx' })], 'list.xlsx');
}

test.each([
  [
    'our own template, filled in',
    csv('\uFEFFemail,name,student_no,school_class_id\r\nli@example.com,"Li, Wei",0012,c1'),
    '"Li, Wei",li@example.com,,,0012,c1,,,',
  ],
  [
    'titles as people write them',
    csv('E-mail;Student No;Name\nli@example.com;7;Li'),
    'Li,li@example.com,,,7,,,,',
  ],
  [
    'people from the first row on, whatever their notes say',
    csv('Li,li@example.com,,,,,,group,note'),
    'Li,li@example.com,,,,,,group,note',
  ],
  [
    'a spreadsheet',
    workbook([['Student No', 'Name'], [], ['0012', 'Li "Wei"']]),
    '"Li ""Wei""",,,,0012,,,,',
  ],
  ['another encoding', csv('name,email\n', GBK, ',li@example.com'), '李伟,li@example.com,,,,,,,'],
])('%s', async (_, file, row) => {
  expect(await readAccountImportFile(file)).toBe(`${HEADER}\n${row}`);
});

test('what a merged cell covers has its text, and nobody is left where it goes on below them', async () => {
  const list = [
    ['班级', '备注', '姓名'],
    ['七班', '住校', '安'],
    ['', '', '宁'],
    ['', '走读', '远'],
    ['', '', ''],
  ];
  // A2:A5 reaches the last row, which has no text of its own and so is dropped. B2:B3 ends above
  // 走读, which therefore stays.
  expect(await readAccountImportFile(workbook(list, 'A2:A5', 'B2:B3'))).toBe(
    '班级,备注,姓名\n七班,住校,安\n七班,住校,宁\n七班,走读,远',
  );
});

// One title that isn't ours is enough to leave the whole list alone, even beside Email, which is.
test.each(['学号,姓名,邮箱', '学号,姓名,Email'])(
  'a list with the titles %s goes to the service as it is',
  async (titles) => {
    const list = `${titles}\n0012,李伟,li@example.com`;
    expect(await readAccountImportFile(csv(list))).toBe(list);
  },
);

// A row of blanks counts as no row, so only the titles are left.
test.each(['name,email\n\n , \n', '姓名,邮箱\n'])('there is nobody in %j', async (list) => {
  expect(await readAccountImportFile(csv(list))).toBe('');
});
