import { expect, it } from 'vitest';
import { startService } from './testService.ts';

const service = await startService();

it('tells every page of a person at once when something is read, and nobody else', async () => {
  const token = await service.signIn('student');
  const student = service.as(token);
  const socket = await service.connect(token);
  const stranger = await service.connect(await service.signIn('teacher'));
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
  expect(await student.read('GET', '/notifications/summary')).toMatchObject({
    total_unread: total_unread - learning.unread,
  });
  expect(strangers).toBe(0);
  socket.disconnect();
  stranger.disconnect();
});

it('a parent hears whom they are linked to in the language that they read now', async () => {
  const principal = service.as(await service.signIn('principal'));
  await principal.read('POST', '/learning/education/students/student/parent/invite', {
    parent_email: 'teacher@tarnis.local',
  });
  const authorization = `Bearer ${await service.signIn('teacher')}`;
  const latest = async (language: string) => {
    const reader = service.as({ authorization, 'accept-language': language });
    const { notifications } = await reader.read<{ notifications: { title: string }[] }>(
      'GET',
      '/learning/notifications/me',
    );
    return notifications[0].title;
  };
  expect([await latest('zh-CN'), await latest('en-US')]).toEqual([
    '已关联孩子：李子墨',
    '李子墨 is now linked to your account',
  ]);
});
