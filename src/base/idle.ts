let held: Set<() => void> | undefined;

/**
 * While the first page comes, a pause of the browser is no idle moment: it waits for the network. Idle
 * work waits until `releaseIdleWork`, or for as many milliseconds.
 */
export function holdIdleWork(atMost = 10_000) {
  held ??= new Set();
  setTimeout(releaseIdleWork, atMost);
}

/**
 * The first page can be used, or begins to show itself. What it has to do for that, and what somebody does
 * there at once, comes before everything idle.
 */
export function releaseIdleWork() {
  const release = () => {
    const begins = held;
    held = undefined;
    for (const begin of begins ?? []) begin();
  };
  setTimeout(() => {
    whenIdle(release, 1000);
    // A question that has been asked is shown, however busy the browser stays.
    setTimeout(release, 1000);
  }, 300);
}

/**
 * For what everybody waits for, only not as much as for the first page itself. It needs no idle moment:
 * somebody may have asked already, and wants to see the question.
 */
export const afterFirstPage = () =>
  held ? new Promise<void>((resolve) => held!.add(resolve)) : Promise.resolve();

/**
 * Runs the callback when the browser is next idle, at the latest after `timeout` milliseconds.
 * Browsers without idle callbacks wait for that time, but never more than two seconds.
 * Returns a function that calls it off.
 */
export function runWhenIdle(callback: () => void, timeout = 2000): () => void {
  if (held) {
    let cancel: () => void = () => held?.delete(begin);
    const begin = () => (cancel = runWhenIdle(callback, timeout));
    held.add(begin);
    return () => cancel();
  }
  return whenIdle(callback, timeout);
}

function whenIdle(callback: () => void, timeout: number) {
  if (typeof window !== 'undefined' && 'requestIdleCallback' in window) {
    const handle = window.requestIdleCallback(callback, { timeout });
    return () => window.cancelIdleCallback(handle);
  }
  const timer = setTimeout(callback, Math.min(timeout, 2000));
  return () => clearTimeout(timer);
}

/** Lets so many milliseconds pass. */
export const wait = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));
