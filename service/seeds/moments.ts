/*
 * Fills in people's profiles, then stores their moments with pictures and comments, and tells
 * those concerned about likes and comments. Everybody named must already be stored. The data
 * counts in seconds: moments and their comments are stored in milliseconds, while the news keeps
 * seconds.
 */
import { readFileSync } from 'node:fs';
import { tell } from '../community/news.ts';
import { storeMomentPicture } from '../community/pictures.ts';
import type { Platform } from '../platform.ts';
import type { Moment, Person } from '../records.ts';
import { world } from './world.ts';

interface MomentsWorld {
  profiles: Pick<Person, 'id' | 'bio' | 'cover'>[];
  moments: (Omit<Moment, 'pictures' | 'visible_user_ids' | 'excluded_user_ids'> & {
    pictures: { name: string; width: number; height: number }[];
  })[];
}

/** Older news has been read. */
const UNREAD_SINCE = 3 * 86_400;

/** What the school shares with each other, and who has heard of what. */
export function seedMoments(platform: Platform) {
  const { moments, people } = platform;
  const { profiles, moments: list } = world<MomentsWorld>('moments');
  for (const { id, ...profile } of profiles) people.change(id, profile);

  for (const { pictures, created_at, comments, ...fields } of list) {
    const moment = moments.put({
      visible_user_ids: [],
      excluded_user_ids: [],
      ...fields,
      pictures: pictures.map(({ name, ...size }, index) => {
        const file = new URL(`./world/pictures/${name}.webp`, import.meta.url);
        const picture = { type: 'image/webp', bytes: readFileSync(file), ...size };
        // The position in the list is part of the picture's id, so the pictures of one moment stay
        // apart.
        return storeMomentPicture(platform, `${fields.id}.${index}`, picture);
      }),
      comments: comments.map((comment) => ({ ...comment, created_at: comment.created_at * 1000 })),
      created_at: created_at * 1000,
    });
    // News older than three days counts as read at the time it came; anything later stays unread.
    const news = (time: number) => {
      const isRead = time < Date.now() / 1000 - UNREAD_SINCE;
      return { moment, created_at: time, read_at: isRead ? time : null };
    };
    for (const [index, id] of moment.liked_user_ids.entries()) {
      // Likes carry no time in the data, so they follow the moment at steps of 700 seconds, but
      // never later than now. For a moment 1,000 seconds old, the first like falls 700 seconds
      // after it and the second, due at 1,400, falls on now.
      const time = Math.min(created_at + (index + 1) * 700, Math.floor(Date.now() / 1000));
      tell(platform, moment.owner, 'like', people.get(id)!, news(time));
    }
    for (const { id, user_id, target_user_id, content, created_at: time } of comments) {
      const told = { ...news(time), text: content, comment_id: id };
      const from = people.get(user_id)!;
      // Whoever is answered hears of a reply. The moment's owner is left out here because the line
      // below tells them of every comment, and they would hear of it twice.
      if (target_user_id && target_user_id !== moment.owner) {
        tell(platform, target_user_id, 'reply', from, told);
      }
      tell(platform, moment.owner, 'comment', from, told);
    }
  }
}
