import { toErrorMessage } from '#api/errorText.ts';
import { API_ORIGIN, PLATFORM_API_BASE } from '#api/origin.ts';
import { sanitizeProtectedUrl } from '#api/protectedResources.ts';
import { JSON_BOTH_WAYS, path, readJson, tokenClient, withQuery } from '#api/request.ts';
import { isRecord } from '#base/records.ts';

// Short posts of the community, with their likes, comments and notices.

export const MOMENTS_API_BASE = `${PLATFORM_API_BASE}/learning/moments`;

/** What `new Date()` can read. */
type DateValue = string | number;

/** A person as the community knows them. */
export interface MomentUser {
  /** "unknown" where nobody is known. */
  id: string;
  nickname: string;
  avatar?: string;
  coverImage?: string;
  signature?: string;
}

export interface MomentImageItem {
  url: string;
  thumbnail?: string;
  /** Pixels. */
  width?: number;
  height?: number;
}

export interface MomentLike {
  userId: string;
  userName: string;
}

export interface MomentComment {
  id: string;
  userId: string;
  userName: string;
  content: string;
  /** Whose comment it answers. */
  targetUserName?: string;
}

/** The comment that a reply answers. */
export type MomentReplyTarget = Pick<MomentComment, 'id' | 'userId' | 'userName'>;

export interface Moment {
  id: string;
  userId: string;
  author?: MomentUser;
  content: string;
  images: string[];
  /** The same images with what a list needs. */
  imageItems?: MomentImageItem[];
  location?: string;
  createdAt: DateValue;
  likes: MomentLike[];
  /** The newest last. */
  comments: MomentComment[];
  /** May delete it, though somebody else wrote it. */
  canDelete?: boolean;
}

export interface MomentNotification {
  id: string;
  /** "like", "comment" (both on one's own moment), "reply" to a comment, "mention" of a new moment. */
  type: string;
  fromUser: MomentUser;
  momentId: string;
  content?: string;
  isRead: boolean;
  createdAt: DateValue;
}

export interface MomentsBootstrap {
  currentUser: MomentUser;
  users?: MomentUser[];
}

export interface MomentPage {
  items: Moment[];
  nextCursor?: string | null;
  hasMore: boolean;
}

export interface MomentNotificationPage {
  items: MomentNotification[];
  nextCursor?: string | null;
  hasMore: boolean;
  unreadCount: number;
}

export type MomentVisibility = 'public' | 'private' | 'partial' | 'exclude';

export interface MomentCreation {
  content: string;
  file_ids: string[];
  location?: string;
  visibility: MomentVisibility;
  visible_user_ids: string[];
  excluded_user_ids: string[];
  mentioned_user_ids: string[];
  /** By which the service knows a post that is sent again. */
  client_nonce: string;
}

const ADDRESSES = ['avatar', 'coverImage', 'thumbnail', 'url'];

/** Gives every picture in an answer an address that can be loaded. */
export function normalizeMomentUrls(value: unknown, key = '', base = API_ORIGIN): unknown {
  if (Array.isArray(value)) {
    return value.map((item) =>
      typeof item === 'string' && key === 'images'
        ? resolveMomentUrl(item, base)
        : normalizeMomentUrls(item, key, base),
    );
  }
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).map(([name, field]) => [
    name,
    typeof field === 'string' && ADDRESSES.includes(name)
      ? resolveMomentUrl(field, base)
      : normalizeMomentUrls(field, name, base),
  ]);
  return Object.fromEntries(fields);
}

function resolveMomentUrl(address: string, base: string): string {
  const clean = sanitizeProtectedUrl(address, base);
  if (!clean.trim().startsWith('/')) return clean;
  const home = `${base.replace(/\/+$/, '')}/`;
  return URL.canParse(clean, home) ? new URL(clean, home).href : address;
}

const moments = tokenClient({
  base: MOMENTS_API_BASE,
  headers: JSON_BOTH_WAYS,
  alwaysAuthorize: true,
  read: async (response) => normalizeMomentUrls(await readJson(response)),
  explain: (failure, status) => toErrorMessage(failure, `Request failed with status ${status}`),
});

const pageAt = (
  target: ReturnType<typeof path>,
  cursor: string | null | undefined,
  limit: number,
) => withQuery(target, { limit, cursor: cursor || null });

export const getMomentsBootstrap = (token: string) =>
  moments.get<MomentsBootstrap>(token, path`/bootstrap`);

export const getMomentsFeed = (token: string, cursor?: string | null, limit = 10) =>
  moments.get<MomentPage>(token, pageAt(path`/feed`, cursor, limit));

export const createMoment = (token: string, moment: MomentCreation) =>
  moments.post<Moment>(token, path``, moment);

export const getMomentById = (token: string, id: string) =>
  moments.get<Moment>(token, path`/${id}`);

export const updateMomentById = (token: string, id: string, changes: { content?: string }) =>
  moments.patch<Moment>(token, path`/${id}`, changes);

export const deleteMomentById = (token: string, id: string) => moments.remove(token, path`/${id}`);

export const likeMoment = (token: string, id: string) =>
  moments.post<Moment>(token, path`/${id}/like`, {});

export const unlikeMoment = (token: string, id: string) =>
  moments.remove<Moment>(token, path`/${id}/like`);

export const createMomentComment = (
  token: string,
  id: string,
  comment: { content: string; parent_comment_id?: string },
) => moments.postOnce<Moment>(token, path`/${id}/comments`, comment);

export const deleteMomentComment = (token: string, id: string, commentId: string) =>
  moments.remove<Moment>(token, path`/${id}/comments/${commentId}`);

export const getUserAlbum = (token: string, userId: string, cursor?: string | null, limit = 10) =>
  moments.get<MomentPage>(token, pageAt(path`/users/${userId}/album`, cursor, limit));

export const getMomentNotifications = (token: string, cursor?: string | null, limit = 20) =>
  moments.get<MomentNotificationPage>(token, pageAt(path`/notifications`, cursor, limit));

export const markMomentNotificationsRead = (
  token: string,
  { ids = [], all = false }: { ids?: string[]; all?: boolean },
) => moments.post<{ unreadCount: number }>(token, path`/notifications/read`, { ids, all });

export const deleteMomentNotification = (token: string, id: string) =>
  moments.remove<{ unreadCount: number }>(token, path`/notifications/${id}`);
