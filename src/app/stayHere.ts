/** Ways that have ended where they began, by their `complete`. */
const ended = new WeakSet<Promise<void>>();

/** Ends a way that only closed something over the page: no form asks whether it may be left. */
export function stayHere({ cancel, complete }: { cancel: () => void; complete: Promise<void> }) {
  ended.add(complete);
  cancel();
}

export const staysHere = (complete: Promise<void>) => ended.has(complete);
