/*
 * Checks when a repeated request carries the same `Idempotency-Key` and when it gets a new one. A
 * fake service gives prepared answers in order and records the calls, whose headers are then
 * compared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeService, fakeStorage } from '#api/fakeService.ts';
import { path, sessionClient, tokenClient } from '#api/request.ts';

beforeEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

const lost = () => new TypeError('Failed to fetch');
const answered = () => ({ id: 'n1' });
const cutOff = () => new Response('{"id":');
const status = (code: number) => () => Response.json({ detail: 'No' }, { status: code });

// An attempt ends with an answer or with a failure status from 1 to 499. So 400 frees the name,
// while 504 and an answer that can't be read leave it in place.
test.each([
  ['the answer got lost', lost, true],
  ['the answer broke off', cutOff, true],
  ['somebody on the way gave up', status(504), true],
  ['it was answered', answered, false],
  ['it was refused', status(400), false],
])('when %s, the same words keep their name: %s', async (_, first, keepsName) => {
  const storage = fakeStorage('localStorage');
  const calls = fakeService(first(), answered(), answered(), answered());
  const notice = { title: 'Trip', content: 'Bring water' };

  const send = (words: object) => tokenClient().postOnce('t', path`/notices`, words);
  await send(notice).catch(() => {});
  await send({ ...notice, content: 'Bring a hat' });
  await sessionClient().postOnce(path`/notices`, notice);
  await send(notice);

  // `again` comes from another client, but with the same address and words as `name`. Its answer
  // ends the attempt, so `later` gets a new name in every case.
  const [name, changed, again, later] = calls.map(({ headers }) => headers['Idempotency-Key']);
  expect(again === name).toBe(keepsName);
  expect(new Set([name, changed, later]).size).toBe(3);
  expect(Object.keys(storage)).toEqual([]);
});

test('what is said again on purpose is another one after some minutes, and what creates something is not', async () => {
  fakeStorage('localStorage');
  vi.useFakeTimers();
  const calls = fakeService(...Array.from({ length: 6 }, lost));
  // The steps add up to 0, 5 and 15 minutes. The repeat after 5 keeps the name without prolonging
  // it, so after 15 the ten minutes of a reminder are over.
  for (const minutes of [0, 5, 10]) {
    vi.advanceTimersByTime(minutes * 60_000);
    await tokenClient()
      .postAgain('t', path`/remind`, {})
      .catch(() => {});
    await tokenClient()
      .postOnce('t', path`/tasks`, {})
      .catch(() => {});
  }
  vi.useRealTimers();
  const names = calls.map(({ headers }) => headers['Idempotency-Key']);
  // The calls alternate: even places hold the reminders, odd ones the tasks.
  const [reminded, made] = [0, 1].map((first) => names.filter((_, place) => place % 2 === first));
  expect([reminded[1] === reminded[0], reminded[2] === reminded[0]]).toEqual([true, false]);
  expect(new Set(made).size).toBe(1);
});

test('what another tab has sent and got answered is over here, too', async () => {
  fakeStorage('localStorage');
  // Resetting the modules between the imports gives two instances with separate memory and one
  // shared storage, like two tabs.
  const here = await import('#api/attempts.ts');
  vi.resetModules();
  const there = await import('#api/attempts.ts');
  const names: string[] = [];
  const keepName = async (headers: Record<string, string>) => {
    names.push(headers['Idempotency-Key']);
  };
  const [upload, quiz] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];

  const uploading = here.sendNamed('/files', {}, () => upload.promise);
  const making = there.sendNamed('/quizzes', {}, (headers) =>
    keepName(headers).then(() => quiz.promise),
  );
  // Ending the upload makes `here` rewrite the storage while the quiz is still open in it. If
  // `here` kept a copy in memory, it would bring the old name back after `there` has removed it.
  upload.resolve();
  await uploading;
  quiz.resolve();
  await making;
  await here.sendNamed('/quizzes', {}, keepName);

  expect(names[1]).not.toBe(names[0]);
});
