import { csvFileText } from '#base/csv.ts';

/** Saves rows of cells as a CSV file on this device. */
export async function downloadCsvRows(fileName: string, rows: unknown[][]) {
  const { saveAs } = await import('#app/native/files.ts');
  await saveAs(new Blob([csvFileText(rows)], { type: 'text/csv;charset=utf-8;' }), fileName);
}
