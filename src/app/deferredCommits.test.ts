/*
 * Runs the queue on a fake clock, so that the delay passes at once and no test waits for it. Both
 * tests share the module's one map of pending commits, so each has to leave it empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  cancelDeferredCommit,
  flushDeferredCommits,
  scheduleDeferredCommit,
} from '#app/deferredCommits.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('runs once, after the delay, and can be called off until then', () => {
  const [first, second, undone] = [vi.fn(), vi.fn(), vi.fn()];
  scheduleDeferredCommit('a', first);
  // The same key replaces the first commit instead of adding a second.
  scheduleDeferredCommit('a', second);
  scheduleDeferredCommit('b', undone);
  expect(cancelDeferredCommit('b')).toBe(true);

  vi.advanceTimersByTime(5000);

  expect(second).toHaveBeenCalledOnce();
  expect(first).not.toHaveBeenCalled();
  expect(undone).not.toHaveBeenCalled();
  expect(cancelDeferredCommit('a')).toBe(false);
});

test('leaving the page runs all, in order, even when one fails', () => {
  vi.stubGlobal('reportError', vi.fn());
  const order: string[] = [];
  scheduleDeferredCommit('a', () => order.push('a'));
  scheduleDeferredCommit('b', () => {
    throw new Error('refused');
  });
  scheduleDeferredCommit('c', () => order.push('c'));

  flushDeferredCommits();
  // The flush has cleared the timers, so running them must not repeat anything.
  vi.runAllTimers();

  expect(order).toEqual(['a', 'c']);
  expect(reportError).toHaveBeenCalledOnce();
});
