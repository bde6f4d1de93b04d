/*
 * Renders a message's time under a faked clock and checks that the watcher has it worded anew once
 * the day has changed.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { watchNewDay } from '#app/layouts/newDay.ts';
import MessageTime from '#chat/messages/MessageTime.svelte';

test('a page that stays open overnight no longer says "today" of what was yesterday', async () => {
  // Only Date is faked, so the waiting assertions and the watcher's interval keep running on real
  // timers.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 7, 20, 15) });
  const stop = watchNewDay();
  const screen = await render(MessageTime, { timestamp: Date.now() / 1000 });
  await expect.element(screen.getByText(/Today/)).toBeVisible();

  vi.setSystemTime(new Date(2026, 4, 8, 7, 0));
  // Starts the check at once, without the minute's wait.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(screen.getByText(/Yesterday/)).toBeVisible();
  stop();
  vi.useRealTimers();
});
