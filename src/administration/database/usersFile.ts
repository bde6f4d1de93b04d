import type { AdminUserRow } from '#api/people.ts';
import { inertCell } from '#base/csv.ts';

const COLUMNS = ['id', 'name', 'email', 'role'] as const;

/** Other programs read this table: every value stands in quotes, one that is missing has none. */
export function usersCsv(users: Partial<AdminUserRow>[]): string {
  const cell = (value: unknown) =>
    value == null ? '' : `"${inertCell(value).replaceAll('"', '""')}"`;
  const rows = users.map((user) => COLUMNS.map((column) => cell(user[column])));
  // Spreadsheets know the letters by the mark at the beginning.
  return `\uFEFF${[COLUMNS, ...rows].map((row) => row.join(',')).join('\n')}`;
}
