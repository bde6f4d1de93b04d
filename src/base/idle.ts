/**
 * Runs the callback when the browser is next idle, at the latest after `timeout` milliseconds.
 * Browsers without idle callbacks wait for that time, but never more than two seconds.
 * Returns a function that calls it off.
 */
export function runWhenIdle(callback: () => void, timeout = 2000): () => void {
  if (typeof window !== 'undefined' && 'requestIdleCallback' in window) {
    const handle = window.requestIdleCallback(callback, { timeout });
    return () => window.cancelIdleCallback(handle);
  }
  const timer = setTimeout(callback, Math.min(timeout, 2000));
  return () => clearTimeout(timer);
}

/** Lets so many milliseconds pass. */
export const wait = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));
