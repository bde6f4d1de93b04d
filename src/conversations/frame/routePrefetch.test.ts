/*
 * Checks on fake timers when the code of pages is loaded ahead and when it isn't. Each test stubs
 * the browser's globals, which are put back afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { preloadCode } from '$app/navigation';
import { scheduleRoutePrefetch } from '#conversations/frame/routePrefetch.ts';

vi.mock('$app/navigation', () => ({ preloadCode: vi.fn(async () => {}) }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

test.each([
  ['a desktop', 1024, {}, 'visible', 8],
  ['a small window', 1023, {}, 'visible', 0],
  ['a slow line', 1440, { effectiveType: '3g' }, 'visible', 0],
  ['somebody who saves data', 1440, { saveData: true }, 'visible', 0],
  ['a hidden window', 1440, {}, 'hidden', 0],
])('%s loads pages ahead as it should', (_, innerWidth, connection, visibilityState, pages) => {
  vi.stubGlobal('window', { innerWidth });
  // The width is read as a bare global, which the stubbed window object alone wouldn't provide.
  vi.stubGlobal('innerWidth', innerWidth);
  vi.stubGlobal('navigator', { connection });
  vi.stubGlobal('document', { visibilityState });
  scheduleRoutePrefetch();
  // One millisecond short of the 12 seconds' wait nothing may have been asked for. The further
  // minute leaves time for all eight routes.
  vi.advanceTimersByTime(11_999);
  expect(preloadCode).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(preloadCode).toHaveBeenCalledTimes(pages);
});

test('a sidebar that goes away loads nothing more', () => {
  vi.stubGlobal('window', {});
  vi.stubGlobal('innerWidth', 1440);
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('document', { visibilityState: 'visible' });
  const stop = scheduleRoutePrefetch();
  // The first wait is over and one page has been asked for, so stop() has to call off the idle
  // wait for the second page, no longer the timer.
  vi.advanceTimersByTime(14_500);
  expect(preloadCode).toHaveBeenCalledTimes(1);
  stop();
  vi.advanceTimersByTime(60_000);
  expect(preloadCode).toHaveBeenCalledTimes(1);
});
