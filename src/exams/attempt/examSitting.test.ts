/*
 * Drives a real `ExamSitting` against two mocked service calls, on fake time and fake storage.
 * Saves land in `stored`, which starts anew before each test; a test may change it to play another
 * window. Sittings made within one test share the storage, as a page does that is left and opened
 * again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { autosaveExamAttempt, submitExamAttempt, type ExamAttempt } from '#api/learning/exams.ts';
import { ServiceClock } from '#base/serviceClock.svelte.ts';
import { ExamSitting } from '#exams/attempt/examSitting.svelte.ts';

vi.mock('#api/learning/exams.ts', { spy: true });

const exam = { id: 'e', title: 'Test', duration_minutes: 10 };
/**
 * A function, so that `started_at` is read from the fake time of the running test.
 */
const begun = (): ExamAttempt => ({
  id: 'a',
  status: 'in_progress',
  started_at: Date.now() / 1000,
  answers: { q1: 'old' },
});
const sit = (attempt = begun(), clock = new ServiceClock()) =>
  new ExamSitting({ exam, attempt, clock, personId: 'student' });

/** What the service has of the attempt; each save lays its answers over the others. */
let stored: ExamAttempt;
const sent = () => vi.mocked(autosaveExamAttempt).mock.calls.map(([, , { answers }]) => answers);

beforeEach(() => {
  vi.useFakeTimers();
  // This drops the recorded calls, but implementations outlive it; both are therefore set again
  // below, or one test's rejection would reach the next.
  vi.clearAllMocks();
  fakeStorage('localStorage');
  stored = begun();
  vi.mocked(autosaveExamAttempt).mockImplementation(async (_exam, _id, { answers }) => {
    stored = { ...stored, answers: { ...stored.answers, ...answers } };
    return stored;
  });
  vi.mocked(submitExamAttempt).mockImplementation(async () => ({ ...stored, status: 'submitted' }));
});
afterEach(() => void vi.useRealTimers());

test('answers are saved once, a moment after the last one, and only those of this page', async () => {
  const sitting = sit();
  for (const text of ['1', '12', '123']) {
    sitting.setAnswer('q2', text);
    await vi.advanceTimersByTimeAsync(400);
  }
  // The last answer came at 800 ms and started the pause of 1200 anew, so the save is due at 2000.
  // The loop ends at 1200; 799 more stop one short.
  await vi.advanceTimersByTimeAsync(799);
  expect(sent()).toEqual([]);
  // Meanwhile another window has changed the first answer.
  stored = { ...stored, answers: { q1: 'new' } };
  await vi.advanceTimersByTimeAsync(1);
  expect(sent()).toEqual([{ q2: '123' }]);
  expect(sitting.answers).toEqual({ q1: 'new', q2: '123' });
});

test('what could not be sent outlives the page, and goes out as soon as the service answers', async () => {
  vi.mocked(autosaveExamAttempt).mockRejectedValue(new TypeError('offline'));
  const before = sit();
  before.setAnswer('q2', 'kept');
  await vi.advanceTimersByTimeAsync(2000);
  expect([before.autosaveFailed, before.draftStatus]).toEqual([true, 'Autosave failed']);
  await before.close();

  const after = sit();
  expect(after.answers.q2).toBe('kept');
  await vi.advanceTimersByTimeAsync(1000);
  vi.mocked(autosaveExamAttempt).mockResolvedValue({ ...stored, answers: { q2: 'kept' } });
  // The new sitting sent at once and failed, so its next try comes 3000 ms after that, within
  // these 5000.
  await vi.advanceTimersByTimeAsync(5000);
  expect([after.autosaveFailed, after.hasUnsent]).toEqual([false, false]);
  expect(sit().hasUnsent).toBe(false);
});

test('the countdown runs on the time of the service, and ends to the second', async () => {
  const clock = new ServiceClock();
  // This computer is ten minutes ahead.
  const now = Date.now() / 1000 - 600;
  // By the device's time the ten minutes are over already; `server_time` sets the clock back,
  // which leaves all 600 seconds.
  const sitting = sit({ ...begun(), started_at: now, server_time: now }, clock);
  expect(sitting.countdownSeconds).toBe(600);
  vi.advanceTimersByTime(599_000);
  clock.tick();
  expect([sitting.countdownSeconds, sitting.examExpired]).toEqual([1, false]);
  vi.advanceTimersByTime(1000);
  clock.tick();
  expect(sitting.examExpired).toBe(true);
  sitting.setAnswer('q1', 'too late');
  expect(sitting.answers.q1).toBe('old');
});

test('a save that is answered after the paper was handed in changes nothing', async () => {
  const sitting = sit();
  let answer = (_attempt: ExamAttempt) => {};
  vi.mocked(autosaveExamAttempt).mockReturnValue(new Promise((resolve) => (answer = resolve)));
  sitting.setAnswer('q2', 'last');
  const saving = sitting.saveDraft(false);
  // Lets the queued save reach the service before the paper is handed in; its answer is still held
  // back.
  await vi.advanceTimersByTimeAsync(0);
  await sitting.submit();
  expect(vi.mocked(submitExamAttempt).mock.lastCall![2].answers).toEqual({ q2: 'last' });
  // This late answer still says `in_progress`; taking it over would reopen the paper.
  answer(begun());
  await saving;
  expect([sitting.isInProgress, sitting.hasUnsent]).toEqual([false, false]);
});
