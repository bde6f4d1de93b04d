import type { Tokens } from 'marked';

/**
 * The numbers of a list's items. They may leave some out, as in "1. A 3. C 7. B", the answers to three
 * questions. Where a number doesn't rise, it is counted on.
 */
export function listNumbers({ items, start }: Tokens.List): number[] {
  let last = (Number(start) || 1) - 1;
  return items.map(({ raw }) => (last = Math.max(last + 1, Number.parseInt(raw) || 0)));
}
