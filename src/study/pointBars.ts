const SHORTEST = 6;

/** How long the bar of each count is, in percent of the largest. */
export function barsOf(counts: number[]): number[] {
  const largest = Math.max(0, ...counts);
  return counts.map((count) =>
    largest ? Math.min(100, Math.max(SHORTEST, Math.round((count / largest) * 100))) : 0,
  );
}
