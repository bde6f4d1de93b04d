import { path, sessionClient, withQuery } from '#api/request.ts';

const learning = sessionClient();

/** Title and content are markdown. */
export interface TeachingNotification {
  id: string;
  title: string;
  content?: string;
  /** A path of the client. */
  action_url?: string;
  /** It asks whether the person wants a place in a school, a class or a classroom, or is a student's parent. */
  invitation_id?: string;
  is_read: boolean;
  /** Unix seconds. */
  created_at: number;
}

export const listTarnisNotifications = (limit = 50) =>
  learning.get<{ notifications?: TeachingNotification[]; unread_count?: number }>(
    withQuery(path`/learning/notifications/me`, { limit }),
  );

export const markTarnisNotificationRead = (notificationId: string) =>
  learning.post(path`/learning/notifications/${notificationId}/read`);

export const markAllTarnisNotificationsRead = () =>
  learning.post(path`/learning/notifications/read-all`);

export const deleteTarnisNotification = (notificationId: string) =>
  learning.remove(path`/learning/notifications/${notificationId}`);

/** Until then the place is only offered. Answers what the person is now, such as a "parent". */
export const acceptInvitation = (invitationId: string) =>
  learning.postOnce<{ role: string }>(path`/learning/invitations/${invitationId}/accept`);

export const declineInvitation = (invitationId: string) =>
  learning.postOnce(path`/learning/invitations/${invitationId}/decline`);
