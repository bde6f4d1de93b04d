/*
 * Runs a real `ExamDesk`, partly with `ExamAuthoring` on top, against an exam service whose
 * answers are mocked and whose state is the variable `attempt`. Timers are fake, and the service's
 * time is kept apart from the computer's clock so that the two can disagree. Most tests open the
 * exam with `sit`, change what the service would answer, let time pass and then look at what the
 * desk shows. Nothing calls the desk's `tick` by itself, so tests about the countdown do it by
 * hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Failure } from '#api/failure.ts';
import { fakeStorage } from '#api/fakeService.ts';
import {
  autosaveExamAttempt,
  deleteExam,
  deleteExamQuestion,
  generateExam,
  getExam,
  listExams,
  publishExam,
  submitExamAttempt,
  type ExamAttempt,
  type ExamDetail,
} from '#api/learning/exams.ts';
import { user } from '#app/stores.ts';
import { wait } from '#base/idle.ts';
import { ExamAuthoring } from '#exams/authoring/examAuthoring.svelte.ts';
import { ExamDesk } from '#exams/examDesk.svelte.ts';

// Spying keeps the real functions, so a call without a mocked implementation below still runs the
// module's own code.
vi.mock('#api/learning/exams.ts', { spy: true });
vi.mock('#api/wrongbook.ts', { spy: true });

/** What time it really is, in seconds; the computer's clock may say something else. */
let time: number;
/**
 * Replaced, not changed in place. The mocks read it when they are called, so a test can alter what
 * the service knows halfway through.
 */
let attempt: ExamAttempt;
const now = () => ({ server_time: time });

const exam = { id: 'e', title: 'Test', duration_minutes: 60 };
const other = { id: 'f', title: 'Another' };
/**
 * Built anew for each call with the current attempt and time. Without `can_manage`, the desk
 * treats the person as a student.
 */
const detail = (): ExamDetail => ({
  exam,
  questions: [{ id: 'q1', question: 'Why?', points: 5 }],
  attempts: [{ ...attempt, ...now() }],
  ...now(),
});

/**
 * Moves the service's time and the computer's clock by the same amount and lets due timers and
 * their promises run. `vi.setSystemTime` moves the computer's clock alone.
 */
async function pass(seconds: number) {
  time += seconds;
  await vi.advanceTimersByTimeAsync(seconds * 1000);
}

/**
 * Opens the exam directly, without reading the list, so `desk.exams` is empty until a test loads
 * it.
 */
async function sit() {
  const desk = new ExamDesk({ wanted: () => 'e', forget() {} });
  await desk.openExam(exam);
  return desk;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  fakeStorage('localStorage');
  fakeStorage('sessionStorage');
  // Has to match the attempt's `user_id`, or the desk wouldn't take the attempt for the person's
  // own.
  user.set({ id: 'student' } as never);
  // Read after the fake timers are installed, so both clocks start together.
  time = Date.now() / 1000;
  attempt = { id: 'a', user_id: 'student', status: 'in_progress', started_at: time, answers: {} };
  vi.mocked(getExam).mockImplementation(async () => detail());
  vi.mocked(autosaveExamAttempt).mockImplementation(async () => ({ ...attempt, ...now() }));
  vi.mocked(submitExamAttempt).mockImplementation(async () => {
    // Stored as well as returned, because the desk reads the exam again after handing in and must
    // find the paper submitted.
    attempt = { ...attempt, status: 'submitted', score: 5 };
    return attempt;
  });
});
afterEach(() => void vi.useRealTimers());

test('a computer whose clock is set right hands nothing in before the time is up', async () => {
  const desk = await sit();
  await pass(60);
  desk.tick();
  // Only the computer jumps an hour ahead. The next tick believes that the time is up and saves
  // first; that answer brings the service's time, and the paper stays open.
  vi.setSystemTime(Date.now() + 3_600_000);
  desk.tick();
  expect(desk.sitting?.examExpired).toBe(true);
  await pass(1);
  desk.tick();
  expect([desk.sitting?.examExpired, desk.isWriting]).toEqual([false, true]);

  // The other way round the page would show an hour that nobody has.
  vi.setSystemTime(Date.now() - 3_600_000);
  desk.tick();
  await pass(1);
  // 60 + 1 + 1 seconds have passed for the service, whatever the computer's clock said.
  expect(desk.sitting?.countdownSeconds).toBe(3600 - 62);
  expect(submitExamAttempt).not.toHaveBeenCalled();

  // 62 + 3600 seconds is past the end at 3600 by the service's time, so this tick does hand in.
  await pass(3600);
  desk.tick();
  await pass(1);
  expect(submitExamAttempt).toHaveBeenCalledOnce();
  expect(desk.latestSubmittedAttempt?.score).toBe(5);
});

test('more time reaches whoever thinks instead of typing', async () => {
  const desk = await sit();
  // 70 minutes are 4200 seconds, so the 3601 that pass below are beyond the old end but not the
  // new one.
  const longer = { ...exam, duration_minutes: 70, updated_at: time };
  // The delay keeps the new exam on its way when the save has already returned. Without waiting
  // for it, the desk would judge by the old end and hand the paper in.
  vi.mocked(getExam).mockImplementation(async () => {
    await wait(500);
    return { ...detail(), exam: longer };
  });
  vi.mocked(autosaveExamAttempt).mockImplementation(async () => ({
    ...attempt,
    ...now(),
    exam_updated_at: time,
  }));
  // The page slept until the first end.
  await pass(3601);
  desk.tick();
  await pass(1);
  expect([desk.isWriting, desk.sitting?.examExpired]).toEqual([true, false]);
  expect(submitExamAttempt).not.toHaveBeenCalled();
});

test('a paper that was submitted elsewhere says so, and which words came too late', async () => {
  const desk = await sit();
  vi.mocked(autosaveExamAttempt).mockRejectedValueOnce(new Failure('offline'));
  desk.sitting?.setAnswer('q1', 'Because');
  await pass(2);
  // There is no `submitted_by`, so the message speaks of another page or device and not of the
  // time being up.
  attempt = { ...attempt, status: 'submitted', answers: { q1: 'Be' } };
  vi.mocked(autosaveExamAttempt).mockRejectedValue(new Failure('Submitted', 409));
  await pass(10);
  expect([desk.isWriting, desk.actions.error]).toEqual([false, '']);
  expect(desk.actions.message).toBe('This exam was submitted on another page or device.');
  // The service has "Be" and the page had "Because", which was never saved.
  expect(desk.lateAnswers).toEqual({ q1: 'Because' });
});

test.each([
  ['上次自动保存失败，请先重试保存后再交卷。', new Failure('offline')],
  ['Withdrawn', new Failure('Withdrawn', 410)],
])('who cannot hand in reads why, until it can be done: %s', async (reason, failure) => {
  const desk = await sit();
  // `detail` is raw state: it has to be replaced as a whole for the derived policy to follow.
  desk.detail = { ...desk.detail!, security_policy: { autosave_required: true } };
  // Fails once, so the next save succeeds and takes the reason back. As the question counts as
  // answered, `submitAttempt` doesn't save beforehand, which would clear the failure too early.
  vi.mocked(autosaveExamAttempt).mockRejectedValueOnce(failure);
  desk.sitting?.setAnswer('q1', 'Because');
  await pass(2);
  await desk.submitAttempt();
  expect(desk.actions.error).toBe(reason);
  await pass(4);
  expect(desk.actions.error).toBe('');
});

test('an exam that was deleted lets go of whoever hands it in', async () => {
  const desk = await sit();
  // Saving first is required here, yet the deleted exam must be an exception, or the person could
  // never leave.
  desk.detail = { ...desk.detail!, security_policy: { autosave_required: true } };
  const gone = new Failure('Not found', 404);
  vi.mocked(autosaveExamAttempt).mockRejectedValue(gone);
  vi.mocked(submitExamAttempt).mockRejectedValueOnce(gone);
  vi.mocked(listExams).mockResolvedValue([]);
  desk.sitting?.setAnswer('q1', 'Because');
  await pass(2);
  expect(desk.sitting?.draftStatus).toMatch('deleted');
  await desk.submitAttempt();
  await pass(1);
  expect([desk.isWriting, desk.exam, desk.actions.error]).toEqual([
    false,
    undefined,
    'Exam not found',
  ]);
});

test('a result follows what a teacher marks, and nobody who writes is interrupted', async () => {
  vi.mocked(listExams).mockRejectedValue(new Failure('offline'));
  const desk = await sit();
  // Forgets the call made by `sit`, so that the check below sees only what `renew` does.
  vi.mocked(getExam).mockClear();
  await desk.renew();
  expect(getExam).not.toHaveBeenCalled();

  await desk.submitAttemptNow();
  attempt = { ...attempt, score: 3 };
  await desk.renew();
  // The score is new although the list is still offline, and the failed renewal of the list leaves
  // no failure to show.
  expect([desk.latestSubmittedAttempt?.score, desk.list.failure]).toEqual([3, undefined]);

  // Whoever opens another exam before the list has come stays there.
  const lists = Promise.withResolvers<(typeof exam)[]>();
  vi.mocked(listExams).mockResolvedValue([exam]);
  await desk.list.load();
  vi.mocked(listExams).mockReturnValue(lists.promise);
  const renewed = desk.renew();
  // Lets the first exam's detail arrive while the list is still pending, so opening the other one
  // is the later event.
  await pass(1);
  vi.mocked(getExam).mockResolvedValue({ exam: other, questions: [] });
  await desk.openExam(other);
  lists.resolve([exam]);
  await renewed;
  expect(desk.exam?.id).toBe('f');
});

test('what a teacher does is done to the exam on screen, and a correction waits while they look at another', async () => {
  const desk = await sit();
  const authoring = new ExamAuthoring(desk);
  desk.onOpen = (opened) => authoring.syncPublishForm(opened);
  vi.mocked(listExams).mockResolvedValue([exam, other]);
  vi.mocked(deleteExam).mockResolvedValue(true);
  await desk.loadExamList('e');
  authoring.beginEditQuestion(desk.questions[0]);
  authoring.corrections.q1.form.question = 'Why not?';

  // Answers once with the other exam; the read after it gets the first exam again, with `q1` still
  // in it.
  vi.mocked(getExam).mockResolvedValueOnce({ exam: other, questions: [] });
  await desk.openExam(other);
  await desk.openExam(exam);
  expect(authoring.corrections.q1.form.question).toBe('Why not?');

  // Not awaited: `selected` is already the other exam while the first is still on screen, and that
  // one must be deleted.
  void desk.openExam(other);
  vi.mocked(listExams).mockResolvedValue([]);
  await desk.delete();
  expect(deleteExam).toHaveBeenCalledWith('e');
  // Nobody is asked about words that no exam has any more.
  expect(authoring.hasUnsaved).toBe(false);
});

test('a question that a colleague has deleted goes from the page, which says so', async () => {
  vi.mocked(listExams).mockResolvedValue([exam]);
  vi.mocked(deleteExamQuestion).mockRejectedValue(new Failure('Not found', 404));
  const desk = await sit();
  // While somebody writes, the desk doesn't reload after such a failure, so the paper is handed in
  // first.
  await desk.submitAttemptNow();
  vi.mocked(getExam).mockResolvedValue({ exam, questions: [] });
  await desk.deleteQuestion('q1');
  await pass(1);
  // Reloading the list clears the error line, so this also checks that the reason is put back
  // afterwards.
  expect([desk.questions, desk.actions.error]).toEqual([[], 'Not found']);
});

test('a class that has the exam only gets what was changed, so that a colleague’s longer time stays', async () => {
  // Already published for class `c`, which is the case where only differences are sent.
  const given = { ...exam, duration_minutes: 0, status: 'published', classroom_id: 'c' };
  vi.mocked(getExam).mockResolvedValue({ exam: given, questions: [], can_manage: true });
  vi.mocked(publishExam).mockResolvedValue(given);
  vi.mocked(listExams).mockResolvedValue([given]);
  const desk = await sit();
  const authoring = new ExamAuthoring(desk);
  authoring.syncPublishForm(desk.detail!);
  authoring.publishing.allowLate = true;
  authoring.policy.fullscreen_required = true;
  await authoring.submitPublishExam();
  const changes = { allow_late_submit: true, security_policy: { fullscreen_required: true } };
  expect(publishExam).toHaveBeenLastCalledWith('e', 'c', changes);

  // Another class gets the full settings, including the dates that nobody has touched.
  authoring.publishing.classroom = 'another';
  await authoring.submitPublishExam();
  expect(vi.mocked(publishExam).mock.lastCall![2]).toMatchObject({
    starts_at: null,
    ends_at: null,
  });
});

test.each([
  ['opens', false, 'f'],
  ['waits in the list while somebody types in another one', true, 'e'],
])('a generated exam %s', async (_, isTyping, open) => {
  const desk = await sit();
  const authoring = new ExamAuthoring(desk);
  desk.isTypedIn = () => isTyping;
  vi.mocked(generateExam).mockResolvedValue(other);
  vi.mocked(listExams).mockResolvedValue([other, exam]);
  // Answers by id, since the outcome depends on which exam the desk asks for.
  vi.mocked(getExam).mockImplementation(async (id) => ({
    exam: id === 'f' ? other : exam,
    questions: [],
  }));
  authoring.generator.title = 'Another';
  // The generated exam has no questions. With the default of 8 wanted, the message would be "0 of
  // 8" in the case where it opens.
  authoring.generator.count = 0;
  await authoring.submitGenerateExam();
  expect(desk.exam?.id).toBe(open);
  expect(desk.actions.message).toMatch('Exam generated for review.');
});
