import { on } from 'svelte/events';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';

/**
 * For what another window or device may have changed: reads it again once the connection is back, or the person comes
 * back to the page. Returns the way to stop.
 */
export function followReturn(renew: () => unknown): () => void {
  const look = () => document.hidden || !navigator.onLine || renew();
  const stops = [on(window, 'online', look), on(document, 'visibilitychange', look)];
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
