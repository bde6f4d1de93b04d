const order = new Intl.Collator(undefined, {
  numeric: true,
  sensitivity: 'case',
  caseFirst: 'upper',
});

/** Whether `candidate` is older than `reference`. "0.0.0" means unknown and is never older. */
export function isOlderVersion(reference: string, candidate: string): boolean {
  return candidate !== '0.0.0' && order.compare(candidate, reference) < 0;
}
