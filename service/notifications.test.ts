/*
 * Follows notices from their cause to the person who reads them: as events on open sockets, and as
 * lists fetched over HTTP. Some are caused by requests of another user, others by calling `notify`
 * on the platform directly. The service is shared by all the tests and notices pile up in it, so
 * the checks look at differences, at the newest entry or at one category instead of whole lists.
 */
import { expect, it, vi } from 'vitest';
import { notify } from './school/classwork.ts';
import { agree, startService } from './testService.ts';

const service = await startService();

it('tells every page of a person at once when something is read, and nobody else', async () => {
  const token = await service.signIn('student');
  const student = service.as(token);
  const socket = await service.connect(token);
  const stranger = await service.connect(await service.signIn('teacher'));
  // Listens before anything is read, since an event that came earlier would be lost and the wait
  // below would never end.
  const heard = new Promise((resolve) => socket.once('tarnis:notifications', resolve));
  let strangers = 0;
  stranger.on('tarnis:notifications', () => strangers++);

  const { sources, total_unread } = await student.read<{
    total_unread: number;
    sources: { key: string; unread: number }[];
  }>('GET', '/notifications/summary');
  await student.read('POST', '/learning/notifications/read-all');
  await heard;
  const learning = sources.find(({ key }) => key === 'learning')!;
  expect(learning.unread).toBeGreaterThan(0);
  // The total falls by just what was unread under `learning`; the other sources keep their counts.
  expect(await student.read('GET', '/notifications/summary')).toMatchObject({
    total_unread: total_unread - learning.unread,
  });
  expect(strangers).toBe(0);
  socket.disconnect();
  stranger.disconnect();
});

it('what comes while a page connects is told to it afterwards, and to none that began later', async () => {
  const token = await service.signIn('student');
  const socket = await service.connect(token);
  // The same socket object connects again below, so this one list collects the events of all its
  // connections.
  const heard: string[] = [];
  socket.onAny((event) => heard.push(event));
  socket.disconnect();
  // Nobody is connected at this moment, so the event can only arrive by being made up for later.
  notify(service.platform, ['student'], { title: 'Task', text: '', link: '' });
  // The first page began long before the notice and has missed it. The second begins now and loads
  // the current state anyway, so it is owed nothing.
  for (const page_age of [60_000, 0]) {
    socket.auth = { session_ticket: token, page_age };
    const isBack = new Promise<void>((resolve) => socket.once('connect', resolve));
    socket.connect();
    await isBack;
    // Events arrive in order, so once this marker is there, whatever was owed before it has come
    // as well.
    service.platform.realtime.send('student', 'last', {});
    await expect.poll(() => heard.at(-1)).toBe('last');
    socket.disconnect();
    // Parts the two rounds, and keeps the poll of the second from being satisfied by the marker of
    // the first.
    heard.push('');
  }
  expect(heard).toEqual(['tarnis:notifications', 'last', '', 'last', '']);
});

it('an invitation can be answered after a hundred other notices, too', async () => {
  const [principal, guest] = [
    service.as(await service.signIn('principal')),
    service.as(await service.signIn('phone')),
  ];
  await principal.read('POST', '/learning/permissions/schools/yunshan/members', {
    user_id: 'phone',
    role: 'staff',
  });
  // Dated a minute ahead, so that each of these is newer than the invitation.
  const news = { title: 'News', text: '', link: '', created_at: Date.now() / 1000 + 60 };
  for (let count = 0; count < 100; count++) notify(service.platform, ['phone'], news);
  const { notifications } = await guest.read<{ notifications: { invitation_id?: string }[] }>(
    'GET',
    '/learning/notifications/me?limit=80',
  );
  // By time alone the invitation would stand behind a hundred others and miss a list of 80. It
  // must come first; -1 would mean that it is missing.
  expect(notifications.map((notice) => !!notice.invitation_id).indexOf(true)).toBe(0);
});

it('a parent hears whom they are linked to in the language that they read now', async () => {
  const principal = service.as(await service.signIn('principal'));
  await principal.read('POST', '/learning/education/students/student/parent/invite', {
    parent_email: 'teacher@tarnis.local',
  });
  const authorization = `Bearer ${await service.signIn('teacher')}`;
  // Only the language of the request changes between calls, so different titles mean that a notice
  // is worded when it is read, not when it is sent.
  const latest = async (language: string) => {
    const reader = service.as({ authorization, 'accept-language': language });
    const { notifications } = await reader.read<{ notifications: { title: string }[] }>(
      'GET',
      '/learning/notifications/me',
    );
    return notifications[0].title;
  };
  expect(await latest('en-US')).toMatch(/invites you to follow your child 李子墨$/);
  agree(service.platform, 'teacher');
  expect([await latest('zh-CN'), await latest('en-US')]).toEqual([
    '已关联孩子：李子墨',
    '李子墨 is now linked to your account',
  ]);
  await principal.read('DELETE', '/learning/education/students/student/parent/teacher');
  // After the link is removed, the newest notice must no longer give away the child's name.
  expect(await latest('zh-CN')).not.toContain('李子墨');
});

it('reminds of due mistakes once a day, and no longer once they are reviewed', async () => {
  // Only `Date` is faked. With the timers faked as well, requests to the service could hang.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-03-01T20:00+08:00') });
  try {
    const reader = service.as({
      authorization: `Bearer ${await service.signIn('newcomer')}`,
      'accept-language': 'zh-CN',
    });
    const { id } = await reader.read<{ id: string }>('POST', '/corrections/', { name: '数学' });
    const items = `/corrections/${id}/items`;
    const item = await reader.read<{ id: string }>('POST', items, { data: { question: '1 + 1' } });
    const rate = (result: string) =>
      reader.read('POST', `/learning/wrongbook/${id}/item/${item.id}/review`, { result });
    const reminders = async () => {
      const { items } = await reader.read<{
        items: { category: string; title: string; read_at: number | null }[];
      }>('GET', '/engagement/notifications');
      return items
        .filter(({ category }) => category === 'review_due')
        .map(({ title, read_at }) => [title, !read_at]);
    };
    // Moves on from the faked time, so the steps add up: 19:00 the next day, then 20:00, then
    // 20:00 a day later.
    const later = (hours: number) => vi.setSystemTime(Date.now() + hours * 3_600_000);

    await rate('good');
    expect(await reminders()).toEqual([]);
    later(23);
    expect(await reminders()).toEqual([['有 1 道错题到了复习时间', true]]);
    // Puts the item off by some minutes, so for now nothing is due and the reminder goes.
    await rate('again');
    expect(await reminders()).toEqual([]);
    later(1);
    // Due again, but on a day that had its reminder already: it returns as read and doesn't call
    // for attention twice.
    expect(await reminders()).toEqual([['有 1 道错题到了复习时间', false]]);
    later(24);
    // A new day brings a new, unread reminder for the same item.
    expect(await reminders()).toEqual([['有 1 道错题到了复习时间', true]]);
  } finally {
    // Runs after a failed check, too; otherwise the clock would stay faked.
    vi.useRealTimers();
  }
});
