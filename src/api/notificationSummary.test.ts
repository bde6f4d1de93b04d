import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { fakeService } from '#api/fakeService.ts';
import { notificationSummary, refreshNotificationSummary } from '#api/notificationSummary.ts';

test('the badge keeps its count through a failure, and asks again after a minute', async () => {
  vi.useFakeTimers();
  const refusal = new Response('', { status: 401 });
  const calls = fakeService({ total_unread: 2 }, refusal, { total_unread: 1 });

  expect(await refreshNotificationSummary()).toEqual({ total_unread: 2 });
  expect(await refreshNotificationSummary(false)).toEqual({ total_unread: 2 });
  expect(calls).toHaveLength(1);

  expect(await refreshNotificationSummary()).toBeNull();
  expect(get(notificationSummary)).toEqual({ total_unread: 2 });

  vi.advanceTimersByTime(60_000);
  await refreshNotificationSummary(false);
  expect(get(notificationSummary)).toEqual({ total_unread: 1 });
  vi.useRealTimers();
});

test('an answer that was overtaken changes nothing', async () => {
  let release!: (answer: Response) => void;
  const slow = new Promise<Response>((resolve) => (release = resolve));
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({ total_unread: 0 })).mockReturnValueOnce(slow),
  );
  const overtaken = refreshNotificationSummary();
  await refreshNotificationSummary();
  release(Response.json({ total_unread: 5 }));
  await overtaken;
  expect(get(notificationSummary)).toEqual({ total_unread: 0 });
});
