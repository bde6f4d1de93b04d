import {
  ACCEPT_JSON,
  JSON_BOTH_WAYS,
  path,
  readFailure,
  readJson,
  sessionClient,
  withQuery,
} from '#api/request.ts';
import { asRecord } from '#base/records.ts';

// Reminders and streaks. A refused call throws an error with the service's own words.

const engagement = sessionClient({
  headers: (hasBody) => (hasBody ? JSON_BOTH_WAYS : ACCEPT_JSON),
  async read(response) {
    if (response.ok) return readJson(response);
    throw await readFailure(response, (failure, status) => {
      const { error, detail } = asRecord(failure);
      return String(asRecord(error).message || detail || `HTTP ${status}`);
    });
  },
});

export interface EngagementNotification {
  id: string;
  title: string;
  body?: string;
  category?: string;
  /** A path of the client. */
  link?: string;
  /** Unix seconds; empty while unread. */
  read_at?: number | null;
}

export const listEngagementNotifications = ({
  unreadOnly = false,
  limit = 50,
}: { unreadOnly?: boolean; limit?: number } = {}) =>
  engagement.get<{ items?: EngagementNotification[]; unread_count?: number }>(
    withQuery(path`/engagement/notifications`, { unread_only: unreadOnly, limit }),
  );

/** One notification, or all of them. */
export const markEngagementNotificationsRead = (notificationId?: string | null, all = false) =>
  engagement.post(path`/engagement/notifications/read`, {
    notification_id: (!all && notificationId) || undefined,
    read_all: all || !notificationId,
  });
