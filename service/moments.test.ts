/*
 * Checks moments through the requests that readers and authors send: who sees them, how photos are
 * stored, paging, likes, comments and the notices these cause, and what deletion takes along. All
 * tests share one service and its people, so feeds and notices grow from test to test. Assertions
 * therefore mostly pick out one moment by its id or compare with a list read just before. `post`
 * makes each moment distinct unless a test overrides its fields.
 */
import sharp from 'sharp';
import { expect, it, test, vi } from 'vitest';
import { startService } from './testService.ts';

const service = await startService();
const as = async (person: string) => service.as(await service.signIn(person));
const [student, teacher, admin, newcomer] = await Promise.all(
  ['student', 'teacher', 'admin', 'newcomer'].map(as),
);

interface Moment {
  id: string;
  userId: string;
  content: string;
  images: string[];
  imageItems: { url: string; thumbnail?: string; width: number; height: number }[];
  createdAt: number;
  likes: { userId: string }[];
  comments: { id: string; userName: string; targetUserName?: string }[];
  canDelete: boolean;
}
interface Page<T> {
  items: T[];
  nextCursor: string | null;
  hasMore: boolean;
  unreadCount: number;
}
interface News {
  id: string;
  type: string;
  momentId: string;
  fromUser: { id: string };
  isRead: boolean;
}

let posts = 0;
/**
 * `posts` gives each call its own text and nonce; a repeated nonce would return the earlier moment
 * instead of a new one. `fields` comes last, so a test can replace any default, even with
 * undefined.
 */
const post = (person: typeof student, fields: object = {}) =>
  person.read<Moment>('POST', '/learning/moments', {
    content: `Moment ${++posts}`,
    visibility: 'public',
    client_nonce: `web-${posts}`,
    ...fields,
  });
const newsOf = async (person: typeof student) =>
  (await person.read<Page<News>>('GET', '/learning/moments/notifications?limit=50')).items;

async function uploadPhoto(person: typeof student, bytes: Uint8Array<ArrayBuffer>) {
  const form = new FormData();
  form.append('file', new File([bytes], 'photo.jpg', { type: 'image/jpeg' }));
  const file = await person.read<{ id: string }>('POST', '/resources?process=false', form);
  return file.id;
}
/**
 * Orientation 6 means that the stored pixels have to be turned by a quarter to be seen upright: 40
 * × 20 is shown as 20 × 40.
 */
const photo = async (width: number, height: number) =>
  new Uint8Array(
    await sharp({ create: { width, height, channels: 3, background: '#4a7' } })
      .jpeg()
      // Held upright, with the place where it was taken.
      .withExif({ IFD0: { Orientation: '6' }, IFD3: { GPSLatitudeRef: 'N' } })
      .withMetadata({ orientation: 6 })
      .toBuffer(),
  );

test.each([
  ['public', {}, { student: true, admin: true, newcomer: true }],
  ['private', {}, { student: false, admin: false, newcomer: false }],
  ['partial', { visible_user_ids: ['student'] }, { student: true, admin: false, newcomer: false }],
  ['exclude', { excluded_user_ids: ['student'] }, { student: false, admin: true, newcomer: true }],
])(
  'a %s moment reaches exactly those it is for, wherever they look',
  async (visibility, people, seen) => {
    const file = await uploadPhoto(teacher, await photo(40, 20));
    // All three are mentioned, even those the rule shuts out: a mention must neither open the
    // moment nor tell them of it.
    const mentioned_user_ids = ['student', 'admin', 'newcomer'];
    const { id, images } = await post(teacher, {
      visibility,
      ...people,
      mentioned_user_ids,
      file_ids: [file],
    });

    for (const [name, reader] of Object.entries({ student, admin, newcomer })) {
      const maySee = seen[name as keyof typeof seen];
      const { items } = await reader.read<Page<Moment>>('GET', '/learning/moments/feed');
      const album = await reader.read<Page<Moment>>('GET', '/learning/moments/users/teacher/album');
      // The moment, its picture in both sizes, a like and a comment must agree: five times 200 for
      // those who may see it, five times 404 for the others, so that no way in betrays that it
      // exists.
      const answers = await Promise.all([
        reader.send('GET', `/learning/moments/${id}`),
        reader.send('GET', images[0]),
        reader.send('GET', `${images[0]}?size=small`),
        reader.send('POST', `/learning/moments/${id}/like`),
        reader.send('POST', `/learning/moments/${id}/comments`, { content: 'Hello' }),
      ]);
      expect({
        feed: items.some((moment) => moment.id === id),
        album: album.items.some((moment) => moment.id === id),
        told: (await newsOf(reader)).some(({ momentId }) => momentId === id),
        answers: answers.map(({ status }) => status),
      }).toEqual({
        feed: maySee,
        album: maySee,
        told: maySee,
        answers: Array(5).fill(maySee ? 200 : 404),
      });
    }
    // Authors keep access to their own pictures under every rule, `private` included.
    expect((await teacher.send('GET', images[0])).status).toBe(200);
    expect((await service.as('').send('GET', images[0])).status).toBe(401);
  },
);

it('refuses a moment that does not say whom it is for, is empty, or takes the pictures of others', async () => {
  // The file belongs to the teacher, so the student's post with it in the last case below must
  // fail.
  const file = await uploadPhoto(teacher, await photo(40, 20));
  for (const fields of [
    { visibility: undefined },
    { content: '  ' },
    { content: 'x'.repeat(1501) },
    { file_ids: [file] },
  ]) {
    // `read` rejects when the service refuses, and the status is looked for in the message of the
    // error.
    await expect(post(student, fields)).rejects.toThrow('400');
  }
});

it('takes the same post once, however often and quickly it is sent', async () => {
  const file = await uploadPhoto(student, await photo(60, 30));
  // Only the nonce and the picture are fixed. The text differs from call to call as `posts` counts
  // on, so it is the nonce that makes the three posts one.
  const fields = { client_nonce: 'web-again', file_ids: [file] };
  // Sent together, so that the second can arrive before the first is stored; the third covers the
  // plain repetition afterwards.
  const [first, second] = await Promise.all([post(student, fields), post(student, fields)]);
  const third = await post(student, fields);
  expect([second.id, third.id]).toEqual([first.id, first.id]);
  // What was changed meanwhile is another one, with the same picture.
  const changed = await post(student, { ...fields, client_nonce: 'web-changed' });
  expect(changed.id).not.toBe(first.id);
  expect(changed.images).toHaveLength(1);
});

it('shows a photo upright and in two sizes, without the place where it was taken', async () => {
  const file = await uploadPhoto(student, await photo(3000, 1500));
  const { imageItems } = await post(student, { file_ids: [file] });
  const [{ url, thumbnail = '', width, height }] = imageItems;
  // Turned upright, 3000 × 1500 becomes 1500 × 3000, which is then scaled down: 1500 × 2560 / 3000
  // = 1280. The small picture has a quarter of these measures.
  expect([width, height]).toEqual([1280, 2560]);
  const read = async (address: string) => {
    const bytes = await (await student.send('GET', address)).arrayBuffer();
    const { width, height, exif } = await sharp(bytes).metadata();
    return { width, height, exif };
  };
  // `exif` is read along with the size though it is not listed here: `toEqual` passes over an
  // undefined value, but fails if any EXIF data is left.
  expect(await read(url)).toEqual({ width, height });
  expect(await read(thumbnail)).toEqual({ width: 320, height: 640 });
});

it('goes on from page to page, whatever is posted or deleted meanwhile', async () => {
  // The list to compare with, read in one piece beforehand. It has to hold fewer moments than the
  // limit of 50, or the pages below would find more than it does.
  const all = await newcomer.read<Page<Moment>>('GET', '/learning/moments/feed?limit=50');
  const found: string[] = [];
  let cursor: string | null = '';
  while (cursor !== null) {
    const page: Page<Moment> = await newcomer.read(
      'GET',
      `/learning/moments/feed?limit=7&cursor=${cursor}`,
    );
    found.push(...page.items.map(({ id }) => id));
    cursor = page.nextCursor;
    // True once, after the first page of 7. One moment comes and goes and another stays, both
    // newer than the cursor. Pages counted by position would now shift and show a moment twice.
    if (found.length === 7) {
      const { id } = await post(student);
      await student.read('DELETE', `/learning/moments/${id}`);
      await post(student);
    }
  }
  // Equal in order and number: nothing is repeated or skipped, and the moment posted in between
  // does not turn up.
  expect(found).toEqual(all.items.map(({ id }) => id));
});

it('tells the right people of likes, comments and answers, and takes back what is taken back', async () => {
  const { id } = await post(student);
  const about = async (person: typeof student) =>
    (await newsOf(person)).filter(({ momentId }) => momentId === id).map(({ type }) => type);
  const like = (method: string) => teacher.read<Moment>(method, `/learning/moments/${id}/like`);
  const say = (person: typeof student, parent_comment_id?: string) =>
    person.read<Moment>('POST', `/learning/moments/${id}/comments`, {
      content: 'Hello',
      parent_comment_id,
    });

  await like('POST');
  // Liking again is no error and adds nothing.
  expect((await like('POST')).likes).toHaveLength(1);
  const first = (await say(teacher)).comments.at(-1)!;
  // Answers the teacher's comment, so the target name is the teacher's, though the moment is the
  // student's.
  const answered = await say(newcomer, first.id);
  expect(answered.comments.at(-1)).toMatchObject({
    userName: 'Emma Zhao',
    targetUserName: '陈雨桐',
  });
  await say(student, first.id);
  expect(await about(student)).toEqual(expect.arrayContaining(['like', 'comment', 'comment']));
  // One for the newcomer's answer and one for the student's: the author of a comment hears of each
  // answer to it.
  expect(await about(teacher)).toEqual(['reply', 'reply']);

  await like('DELETE');
  await teacher.read('DELETE', `/learning/moments/${id}/comments/${first.id}`);
  // The like and the teacher's comment take their notices with them. The newcomer's answer
  // outlives the comment it was for, and so does its notice.
  expect(await about(student)).toEqual(['comment']);
  // A comment belongs to its author, to that of the moment, and to administrators.
  const { comments } = await student.read<Moment>('GET', `/learning/moments/${id}`);
  // With the teacher's comment gone, the first one left is the newcomer's. The teacher is neither
  // its author nor that of the moment and gets 404; the student, whose moment it is, may delete
  // it.
  const address = `/learning/moments/${id}/comments/${comments[0].id}`;
  expect((await teacher.send('DELETE', address)).status).toBe(404);
  expect((await student.send('DELETE', address)).status).toBe(200);
});

it('tells nobody of a comment that could not be stored', async () => {
  const { id } = await post(student);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Set after the moment was posted, so the one failing write is that of the comment. Counting the
  // notices of this moment then shows that none is left behind when its comment is not stored.
  vi.spyOn(service.platform.moments, 'change').mockImplementationOnce(() => {
    throw new Error('The disk is full.');
  });
  const comment = { content: 'Hello' };
  const { status } = await teacher.send('POST', `/learning/moments/${id}/comments`, comment);
  expect([status, service.platform.notices.count({ moment_id: id })]).toEqual([500, 0]);
});

it('lists what is new page by page, and marks as read only what is theirs', async () => {
  const first = await student.read<Page<News>>('GET', '/learning/moments/notifications');
  const cursor = encodeURIComponent(first.nextCursor!);
  // Deletes the entry at which the first page ended. The cursor must still lead on from there,
  // although its entry no longer exists.
  await student.read('DELETE', `/learning/moments/notifications/${first.items.at(-1)!.id}`);
  const next = await student.read<Page<News>>(
    'GET',
    `/learning/moments/notifications?cursor=${cursor}`,
  );
  expect(next.items.length).toBeGreaterThan(5);
  expect(first.items).not.toContainEqual(next.items.at(-1));
  expect(first.unreadCount).toBeGreaterThan(0);

  const read = (person: typeof student, body: object) =>
    person.read('POST', '/learning/moments/notifications/read', body);
  // The teacher marks everything as read first; the student's count below must not move because of
  // it.
  await read(teacher, { ids: [], all: true });
  // Taken from the second page, which was read after the deletion: the deleted entry may have been
  // unread, so the first count could be one too high.
  const unread = next.unreadCount;
  const { id } = first.items.find(({ isRead }) => !isRead)!;
  expect(await read(student, { ids: [id], all: false })).toEqual({ unreadCount: unread - 1 });
  expect(await read(student, { ids: [], all: true })).toEqual({ unreadCount: 0 });
});

it('lets authors edit and delete, administrators delete, and nobody else', async () => {
  const { id } = await post(student);
  const address = `/learning/moments/${id}`;
  const edit = (person: typeof student) => person.send('PATCH', address, { content: 'New' });
  expect((await edit(student)).status).toBe(200);
  // Administrators may delete what others posted, but not rewrite it.
  expect((await edit(admin)).status).toBe(404);
  expect((await teacher.send('DELETE', address)).status).toBe(404);
  expect((await admin.send('DELETE', address)).status).toBe(200);
  expect((await student.send('GET', address)).status).toBe(404);
});

it('keeps nothing of somebody who leaves', async () => {
  const leaving = await as('13800138000');
  // The person leaves traces of both kinds: a moment with a picture of their own, and a like and a
  // comment on somebody else's. The first must vanish, while the other moment stays without the
  // two.
  const { id, images } = await post(leaving, {
    file_ids: [await uploadPhoto(leaving, await photo(40, 20))],
  });
  const other = await post(student);
  await leaving.read('POST', `/learning/moments/${other.id}/like`);
  await leaving.read('POST', `/learning/moments/${other.id}/comments`, { content: 'Hello' });
  await admin.read('DELETE', '/people/phone');

  expect((await student.send('GET', `/learning/moments/${id}`)).status).toBe(404);
  expect((await student.send('GET', images[0])).status).toBe(404);
  expect(await student.read('GET', `/learning/moments/${other.id}`)).toMatchObject({
    likes: [],
    comments: [],
  });
  // The notices of that like and comment must go as well, instead of staying in the student's list
  // with a sender who is `unknown`.
  expect((await newsOf(student)).map(({ fromUser }) => fromUser.id)).not.toContain('unknown');
});
