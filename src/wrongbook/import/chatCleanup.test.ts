import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import {
  getWrongbookChatExtractionJob,
  saveWrongbookExtractedItems,
  startWrongbookChatExtraction,
} from '#api/wrongbook.ts';
import { localStore } from '#base/browserStorage.ts';
import { ChatCleanup } from '#wrongbook/import/chatCleanup.svelte.ts';
import { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

vi.mock('#api/wrongbook.ts', { spy: true });

/**
 * Ends in the id that `open` gives its wrongbook. Were they to differ, the check for `null` after
 * `discard` would read a key nobody writes and prove nothing.
 */
const KEY = 'tarnis.wrongbook.extract-job.w1';
const messages = { a: { id: 'a', role: 'user', content: '为什么？' } };
const chat = (id: string, updated_at: number, filled = true) =>
  ({ id, title: id, updated_at, chat: { history: { messages: filled ? messages : {} } } }) as never;

function open() {
  const detail = new WrongbookDetail('w1');
  detail.selectedModel = 'm';
  // The chat without messages has the latest time, 3, so a choice by time alone would take it. The
  // first test expects 'current' to send `new`, with time 2.
  detail.folderChats.rows = [chat('old', 1), chat('new', 2), chat('empty', 3, false)];
  vi.spyOn(detail, 'reload').mockResolvedValue();
  return { detail, cleanup: new ChatCleanup(detail, () => {}) };
}
const done = { status: 'completed', result: { items: [{ question: '1 + 1' }] } };

beforeEach(() => {
  vi.useFakeTimers();
  fakeStorage('localStorage');
  // Without a status or result here, the outcome has to come from `getWrongbookChatExtractionJob`.
  vi.mocked(startWrongbookChatExtraction).mockResolvedValue({ job_id: 'j' });
});
afterEach(() => void vi.useRealTimers());

test('a job outlives a cut connection, and its result is shown', async () => {
  // The answers come in this order: a failure, 'running', then `done` for each later call. Giving
  // up at the failure would leave the preview empty.
  vi.mocked(getWrongbookChatExtractionJob)
    .mockRejectedValueOnce(new TypeError('offline'))
    .mockResolvedValueOnce({ status: 'running' })
    .mockResolvedValue(done);
  const { cleanup } = open();
  const running = cleanup.start('current');
  await vi.advanceTimersByTimeAsync(10_000);
  await running;
  expect(vi.mocked(startWrongbookChatExtraction).mock.lastCall![1].chat_ids).toEqual(['new']);
  expect(cleanup.preview).toEqual([{ question: '1 + 1' }]);

  // It stays for the next visit until it is saved or discarded.
  const next = open().cleanup;
  await next.resume();
  // A new start that fails must leave the resumed preview standing.
  vi.mocked(startWrongbookChatExtraction).mockRejectedValueOnce(new TypeError('offline'));
  await next.start('all');
  expect(next.preview).toHaveLength(1);
  next.discard();
  expect([next.preview, localStore.read(KEY)]).toEqual([[], null]);
});

test('whoever leaves finds the job again, and nothing is asked meanwhile', async () => {
  vi.mocked(getWrongbookChatExtractionJob).mockResolvedValue({ status: 'running' });
  const first = open();
  void first.cleanup.start('all');
  await vi.advanceTimersByTimeAsync(3000);
  first.cleanup.close();
  await vi.advanceTimersByTimeAsync(3000);
  // Counted three seconds after closing, so that a request already due does not disturb the
  // comparison.
  const asked = vi.mocked(getWrongbookChatExtractionJob).mock.calls.length;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(getWrongbookChatExtractionJob).toHaveBeenCalledTimes(asked);

  vi.mocked(getWrongbookChatExtractionJob).mockResolvedValue(done);
  const second = open();
  await second.cleanup.resume();
  expect(second.cleanup.preview).toHaveLength(1);
});

test('a preview is saved once, however often the button is pressed', async () => {
  vi.mocked(saveWrongbookExtractedItems).mockResolvedValue({ count: 1 });
  const { cleanup } = open();
  cleanup.preview = [{ question: '1 + 1' }];
  // Both calls are made before either is awaited, so the second comes while the first is still
  // saving.
  await Promise.all([cleanup.savePreview(), cleanup.savePreview()]);
  expect(saveWrongbookExtractedItems).toHaveBeenCalledOnce();
  expect(cleanup.preview).toEqual([]);
});

test.each([
  ['No mistakes were found. If there are some, choose another model or add them yourself.', '', 0],
  ['', 'Cleaned up and saved 0 mistakes, skipped 2 duplicates', 2],
])('a chat without anything new says %j%j', async (error, message, duplicate_count) => {
  const result = { saved_count: 0, duplicate_count };
  // The job is complete in the first answer, so no time has to pass. Nothing was saved in either
  // row: 0 duplicates lead to the error, 2 to the message.
  vi.mocked(startWrongbookChatExtraction).mockResolvedValue({
    job_id: 'j',
    status: 'completed',
    result,
  });
  const { cleanup, detail } = open();
  await cleanup.start('all', true);
  expect(detail.actions).toMatchObject({ error, message });
});
