export interface UsageRow {
  id: string;
  /** Compared when the table is sorted by name. */
  name: string;
  count: number;
  tokens: number;
}

export type UsageOrder = 'name' | 'count' | 'tokens' | 'percentage';

export interface UsageSorting {
  by: UsageOrder;
  direction: 'asc' | 'desc';
}

export const BUSIEST_FIRST: UsageSorting = { by: 'count', direction: 'desc' };

/** The same column again turns the order round. Names begin with A, figures with the largest. */
export function sortedBy(column: UsageOrder, { by, direction }: UsageSorting): UsageSorting {
  if (column === by) return { by, direction: direction === 'asc' ? 'desc' : 'asc' };
  return { by: column, direction: column === 'name' ? 'asc' : 'desc' };
}

/** Equal rows stay as the service listed them. */
export function sortUsage<Row extends UsageRow>(rows: Row[], { by, direction }: UsageSorting) {
  const sign = direction === 'asc' ? 1 : -1;
  // The share grows with the count.
  const figure = by === 'tokens' ? 'tokens' : 'count';
  return rows.toSorted(
    (one, other) =>
      sign * (by === 'name' ? one.name.localeCompare(other.name) : one[figure] - other[figure]),
  );
}
