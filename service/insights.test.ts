/*
 * Stores chats as a student and reads the figures on them as an admin, through one service that
 * both tests share. chatWith writes a chat whose answers carry chosen moments, and insight asks
 * for a figure over a span of time. The first test deletes its chat at the end, and the second
 * uses a model name of its own, so their counts don't mix.
 */
import { expect, test } from 'vitest';
import { now } from './base/http.ts';
import { startService } from './testService.ts';

/**
 * Moments are in seconds, not milliseconds.
 */
const DAY = 86_400;
const service = await startService();
const admin = service.as(await service.signIn('admin'));
const student = service.as(await service.signIn('student'));
const insight = <T>(path: string, query = '') => admin.read<T>('GET', `/insights/${path}?${query}`);

/** A chat with one question, and an answer of a model for each of these moments. */
async function chatWith(model: string, moments: number[]) {
  // All answers hang on the same question, as siblings with the ids a0, a1 and so on.
  const answers = moments.map((timestamp, at) => ({
    id: `a${at}`,
    parentId: 'q',
    role: 'assistant',
    model,
    content: 'Water',
    timestamp,
    usage: { prompt_tokens: 20, completion_tokens: 5 },
  }));
  const question = { id: 'q', parentId: null, role: 'user', content: 'What rains?' };
  // An answer that failed: the counts below are those of the moments alone, so it must not be
  // counted.
  const failed = { id: 'f', parentId: 'q', role: 'assistant', model, content: '', error: {} };
  const messages = Object.fromEntries([question, failed, ...answers].map((one) => [one.id, one]));
  // Only a0 is on the current branch, yet its siblings count too.
  const chat = { title: 'Rain', history: { messages, currentId: 'a0' } };
  return student.read<{ id: string }>('POST', '/conversations/new', { chat });
}

test('figures follow the stored chats, within the time that is asked for', async () => {
  const model = 'weather/rain-v1';
  const week = `start_date=${now() - 7 * DAY}&end_date=${now()}`;
  const countOf = async (query: string) => {
    const { models } = await insight<{ models: { model_id: string; count: number }[] }>(
      'models',
      query,
    );
    return models.find(({ model_id }) => model_id === model)?.count;
  };
  // A model without answers is missing from the list, rather than there with a zero.
  expect(await countOf('')).toBe(undefined);

  // A minute, two days and forty days ago: all three count without a span, but only the first two
  // within the week.
  const { id } = await chatWith(model, [now() - 60, now() - 2 * DAY, now() - 40 * DAY]);
  expect(await countOf('')).toBe(3);
  expect(await countOf(week)).toBe(2);

  const { models } = await insight<{ models: object[] }>('tokens', week);
  // Two answers lie within the week: 2 * 20 tokens in, 2 * 5 out, 50 together.
  expect(models).toContainEqual({
    model_id: model,
    input_tokens: 40,
    output_tokens: 10,
    total_tokens: 50,
  });
  await student.read('POST', `/conversations/${id}/tags`, { name: '地理' });
  const path = `models/${encodeURIComponent(model)}`;
  expect(await insight(`${path}/overview`, 'days=0')).toEqual({
    tags: [{ tag: '地理', count: 1 }],
  });
  expect(await insight(`${path}/chats`, week)).toMatchObject({
    chats: [{ chat_id: id, first_message: 'What rains?', user_name: '李子墨' }],
  });

  await student.read('DELETE', `/conversations/${id}`);
  expect(await countOf('')).toBe(undefined);
});

test('every hour and every day has its point, and together they hold all answers', async () => {
  await admin.read('POST', '/identity/timezone', { timezone: 'Asia/Shanghai' });
  // Months count from zero, so this is 1 March, 15:30 UTC, which is 23:30 in Shanghai. The answers
  // come at 23:31 and at 00:30 the next day.
  const start = Date.UTC(2026, 2, 1, 15, 30) / 1000;
  await chatWith('night', [start + 60, start + 3600]);
  const points = async (query: string) => {
    // Ends at 01:30 there, so the span touches three hours, the last of them without an answer.
    const span = `start_date=${start}&end_date=${start + 2 * 3600}`;
    const { data } = await insight<{ data: object[] }>('daily', `${span}&granularity=${query}`);
    return data;
  };
  // Midnight of the reader lies between the two answers.
  expect(await points('hourly')).toEqual([
    { date: '2026-03-01T23:00', models: { night: 1 } },
    { date: '2026-03-02T00:00', models: { night: 1 } },
    { date: '2026-03-02T01:00', models: {} },
  ]);
  expect(await points('daily')).toEqual([
    { date: '2026-03-01', models: { night: 1 } },
    { date: '2026-03-02', models: { night: 1 } },
  ]);
});
