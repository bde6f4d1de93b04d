import type { Tokens } from 'marked';
import type { PdfPages } from '#documents/pdfPages.ts';

/** Between two columns, in millimetres like all lengths here. */
const GAP = 5;

/** One line of a cell; `x` counts from the table's left edge. */
export interface PdfCell {
  text: string;
  x: number;
}

/** Narrow columns get what they need, wide ones share the rest. */
function shareRoom(wanted: number[], room: number): number[] {
  const widths: number[] = [];
  const narrowFirst = wanted.map((_, column) => column).sort((a, b) => wanted[a] - wanted[b]);
  let left = room;
  narrowFirst.forEach((column, place) => {
    widths[column] = Math.min(wanted[column], left / (wanted.length - place));
    left -= widths[column];
  });
  return widths;
}

/** The rows of a table, each with its lines, and how wide they are. */
export function setPdfTable(
  pages: PdfPages,
  { header, rows }: Tokens.Table,
  textOf: (cell: Tokens.TableCell) => string,
  room: number,
  size: number,
): { rows: PdfCell[][][]; width: number } {
  const texts = [header, ...rows].map((cells) => cells.map(textOf));
  const gaps = GAP * (header.length - 1);
  // Word by word a line is a little longer than as a whole.
  const wanted = header.map(
    (_, column) => Math.max(...texts.map((row) => pages.widthOf(row[column], size))) + 0.5,
  );
  const widths = shareRoom(wanted, room - gaps);
  const starts = widths.map((_, column) =>
    widths.slice(0, column).reduce((sum, width) => sum + width + GAP, 0),
  );
  const cellsOf = (text: string, column: number): PdfCell[] =>
    pages.wrap(text, widths[column], size).map((line) => {
      const free = widths[column] - pages.widthOf(line, size);
      const share = { left: 0, center: 0.5, right: 1 }[header[column].align ?? 'left'];
      return { text: line, x: starts[column] + free * share };
    });
  return {
    rows: texts.map((row) => {
      const columns = row.map(cellsOf);
      const height = Math.max(...columns.map(({ length }) => length));
      return Array.from({ length: height }, (_, line) =>
        columns.flatMap((cells) => cells[line] ?? []),
      );
    }),
    width: widths.reduce((sum, width) => sum + width, gaps),
  };
}
