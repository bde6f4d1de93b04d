import { writable } from 'svelte/store';
import { path, sessionClient } from '#api/request.ts';

const notifications = sessionClient();

export interface NotificationSummary {
  total_unread: number;
  sources?: {
    /** "learning", "engagement", "community" or another. */
    key: string;
    unread?: number;
    /** `created_at` is in Unix seconds; a value above 1e11 is in milliseconds. */
    latest?: { title: string; created_at: number } | null;
  }[];
}

/** The window event after which every count and every open list of notices asks anew. */
export const NOTICES_CHANGED = 'tarnis:notification-refresh';

/** The last summary that arrived. */
export const notificationSummary = writable<NotificationSummary | null>(null);

const KEPT_FOR = 60_000;
let held: Promise<NotificationSummary | null> | undefined;

/** Asks for the unread counts; without `force` an answer of the last minute will do. Never fails. */
export function refreshNotificationSummary(force = true): Promise<NotificationSummary | null> {
  if (held && !force) return held;
  const request = notifications
    .get<NotificationSummary>(path`/notifications/summary`)
    .catch(() => null)
    .then((summary) => {
      // A later request knows better.
      if (summary && held === request) notificationSummary.set(summary);
      setTimeout(() => {
        if (held === request) held = undefined;
      }, KEPT_FOR);
      return summary;
    });
  held = request;
  return request;
}

/** For when its person leaves. An answer that is on its way no longer counts. */
export function forgetNotificationSummary() {
  held = undefined;
  notificationSummary.set(null);
}

export function getSourceUnread(summary: NotificationSummary | null | undefined, key: string) {
  const source = key === 'teaching' ? 'learning' : key;
  return summary?.sources?.find((entry) => entry.key === source)?.unread ?? 0;
}
