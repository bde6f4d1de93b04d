import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Moment, Notice, Person } from '../records.ts';
import { maySee, profileFor } from './moments.ts';

/** What somebody did: liked or commented on a moment, answered a comment, or wants a moment to be seen. */
export type Deed = 'like' | 'comment' | 'reply' | 'mention';

interface News {
  moment: Moment;
  text?: string;
  comment_id?: string;
  created_at?: number;
  read_at?: number | null;
}

/** Tells one person what another did. Nobody hears of a moment that they may not see, or of themselves. */
export function tell(
  { notices, people }: Platform,
  owner: string,
  deed: Deed,
  from: Pick<Person, 'id' | 'name'>,
  { moment, text = '', created_at = now(), ...more }: News,
) {
  const reader = people.get(owner);
  if (!reader || owner === from.id || !maySee(reader, moment)) return;
  notices.put({
    id: randomUUID(),
    owner,
    source: 'community',
    category: deed,
    // Readers get a sentence in their own language.
    title: `@${deed} ${from.name}`,
    text,
    link: `/community?moment=${encodeURIComponent(moment.id)}`,
    read_at: null,
    from_user_id: from.id,
    moment_id: moment.id,
    created_at,
    ...more,
  });
}

/** What was taken back is no news any more. */
export function withdraw({ notices }: Platform, match: Partial<Notice> & { moment_id: string }) {
  notices.deleteAll(match);
}

/** A notice as the community's own list shows it. */
export function newsOf(platform: Platform, viewer: Person, notice: Notice) {
  const from = platform.people.get(notice.from_user_id ?? '');
  return {
    id: notice.id,
    type: notice.category,
    fromUser: from ? profileFor(platform, viewer, from) : { id: 'unknown', nickname: '未知用户' },
    momentId: notice.moment_id,
    content: notice.text || undefined,
    isRead: notice.read_at !== null,
    createdAt: notice.created_at * 1000,
  };
}
