/*
 * Drives deletions from the call through the toast and its "Undo" to the request, with a faked
 * clock that the tests move by hand. The store of deleted keys belongs to the module and outlives
 * a test, so each test uses keys of its own.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { Failure } from '#api/failure.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { deleted, deleteWithUndo } from '#components/common/deleteWithUndo.ts';
import ToastHost from '#components/common/ToastHost.svelte';
import { switchLocale } from '#locales/i18n.ts';

const request = vi.fn<(key: string) => Promise<void>>();

beforeEach(async () => {
  await switchLocale('en-US');
  request.mockReset().mockResolvedValue();
  // Nothing but these two is faked; the rest of the page keeps its real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(async () => {
  // Carries out what is still waiting while the timers are faked, so that no deletion runs into
  // the next test.
  await flushDeferredCommits();
  vi.useRealTimers();
});

const remove = (key: string) =>
  deleteWithUndo({
    key,
    message: `${key} deleted`,
    failure: `${key} is still there`,
    commit: () => request(key),
  });

test('of two deletions the first is undone, and the second alone is carried out', async () => {
  const screen = await render(ToastHost);
  remove('task:1');
  await vi.advanceTimersByTimeAsync(3000);
  remove('task:2');
  expect([...get(deleted).keys()]).toEqual(['task:1', 'task:2']);

  const first = screen.getByRole('listitem').filter({ hasText: 'task:1' });
  const undo = first.getByRole('button', { name: 'Undo' });
  await expect.element(undo).toBeVisible();
  // A real click takes its time, which counts.
  (undo.element() as HTMLElement).click();
  // The clock goes from 3 to 9 seconds. The first deletion would have been due at 5, the second is
  // due at 8.
  await vi.advanceTimersByTimeAsync(6000);

  expect(request.mock.calls).toEqual([['task:2']]);
  // Answers from before the deletion may still arrive.
  expect([...get(deleted).keys()]).toEqual(['task:2']);
});

test.each(['pointer', 'focus'])(
  '"Undo" stays as long as it works, under the %s too',
  async (way) => {
    const screen = await render(ToastHost);
    const undo = screen.getByRole('button', { name: 'Undo' });
    remove('task:3');
    await expect.element(undo).toBeVisible();
    const button = undo.element() as HTMLElement;
    // The focus begins outside the toast, so the pointer case runs without focus on the button.
    const field = document.body.appendChild(document.createElement('input'));
    field.focus();
    if (way === 'focus') button.focus();
    else button.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));

    // Waiting for the button took no faked time, so 4900 and 100 add up to exactly the 5 seconds
    // of the delay.
    await vi.advanceTimersByTimeAsync(4900);
    await expect.element(undo).toBeVisible();
    expect(request).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(100);
    expect(request).toHaveBeenCalledOnce();
    await expect.element(undo).not.toBeInTheDocument();
  },
);

test('what could not be deleted comes back, and one message says so', async () => {
  const screen = await render(ToastHost);
  // Rejections are used up in the order of the requests, so task:5 must be carried out first. Its
  // 404 counts as deleted and stays silent; the undefined for task:4 has no text, so the failure
  // text is shown.
  request.mockRejectedValueOnce(new Failure('Deleted in another window', 404));
  remove('task:5');
  request.mockRejectedValueOnce(undefined);
  remove('task:4');
  await flushDeferredCommits();
  await expect.element(screen.getByText('task:4 is still there')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'Undo' })).not.toBeInTheDocument();
  await expect.element(screen.getByText('Deleted in another window')).not.toBeInTheDocument();
  expect([get(deleted).has('task:4'), get(deleted).has('task:5')]).toEqual([false, true]);
});
