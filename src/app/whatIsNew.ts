import { on } from 'svelte/events';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';

/** Who comes back to a tab comes back to its window, too: that is one return. */
const AT_ONCE = 1000;

/**
 * For what another window or device may have changed: reads it again once the connection is back, or the person comes
 * back to the page, perhaps from a window beside it. Returns the way to stop.
 */
export function followReturn(renew: () => unknown): () => void {
  let last = -Infinity;
  function look() {
    if (document.hidden || !navigator.onLine || performance.now() - last < AT_ONCE) return;
    last = performance.now();
    renew();
  }
  const stops = [
    on(window, 'online', look),
    on(window, 'focus', look),
    on(document, 'visibilitychange', look),
  ];
  return () => stops.forEach((stop) => stop());
}

/** For a page that shows what others change: reads it again also once somebody was told something. */
export function followNews(renew: () => unknown): () => void {
  const stops = [
    followReturn(renew),
    on(window, NOTICES_CHANGED, () => document.hidden || !navigator.onLine || renew()),
  ];
  return () => stops.forEach((stop) => stop());
}
