import { csvText, parseCsv, plainTitle } from '#base/csv.ts';
import { decodeText } from '#base/decodeText.ts';

/** The columns in which the service reads a list of accounts. */
export const ACCOUNT_IMPORT_COLUMNS = [
  'name',
  'email',
  'phone',
  'role',
  'student_no',
  'school_class_id',
  'parent_email',
  'group',
  'note',
];

/** A list from any spreadsheet, its cells in our columns. Empty when there is nobody in it. */
export function normalizeAccountImportRows(rows: string[][]): string {
  const filled = rows.filter((row) => row.some((cell) => cell.trim()));
  const titles = (filled.at(0) ?? []).map(plainTitle);
  const isHeader = titles.includes('name') || titles.includes('email');
  const columns = ACCOUNT_IMPORT_COLUMNS.map(plainTitle);
  // School offices have titles of their own, such as 姓名, also beside ours. The service knows them.
  const isTheirs = isHeader
    ? titles.some((title) => title && !columns.includes(title))
    : !titles.some((title) => title.includes('@'));
  if (isTheirs) return filled.length > 1 ? csvText(filled, '\n') : '';
  const places = columns.map((column, index) => (isHeader ? titles.indexOf(column) : index));
  const people = (isHeader ? filled.slice(1) : filled).map((row) =>
    places.map((place) => row[place] ?? ''),
  );
  return people.length ? csvText([ACCOUNT_IMPORT_COLUMNS, ...people], '\n') : '';
}

/** What is in a file that was chosen. Numbers such as 0012 stay as they are written. */
export async function readAccountImportFile(file: File): Promise<string> {
  const data = await file.arrayBuffer();
  if (/\.csv$/i.test(file.name) || file.type.includes('csv'))
    return normalizeAccountImportRows(parseCsv(decodeText(data)));

  const { readWorkbook } = await import('#knowledge/workbook.ts');
  const [sheet] = readWorkbook(data);
  // Where merged cells go on below the last student, nobody is left.
  const rows = Array.from({ length: sheet.rowCount }, (_, index) =>
    sheet.row(index).some(({ text }) => text.trim()) ? sheet.texts(index) : [],
  );
  return normalizeAccountImportRows(rows);
}

interface AccountImport {
  schoolId: string;
  /** Empty when the students come into no class, or into those that the list names. */
  classId: string;
  text: string;
}

export const buildAccountImportBody = ({ schoolId, classId, text }: AccountImport) => ({
  school_id: schoolId,
  school_class_id: classId || undefined,
  csv_text: text,
  delivery_types: ['excel'],
  force_password_change: true,
});
