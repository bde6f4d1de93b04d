import { type CellObject, read } from '@e965/xlsx';
import { decodeText, isReadable } from '#base/decodeText.ts';

const isZip = ([p, k, kind]: Uint8Array) => p === 0x50 && k === 0x4b && kind < 9;
const isOldExcel = ([d, o]: Uint8Array) => d === 0xd0 && o === 0xcf;

const OPTIONS = { dense: true, nodim: true, dateNF: 'yyyy-mm-dd' };

/** Excel and CSV files, also web tables that call themselves Excel. Throws for others. */
export const openWorkbook = (bytes: Uint8Array) =>
  isZip(bytes) || isOldExcel(bytes) ? read(bytes, { ...OPTIONS, type: 'array' }) : openText(bytes);

/** What a text holds stays as it is written: class 8-3 is no date, and 3:2 no time. */
function openText(bytes: Uint8Array) {
  const text = decodeText(bytes);
  if (!isReadable(text)) throw new Error('Neither a workbook nor a text');
  const workbook = read(text, { ...OPTIONS, type: 'string', raw: true });
  for (const sheet of Object.values(workbook.Sheets)) {
    const cells: CellObject[] = sheet['!data']?.flat() ?? [];
    // Programs write ="007" so that Excel keeps the zeros.
    for (const cell of cells) if (cell) cell.w = cell.w?.replace(/^="([^"]*)"$/, '$1');
  }
  return workbook;
}
