import { type CellObject, utils, type WorkSheet } from '@e965/xlsx';
import { openWorkbook } from '#base/openWorkbook.ts';
import { safeWebUrl } from '#base/webUrl.ts';

export interface SheetCell {
  text: string;
  isNumber: boolean;
  /** A page on the web, or a mail address. */
  link: string | null;
  colspan?: number;
  rowspan?: number;
}

export interface Sheet {
  name: string;
  /** The letters above the columns. */
  columns: string[];
  /** The number beside the first row. */
  firstRow: number;
  rowCount: number;
  /** The cells of a row from 0 on, without those that lie under a merged one. */
  row: (index: number) => SheetCell[];
  /** One text for each column: what lies under a merged cell has the text of that. */
  texts: (index: number) => string[];
}

/** Places in the workbook, or files beside it, cannot be reached from here. */
const linkOf = (target = '') => (/^mailto:/i.test(target) ? target : safeWebUrl(target));

export function readWorkbook(data: ArrayBuffer): Sheet[] {
  const workbook = openWorkbook(new Uint8Array(data));
  return workbook.SheetNames.map((name) => describe(name, workbook.Sheets[name]));
}

/** Texts have no cells of a kind, only what is written there. */
const isNumber = ({ t, w = '' }: CellObject) =>
  t === 'n' || (t === 's' && /^-?\d[\d,]*(\.\d+)?%?$/.test(w));

const textOf = (cell?: CellObject) => (cell ? utils.format_cell(cell) : '');

function describe(name: string, sheet: WorkSheet): Sheet {
  const { s: start, e: end } = utils.decode_range(sheet['!ref'] ?? 'A1:A1');
  const cells: CellObject[][] = sheet['!data'] ?? [];
  const merges = sheet['!merges'] ?? [];
  const columns = Array.from({ length: end.c - start.c + 1 }, (_, index) =>
    utils.encode_col(start.c + index),
  );

  /** What finds the merged cell that covers a column of this line. */
  function mergedIn(line: number) {
    const merged = merges.filter(({ s, e }) => s.r <= line && line <= e.r);
    return (column: number) => merged.find(({ s, e }) => s.c <= column && column <= e.c);
  }

  function row(index: number): SheetCell[] {
    const line = start.r + index;
    const areaOver = mergedIn(line);
    const shown: SheetCell[] = [];
    for (let column = start.c; column <= end.c; column++) {
      const area = areaOver(column);
      if (area && (area.s.r < line || area.s.c < column)) continue;
      const cell = cells[line]?.[column];
      shown.push({
        text: textOf(cell),
        isNumber: Boolean(cell && isNumber(cell)),
        link: linkOf(cell?.l?.Target),
        colspan: area && area.e.c - area.s.c + 1,
        rowspan: area && area.e.r - area.s.r + 1,
      });
    }
    return shown;
  }

  function texts(index: number): string[] {
    const line = start.r + index;
    const areaOver = mergedIn(line);
    return columns.map((_, place) => {
      const column = start.c + place;
      const { r, c } = areaOver(column)?.s ?? { r: line, c: column };
      return textOf(cells[r]?.[c]);
    });
  }

  return {
    name,
    columns,
    firstRow: start.r + 1,
    rowCount: end.r - start.r + 1,
    row,
    texts,
  };
}
