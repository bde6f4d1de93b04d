/**
 * Rows that were read anew, where they stood before, and new ones below: after a press, none slips under the pointer in
 * place of another.
 */
export function inPlace<Row>(rows: Row[], before: Row[], idOf: (row: Row) => unknown): Row[] {
  const places = new Map(before.map((row, place) => [idOf(row), place]));
  const placeOf = (row: Row) => places.get(idOf(row)) ?? places.size;
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other));
}
