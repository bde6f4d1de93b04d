/*
 * Serves people's notices: unread counts over all sources, the learning list and the engagement
 * reminders. The lists come from `noticesOf`, which first brings the store up to date and then
 * words the notices from the records as they stand, so reading a list can also write. Notices with
 * nothing left to show are dropped there, which keeps them out of the unread counts too. Being
 * read is a time stored on the notice, and `markRead` sets it for the routes that mark notices.
 */
import { type Context, Hono } from 'hono';
import { noteIfRoom } from '../base/folder.ts';
import { active, bodyOf, now, speaksChinese, textOf, type Visit } from '../base/http.ts';
import { openMarks } from '../learning/examAttempts.ts';
import { isDue, todayBegan } from '../learning/spacing.ts';
import { mine } from '../people/access.ts';
import { nameOf } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Exam, Notice, Person } from '../records.ts';
import { putAway } from '../school/classNotices.ts';
import { notify } from '../school/classwork.ts';
import { zoneOf } from '../school/hours.ts';
import { decline, invitationsOf, wordsOf } from '../school/invitations.ts';

const SOURCES = ['learning', 'engagement', 'community'] as const;

/** How much is unread, over all sources. */
export function notifications(platform: Platform) {
  return new Hono<Visit>().use(active).get('/summary', (c) => {
    const sources = SOURCES.map((key) => {
      // Goes through the same preparation as the lists themselves, so the summary also counts
      // notices that are created by this very request.
      const list = noticesOf(c, platform, key);
      // The list is sorted newest first, so its first entry is the latest. An empty list has none,
      // and the field is then left out.
      const [latest] = list;
      return {
        key,
        unread: list.filter(isUnread).length,
        ...(latest && { latest: { title: latest.title, created_at: latest.created_at } }),
      };
    });
    return c.json({ total_unread: sources.reduce((sum, { unread }) => sum + unread, 0), sources });
  });
}

/** Notices about learning, such as new tasks. */
export function learningNotices(platform: Platform) {
  const { notices } = platform;

  return new Hono<Visit>()
    .use(active)
    .get('/me', (c) => {
      const list = noticesOf(c, platform, 'learning');
      // What waits for an answer stays on top, however much has come since.
      const asks = (notice: Notice) => Number(!!notice.invitation_id);
      // Sorting is stable, so both groups stay newest first: a plain notice, an older invitation
      // and a still older plain one come out as invitation, plain, plain. The cut comes after it,
      // or a long list could push invitations out.
      const shown = list.toSorted((one, other) => asks(other) - asks(one)).slice(0, limitOf(c));
      return c.json({
        notifications: shown.map((notice) => ({
          id: notice.id,
          title: notice.title,
          content: notice.text,
          action_url: notice.link,
          invitation_id: notice.invitation_id,
          is_read: !isUnread(notice),
          created_at: notice.created_at,
        })),
        unread_count: list.filter(isUnread).length,
      });
    })
    .post('/read-all', (c) => c.json(markRead(platform, noticesOf(c, platform, 'learning'))))
    .post('/:id/read', (c) => c.json(markRead(platform, [mine(c, notices)])))
    .delete('/:id', (c) => {
      const notice = mine(c, notices);
      // Removing a notice whose invitation still stands answers that invitation with no. Without
      // one, the notice is just put away.
      const invitation = platform.invitations.get(notice.invitation_id ?? '');
      if (invitation) decline(platform, c.var.person, invitation);
      else putAway(platform, notice);
      return c.json(true);
    });
}

/** Reminders that keep people going, such as reviews that fall due. */
export function engagement(platform: Platform) {
  return new Hono<Visit>()
    .use(active)
    .get('/notifications', (c) => {
      const list = noticesOf(c, platform, 'engagement');
      const wanted = c.req.query('unread_only') === 'true' ? list.filter(isUnread) : list;
      // The stored `text` goes out as `body`, and owner and source are left out. `unread_count`
      // covers the full list, whatever the filter and the limit.
      return c.json({
        items: wanted
          .slice(0, limitOf(c))
          .map(({ text, owner: _owner, source: _source, ...notice }) => ({
            ...notice,
            body: text,
          })),
        unread_count: list.filter(isUnread).length,
      });
    })
    .post('/notifications/read', async (c) => {
      const { notification_id, read_all } = await bodyOf(c);
      const list = noticesOf(c, platform, 'engagement');
      // Chosen from the person's own engagement notices, so the id of somebody else's notice
      // matches nothing. `read_all` has to be exactly true.
      const read = list.filter(({ id }) => read_all === true || id === textOf(notification_id));
      return c.json(markRead(platform, read));
    });
}

const isUnread = ({ read_at }: Notice) => !read_at;

/**
 * A limit that is missing, zero or no number becomes 50.
 */
const limitOf = (c: Context) => Number(c.req.query('limit')) || 50;

/**
 * Prepares the source, reads the stored notices and rewords them, in that order: what the first
 * step creates has to be in the list already. An entry that returns an empty array disappears from
 * the result.
 */
function noticesOf(c: Context<Visit>, platform: Platform, source: Notice['source']): Notice[] {
  const { classroomNotices, classroomTasks, exams, invitations, notices } = platform;
  const { person } = c.var;
  // They may have come before the account was there.
  if (source === 'learning') invitationsOf(platform, person);
  if (source === 'engagement') noteIfRoom(() => openMarks(platform, person));
  const due = source === 'engagement' ? remindOfReviews(platform, person) : 0;
  const isChinese = speaksChinese(c);
  const list = notices.all({ owner: person.id, source }, { latest: 'created_at' });
  return list.flatMap((notice) => {
    // Stored without words, as the number changes. A reminder written when five were due says
    // three once two are done, and is dropped at zero.
    if (notice.category === 'review_due')
      return due ? { ...notice, ...dueWords(due, isChinese) } : [];
    const invitation = invitations.get(notice.invitation_id ?? '');
    // Comes before the categories are looked at, so a standing invitation decides the words
    // whatever the category is.
    if (invitation) return { ...notice, ...wordsOf(platform, invitation, isChinese) };
    if (notice.category === 'marked') {
      // Those of earlier releases name the exam in their link alone.
      const exam = exams.get(notice.exam_id ?? notice.link.replace('/exam?exam=', ''));
      // While it is withdrawn, its paper can't be opened.
      return exam?.status === 'published' ? { ...notice, ...markedWords(exam, isChinese) } : [];
    }
    // These two are worded from the sender's name further down. Other notices take the present
    // title of their task or class notice, and keep the stored title if neither is found.
    if (!['child', 'feedback'].includes(notice.category)) {
      // Work may be called something else by now.
      const work =
        classroomTasks.get(notice.classroom_task_id ?? '') ??
        classroomNotices.get(notice.classroom_notice_id ?? '');
      return work ? { ...notice, title: work.title } : notice;
    }
    const name = nameOf(platform, notice.from_user_id ?? '', isChinese);
    if (notice.category === 'child') return { ...notice, ...childWords(name, isChinese) };
    const title = isChinese ? `${name}点评了你的错题` : `${name} commented on your mistake`;
    return { ...notice, title };
  });
}

/** Once a day, for as long as mistakes wait for their review. Tells how many do. */
function remindOfReviews(platform: Platform, person: Person) {
  const { mistakes, notices } = platform;
  // One fixed id per person, so the last reminder can be found without a search.
  const id = `review-${person.id}`;
  const due = mistakes.all({ owner: person.id }).filter((mistake) => isDue(mistake)).length;
  const told = notices.get(id);
  // "Today" begins by the person's own time zone. A reminder from before that moment allows a new
  // one; one written since holds it back.
  const isNew = !told || told.created_at < todayBegan(zoneOf(person));
  noteIfRoom(() => {
    if (due && isNew)
      notify(platform, [person.id], {
        id,
        source: 'engagement',
        category: 'review_due',
        title: '',
        text: '',
        link: '/wrongbook',
      });
    // What is done needs no reading, and a card that comes back in ten minutes no second reminder.
    if (!due && told && isUnread(told)) notices.change(id, { read_at: now() });
  });
  // Returned whether or not the notes above were written, because the caller needs the number for
  // its wording.
  return due;
}

/**
 * English needs its own form for one; the Chinese sentence fits any number.
 */
const dueWords = (count: number, isChinese: boolean) =>
  isChinese
    ? { title: `有 ${count} 道错题到了复习时间`, text: '花十分钟重做一遍，记得会更牢。' }
    : {
        title: count === 1 ? '1 mistake is due for review' : `${count} mistakes are due for review`,
        text: 'Ten minutes of practice now, and they stick.',
      };

const markedWords = ({ title }: Exam, isChinese: boolean) =>
  isChinese
    ? { title: `试卷批改好了：${title}`, text: '看看得分和老师的评语。' }
    : { title: `Marked: ${title}`, text: "See your score and your teacher's comments." };

const childWords = (name: string, isChinese: boolean) =>
  isChinese
    ? { title: `已关联孩子：${name}`, text: '现在可以在家庭视图里查看孩子的学习情况。' }
    : {
        title: `${name} is now linked to your account`,
        text: "You can follow your child's learning in the family view.",
      };

/**
 * Notices already read keep their first time, yet they are counted in the answer: of five with two
 * unread, two change and `read` is 5.
 */
function markRead({ notices }: Platform, list: Notice[]) {
  for (const notice of list.filter(isUnread)) notices.change(notice.id, { read_at: now() });
  return { read: list.length };
}
