import { on } from 'svelte/events';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';

/**
 * For a page that shows what others change: reads it again once somebody was told something, the connection is back,
 * or the person comes back to it. Returns the way to stop.
 */
export function followNews(renew: () => unknown): () => void {
  const look = () => document.hidden || !navigator.onLine || renew();
  const stops = [
    on(window, NOTICES_CHANGED, look),
    on(window, 'online', look),
    on(document, 'visibilitychange', look),
  ];
  return () => stops.forEach((stop) => stop());
}
