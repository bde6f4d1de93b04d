/** The rows of a CSV file, blank ones left out. */
export const parseCsv = (text: string) => numberedCsvRows(text).map(({ cells }) => cells);

/**
 * The same with the number that each row has in a spreadsheet. Cells may hold commas, quotes and line breaks in
 * quotes; spreadsheets of some countries separate them by semicolons or tabs instead.
 */
export function numberedCsvRows(text: string): { number: number; cells: string[] }[] {
  const source = text.replace(/^\uFEFF/, '');
  const usual = separatorIn(lineAt(source, 0));
  let separator = usual;
  const rows: { number: number; cells: string[] }[] = [];
  let number = 0;
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  const endRow = () => {
    row.push(asTyped(cell));
    number += 1;
    if (row.some(Boolean)) rows.push({ number, cells: row });
    row = [];
    cell = '';
  };
  /**
   * Rows that are copied out of a spreadsheet have tabs, also below titles with commas. A tab beside a comma
   * separates nothing: school systems put one to long numbers, so that spreadsheets keep all digits.
   */
  const beginRow = (at: number) => {
    const line = lineAt(source, at).replaceAll(QUOTED, '$1');
    const isPasted = line.split(usual).some((cell) => cell.trim().includes('\t'));
    if (line.includes(usual) && !isPasted) separator = usual;
    else separator = line.includes('\t') ? '\t' : separatorIn(line);
  };
  for (let at = 0; at < source.length; at++) {
    const sign = source[at];
    if (isQuoted) {
      if (sign !== '"') cell += sign;
      else if (source[at + 1] === '"') cell += source[++at];
      else isQuoted = false;
    } else if (sign === '"' && !cell.trim()) {
      cell = '';
      isQuoted = true;
    } else if (sign === separator) {
      row.push(asTyped(cell));
      cell = '';
    } else if (sign === '\n') {
      endRow();
      beginRow(at + 1);
    } else if (sign !== '\r') cell += sign;
  }
  endRow();
  return rows;
}

/** A quoted cell with the separator before it. It may go on in the next line. */
const QUOTED = /(^|[\t,;，])[^\S\t]*"(?:[^"]|"")*(?:"|$)/g;

const lineAt = (text: string, at: number) => {
  const end = text.indexOf('\n', at);
  return text.slice(at, end < 0 ? undefined : end);
};
const separatorIn = (header: string) =>
  [',', ';', '\t', '，'].find((sign) => header.includes(sign)) ?? ',';

/**
 * A list and its titles. Above them may stand what the list is called, or the titles that a form began with before
 * somebody pasted their own.
 */
export function titledRows(text: string, isTitle: (cell: string) => boolean) {
  const rows = numberedCsvRows(text);
  let at = rows.findIndex(({ cells }) => cells.some(isTitle));
  while (rows.at(at + 1)?.cells.some(isTitle)) at += 1;
  const titles = rows[at]?.cells ?? [];
  const own = ofFamily(rows[at - 1]?.cells ?? [], titles);
  // What leaves nothing to the pupils is what the list is called, such as 家庭联系册 with a date beside it.
  const isName = own[0] !== titles[0] && !own.some(isTitle);
  return { titles: isName ? titles : own, rows: rows.slice(at + 1) };
}

/** In titles of two rows, what stands below 家长 is not the pupil's own: 手机号 is 家长手机号 there. */
function ofFamily(above: string[], titles: string[]) {
  let group = '';
  return titles.map((title, place) => {
    group = above[place] || group;
    // "联系人：王老师" and 家庭情况登记表 stand above a list, too, and say nothing of its columns.
    const isTheirs = /^(家长|家庭|监护人|父|母|亲属|.{0,2}联系人)(?!.*[册表录]|[^（(]*[:：].)/.test(
      group,
    );
    return isTheirs && title !== group ? group + title : title;
  });
}

/** "E-mail", "姓 名" and "邮箱*" as email, 姓名 and 邮箱. */
export const plainTitle = (title: string) => title.toLowerCase().replaceAll(/[\s*＊★_-]+/g, '');

const NUMBER = /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?%?$/i;

/**
 * A text of a cell that spreadsheets take for a text: with an apostrophe before it they don't run one that looks
 * like a formula. Whoever reads the file with `parseCsv` gets it without.
 */
export function inertCell(value: unknown): string {
  const text = String(value ?? '');
  return /^'*\s*[=+\-@]/.test(text) && !NUMBER.test(text) ? `'${text}` : text;
}

const asTyped = (cell: string) => cell.trim().replace(/^'(?='*\s*[=+\-@])/, '');

/** Rows as CSV: what holds a comma, a quote, a tab or a line break stands in quotes. */
export const csvText = (rows: unknown[][], lineEnd = '\r\n'): string =>
  rows.map((row) => row.map(quoteCsvCell).join(',')).join(lineEnd);

export function quoteCsvCell(value: unknown): string {
  const text = inertCell(value);
  return /[",\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** The same as a file: by the mark at its beginning spreadsheet programs read its letters right. */
export const csvFileText = (rows: unknown[][]) => `\uFEFF${csvText(rows)}`;
