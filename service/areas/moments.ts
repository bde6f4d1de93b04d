/*
 * Serves the moments of a community: feeds, pictures, publishing, likes, comments and the notices
 * about them. A moment carries its likes and comments inside its own record, so each of these
 * actions rewrites a list on it. Visibility is asked wherever a moment is read. Notices are told
 * or withdrawn in the same transaction as the change they report. Publishing may be repeated by
 * the page, and a nonce, together with a map of requests still at work, makes repeats end in the
 * same moment.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  incomplete,
  type Json,
  notFound,
  now,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import { maySee, mayRemove, profileFor, momentOf, removeMoment } from '../community/moments.ts';
import { newsOf, tell, withdraw } from '../community/news.ts';
import {
  type PreparedPicture,
  preparePicture,
  serveMomentPicture,
  storeMomentPicture,
} from '../community/pictures.ts';
import { mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Moment, Notice } from '../records.ts';

const MOST_PICTURES = 9;
/**
 * Compared with the string's length, which counts UTF-16 units, so many emoji count as two.
 */
const LONGEST_TEXT = 1500;
const LONGEST_COMMENT = 300;
/**
 * A longer location is cut to this, whereas a longer text or comment is refused.
 */
const LONGEST_LOCATION = 60;
/** So many of the newest moments tell who can be chosen as a reader. */
const ACQUAINTANCES = 1000;
/**
 * Only "partial" keeps the list of chosen readers and only "exclude" the list of those left out;
 * publish stores an empty list in the other cases.
 */
const VISIBILITIES = ['public', 'private', 'partial', 'exclude'] as const;

/** Short posts with pictures, likes and comments, each for those whom its author chose. */
export function moments(platform: Platform) {
  const { moments, notices, people, settings, store } = platform;
  // The id is passed explicitly where the path holds more than the id of a moment, as with
  // pictures.
  const seen = (c: Context<Visit>, id?: string) => permitted(c, moments, maySee, id);
  const answer = (c: Context<Visit>, moment: Moment) =>
    c.json(momentOf(platform, c.var.person, moment));

  /** One page of what the person may see, the newest first. */
  const pageOf = (c: Context<Visit>, match: Partial<Moment> = {}) => {
    const { limit, cursor } = c.req.query();
    const size = sizeOf(limit, 10);
    // The cursor is the time of the last moment already sent. Without one, or with one that is no
    // number, the page starts at the newest.
    const before = Number(cursor) || Infinity;
    const found = moments.all(match, {
      latest: 'created_at',
      where: (moment) => moment.created_at < before && maySee(c.var.person, moment),
      count: size + 1,
    });
    // One more than needed was asked for, just to learn whether the list goes on: for a size of
    // 10, eleven found moments mean ten are sent and hasMore is true.
    const items = found.slice(0, size);
    const hasMore = found.length > size;
    return c.json({
      items: items.map((moment) => momentOf(platform, c.var.person, moment)),
      nextCursor: hasMore ? String(items.at(-1)!.created_at) : null,
      hasMore,
    });
  };

  const newsFor = (c: Context<Visit>) =>
    notices
      .all({ owner: c.var.person.id, source: 'community' })
      .toSorted((one, other) => other.created_at - one.created_at);
  const unread = (c: Context<Visit>) => ({
    unreadCount: newsFor(c).filter(({ read_at }) => read_at === null).length,
  });

  /** A page that got no answer asks again while the first request may still be at work. */
  const publishing = new Map<string, Promise<Moment>>();

  return new Hono<Visit>()
    .use(active)
    .use(async (c, next) => {
      // What was told before can still be read and cleared away.
      const isNews = c.req.path.includes('/moments/notifications');
      if (!isNews && !settings.read('policy').ENABLE_TARNIS_MOMENTS) {
        refuse(c, 403, '管理员关闭了动态。', 'Moments are turned off.');
      }
      await next();
    })

    .get('/bootstrap', (c) => {
      const { person } = c.var;
      const latest = moments.all(
        {},
        { latest: 'created_at', where: (moment) => maySee(person, moment), count: ACQUAINTANCES },
      );
      // The set keeps the order of first appearance, so whoever posted last comes first. Authors
      // whose account is gone drop out.
      const authors = [...new Set(latest.map(({ owner }) => owner))]
        .map((id) => people.get(id))
        .filter((author) => author !== undefined);
      return c.json({
        currentUser: profileFor(platform, person, person),
        users: authors.map((author) => profileFor(platform, person, author)),
      });
    })
    .get('/feed', (c) => pageOf(c))
    .get('/users/:id/album', (c) => pageOf(c, { owner: c.req.param('id') }))
    .get('/images/:id/content', (c) => {
      // A picture's id is the moment's id, a dot and the position, as publish builds it. Going
      // through the moment means that its pictures are shown only to those who may see it.
      const [id, index] = c.req.param('id').split('.');
      return serveMomentPicture(c, platform, seen(c, id), Number(index)) ?? notFound(c);
    })

    .post('/', async (c) => {
      const form = await bodyOf(c);
      // Without a nonce from the page each request gets its own, so two such requests publish
      // twice.
      const nonce = textOf(form.client_nonce) || randomUUID();
      // The person is part of the key, so equal nonces of two people never meet.
      const key = `${c.var.person.id} ${nonce}`;
      const running =
        publishing.get(key) ??
        publish(c, platform, form, nonce).finally(() => publishing.delete(key));
      // Nothing is awaited between looking into the map and this line, so a second request can't
      // slip in between. The entry goes away on success and on failure: after a success publish
      // finds the stored moment by its nonce, and after a failure a repeat starts anew.
      publishing.set(key, running);
      return answer(c, await running);
    })

    .get('/notifications', (c) => {
      const list = newsFor(c);
      const [id, time] = (c.req.query('cursor') ?? '').split('@');
      // With the third notice as cursor the index is 2 and the page starts at 3. Without a cursor
      // nothing is found, and -1 + 1 starts it at 0.
      const known = list.findIndex((notice) => notice.id === id);
      // Where that notice is gone, the list goes on with those of its time.
      const from =
        known < 0 && time ? list.findIndex((one) => one.created_at <= Number(time)) : known + 1;
      const size = sizeOf(c.req.query('limit'), 20);
      // A negative start means that the cursor's notice is gone and nothing of its time or older
      // is left. Slicing from -1 would send the last notice again.
      const page = from < 0 ? [] : list.slice(from, from + size);
      const last = page.at(-1);
      const hasMore = last !== undefined && last !== list.at(-1);
      return c.json({
        items: page.map((notice) => newsOf(platform, c.var.person, notice)),
        nextCursor: hasMore ? `${last.id}@${last.created_at}` : null,
        hasMore,
        ...unread(c),
      });
    })
    .post('/notifications/read', async (c) => {
      const { ids, all } = await bodyOf(c);
      // The choice is made among the person's own notices, so foreign ids in the list have no
      // effect. Nothing but a literal true counts as all.
      const isMeant = ({ id }: Notice) => all === true || textsOf(ids).includes(id);
      for (const { id, read_at } of newsFor(c).filter(isMeant)) {
        // A notice that was read before keeps its first time.
        if (read_at === null) notices.change(id, { read_at: now() });
      }
      return c.json(unread(c));
    })
    .delete('/notifications/:id', (c) => {
      notices.delete(mine(c, notices).id);
      return c.json(unread(c));
    })

    .get('/:id', (c) => answer(c, seen(c)))
    .patch('/:id', async (c) => {
      const { content } = await bodyOf(c);
      // Deleted or commented on while the text arrived.
      const moment = mine(c, moments);
      if (content === undefined) return answer(c, moment);
      if (typeof content !== 'string') return incomplete(c);
      // The number of stored pictures is passed because a moment with pictures may lose its text,
      // but one without may not.
      requireContent(c, content, moment.pictures.length);
      return answer(c, moments.change(moment.id, { content: content.trim() }));
    })
    .delete('/:id', (c) => {
      const moment = seen(c);
      if (!mayRemove(c.var.person, moment)) notFound(c);
      removeMoment(platform, moment);
      return c.json({ deleted: true });
    })

    .post('/:id/like', (c) => {
      const { person } = c.var;
      const moment = seen(c);
      // A second like changes nothing and sends no second notice.
      if (moment.liked_user_ids.includes(person.id)) return answer(c, moment);
      const liked_user_ids = [...moment.liked_user_ids, person.id];
      return store.together(() => {
        tell(platform, moment.owner, 'like', person, { moment });
        return answer(c, moments.change(moment.id, { liked_user_ids }));
      });
    })
    .delete('/:id/like', (c) => {
      const { id } = c.var.person;
      const moment = seen(c);
      // Taking back a like that was never given leaves the list as it is.
      const liked_user_ids = moment.liked_user_ids.filter((liked) => liked !== id);
      return store.together(() => {
        withdraw(platform, { moment_id: moment.id, from_user_id: id, category: 'like' });
        return answer(c, moments.change(moment.id, { liked_user_ids }));
      });
    })

    .post('/:id/comments', async (c) => {
      const { person } = c.var;
      const form = await bodyOf(c);
      const moment = seen(c);
      const text = textOf(form.content).trim();
      if (!text) incomplete(c);
      if (text.length > LONGEST_COMMENT) {
        refuse(c, 400, '评论最多三百字。', 'A comment may have 300 characters at most.');
      }
      // An unknown or missing parent leaves this undefined, and the text is kept as a plain
      // comment.
      const { user_id: target_user_id } =
        moment.comments.find(({ id }) => id === form.parent_comment_id) ?? {};
      const comment_id = randomUUID();
      const news = { moment, text, comment_id };
      const comment = {
        id: comment_id,
        user_id: person.id,
        target_user_id,
        content: text,
        created_at: Date.now(),
      };
      return store.together(() => {
        // When C answers B under a moment of A, B is told of a reply and A of a comment. When C
        // answers A there, A gets only the comment notice, not two for the same text.
        if (target_user_id && target_user_id !== moment.owner) {
          tell(platform, target_user_id, 'reply', person, news);
        }
        tell(platform, moment.owner, 'comment', person, news);
        return answer(c, moments.change(moment.id, { comments: [...moment.comments, comment] }));
      });
    })
    .delete('/:id/comments/:comment', (c) => {
      const moment = seen(c);
      const comment =
        moment.comments.find(({ id }) => id === c.req.param('comment')) ?? notFound(c);
      // A comment can be removed by its writer and by whoever may remove the whole moment.
      if (comment.user_id !== c.var.person.id && !mayRemove(c.var.person, moment)) notFound(c);
      const comments = moment.comments.filter((other) => other !== comment);
      return store.together(() => {
        // No category is given, so the match covers the reply notice as well as the comment
        // notice.
        withdraw(platform, { moment_id: moment.id, comment_id: comment.id });
        return answer(c, moments.change(moment.id, { comments }));
      });
    });
}

/**
 * A missing limit, text or 0 gives the usual size; "-3" becomes 1, "7.9" becomes 7 and "200"
 * becomes 50.
 */
const sizeOf = (limit: string | undefined, usual: number) =>
  Math.min(50, Math.max(1, Math.floor(Number(limit)) || usual));

/**
 * Takes whatever the request holds: something other than a list counts as empty, and items that
 * are no strings are dropped.
 */
const textsOf = (list: unknown) =>
  Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];

/**
 * Blank text is fine beside a picture. The length is taken before trimming, so spaces at the ends
 * count.
 */
function requireContent(c: Context, content: string, pictures: number) {
  if (!content.trim() && !pictures) {
    refuse(c, 400, '写几句话，或者选一张图片。', 'Write a few words or choose an image.');
  }
  if (content.length > LONGEST_TEXT) {
    refuse(c, 400, '动态最多一千五百字。', 'A moment may have 1500 characters at most.');
  }
}

async function publish(
  c: Context<Visit>,
  platform: Platform,
  form: Json,
  nonce: string,
): Promise<Moment> {
  const { moments, people, resources, store } = platform;
  const { person } = c.var;
  // Catches a repeat that comes after the first request has finished, when the map of running
  // requests no longer knows it.
  const sentBefore = moments.find({ owner: person.id, nonce });
  if (sentBefore) return sentBefore;

  // Taken for public, a moment would reach people whom it wasn't meant for.
  const visibility = VISIBILITIES.find((name) => name === form.visibility) ?? incomplete(c);
  const content = textOf(form.content);
  const files = textsOf(form.file_ids);
  requireContent(c, content, files.length);
  if (files.length > MOST_PICTURES) {
    refuse(c, 400, '最多只能放九张图片。', 'A moment may have nine images at most.');
  }
  // Pictures are prepared before the transaction, because this awaits and the function given to
  // together does not. One that can't be opened ends the request before a moment is written.
  const prepared: PreparedPicture[] = [];
  for (const [index, id] of files.entries()) {
    const file = resources.get(id);
    // A file of somebody else is treated like one that can't be opened, so the message doesn't
    // reveal that it exists.
    const picture = file?.owner === person.id ? await preparePicture(platform, file) : null;
    prepared.push(
      picture ??
        refuse(
          c,
          400,
          `第 ${index + 1} 张图片打不开，请换一张。`,
          `Image ${index + 1} cannot be opened. Choose another one.`,
        ),
    );
  }

  // Ids of people who don't exist are dropped silently instead of failing the request.
  const known = (ids: unknown) => textsOf(ids).filter((id) => people.get(id));
  return store.together(() => {
    const id = randomUUID();
    // Each moment must be later than the newest one, because the feed's cursor is a time and the
    // next page takes only smaller ones. If the newest has 5000 and the clock says 5000 or 4990,
    // this one gets 5001; with equal times one could be skipped between two pages.
    const [newest] = moments.all({}, { latest: 'created_at', count: 1 });
    const moment = moments.put({
      id,
      owner: person.id,
      content: content.trim(),
      pictures: prepared.map((picture, index) =>
        storeMomentPicture(platform, `${id}.${index}`, picture),
      ),
      location: textOf(form.location).trim().slice(0, LONGEST_LOCATION) || undefined,
      visibility,
      visible_user_ids: visibility === 'partial' ? known(form.visible_user_ids) : [],
      excluded_user_ids: visibility === 'exclude' ? known(form.excluded_user_ids) : [],
      liked_user_ids: [],
      comments: [],
      nonce,
      created_at: Math.max(Date.now(), (newest?.created_at ?? 0) + 1),
    });
    for (const file of files) resources.change(file, { is_left: true });
    // Somebody mentioned twice is told once.
    for (const reader of new Set(known(form.mentioned_user_ids))) {
      tell(platform, reader, 'mention', person, { moment, text: moment.content.slice(0, 120) });
    }
    return moment;
  });
}
