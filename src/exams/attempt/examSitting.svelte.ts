import {
  autosaveExamAttempt,
  submitExamAttempt,
  type Exam,
  type ExamAnswers,
  type ExamAttempt,
} from '#api/learning/exams.ts';
import { SLOW_NETWORK_MESSAGE } from '#api/errorText.ts';
import { Failure } from '#api/failure.ts';
import { wait } from '#base/idle.ts';
import type { ServiceClock } from '#base/serviceClock.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { asSent, UnsentAnswers, without, type Written } from '#exams/attempt/unsentAnswers.ts';
import { savedAt, remainingSeconds } from '#exams/record/times.ts';

const PAUSE = 1200;
/** A save that takes longer has failed. Should it arrive after all, it does no harm. */
const PATIENCE = 20_000;
/** After a failure the answers are sent again by themselves, at first soon. */
const [SOON, LATER] = [3000, 30_000];

interface Sitting {
  exam: Exam;
  attempt: ExamAttempt;
  clock: ServiceClock;
  personId?: string;
  onSaveFailed?: (failure: unknown) => void;
  /** After a failure, the answers are safe again. */
  onSaveRecovered?: () => void;
  /** The paper was handed in on another page, or by the service. */
  onSubmittedElsewhere?: () => void;
  /** A question was corrected meanwhile, or there is more time. */
  onExamChanged?: () => void;
}

/** What the service says to answers of a paper that is in already. */
export const isSubmitted = (failure: unknown) =>
  failure instanceof Failure && failure.status === 409;

export const EXAM_DELETED = textKey('This exam was deleted, and answers are no longer saved.');

/** An answer that is too long is refused with the limit; the others are saved. Or the exam was withdrawn or deleted. */
function whyRefused(failure: unknown): string {
  if (!(failure instanceof Failure)) return '';
  if (failure.status === 404) return EXAM_DELETED;
  return [410, 413].includes(failure.status) ? failure.message : '';
}

/**
 * Somebody sits an exam: one attempt, from its first answer until it is handed in. What is written stays
 * on the device until the service has it, and is sent by itself; only what was written here is sent, so
 * that a page left open never undoes what another one has written since.
 */
export class ExamSitting {
  exam = $state.raw() as Exam;
  attempt = $state.raw() as ExamAttempt;
  savingDraft = $state(false);
  draftStatus = $state('');
  autosaveFailed = $state(false);
  /** Why the last save failed, where trying again doesn't help. */
  refusal = '';
  isSubmitting = $state(false);
  /** The service takes this paper no more. */
  isRefused = $state(false);
  lastSaveAt = 0;

  readonly #clock: ServiceClock;
  readonly #unsent: UnsentAnswers;
  readonly #seconds = () => this.#clock.seconds;
  readonly #onSaveFailed: (failure: unknown) => void;
  readonly #onSaveRecovered: () => void;
  readonly #onSubmittedElsewhere: () => void;
  readonly #onExamChanged: () => void;
  /** Written here, and not confirmed by the service yet. */
  #written = $state.raw<Written>({});
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pause = SOON;
  #saves: Promise<unknown> = Promise.resolve();

  readonly answers: ExamAnswers = $derived({
    ...this.attempt.answers,
    ...asSent(this.#written).answers,
  });
  readonly isInProgress = $derived(this.attempt.status === 'in_progress');
  readonly countdownSeconds = $derived(
    remainingSeconds(this.attempt, this.exam, this.exam.settings ?? {}, this.#seconds()),
  );
  /** The time is up: nothing can be changed any more. */
  readonly examExpired = $derived(this.isInProgress && this.countdownSeconds === 0);

  constructor({ exam, attempt, clock, personId, ...on }: Sitting) {
    this.#clock = clock;
    this.#onSaveFailed = on.onSaveFailed ?? (() => {});
    this.#onSaveRecovered = on.onSaveRecovered ?? (() => {});
    this.#onSubmittedElsewhere = on.onSubmittedElsewhere ?? (() => {});
    this.#onExamChanged = on.onExamChanged ?? (() => {});
    this.#unsent = new UnsentAnswers(personId, exam.id, attempt.id);
    this.exam = exam;
    this.attempt = attempt;
    clock.set(attempt.server_time);
    this.#written = this.#unsent.read();
    if (this.hasUnsent) this.#scheduleAutosave(0);
  }

  get hasUnsent() {
    return Object.keys(this.#written).length > 0;
  }

  /** The same attempt, read again. What isn't sent yet stays on top. */
  adopt(exam: Exam, attempt: ExamAttempt) {
    this.exam = exam;
    if (this.isInProgress) this.attempt = attempt;
    this.isRefused = false;
    this.#clock.set(attempt.server_time);
  }

  setAnswer(questionId: string, text: string) {
    if (!this.isInProgress || this.examExpired) return;
    const answer = { text, at: this.#clock.now() };
    this.#written = { ...this.#written, [questionId]: answer };
    this.#unsent.keep(questionId, answer);
    this.#scheduleAutosave();
  }

  #scheduleAutosave(pause = PAUSE) {
    if (!this.autosaveFailed) this.draftStatus = textKey('Unsaved changes');
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.saveDraft(false).catch(() => {}), pause);
  }

  /** One save after another. Throws why it failed; the answers stay, to be sent with the next one. */
  saveDraft(manual = true): Promise<void> {
    clearTimeout(this.#timer);
    const save = this.#saves.then(() => this.#save(manual));
    this.#saves = save.catch(() => {});
    return save;
  }

  async #save(manual: boolean) {
    if (!this.isInProgress) return;
    const sent = this.#written;
    // What repeats by itself says nothing new until it succeeds.
    if (manual || !this.autosaveFailed) {
      this.savingDraft = true;
      this.draftStatus = textKey('Saving...');
    }
    try {
      const stored = await inTime(autosaveExamAttempt(this.exam.id, this.attempt.id, asSent(sent)));
      // Handed in meanwhile: this answer is from before.
      if (!this.isInProgress) return;
      this.#confirm(sent, stored);
      this.lastSaveAt = savedAt(stored);
      if (this.autosaveFailed) this.#onSaveRecovered();
      this.autosaveFailed = false;
      this.refusal = '';
      this.#pause = SOON;
      this.draftStatus = this.hasUnsent
        ? textKey('Unsaved changes')
        : manual
          ? textKey('Draft saved')
          : textKey('Autosaved');
    } catch (failure) {
      if (!this.isInProgress) return;
      if (isSubmitted(failure)) {
        this.#onSubmittedElsewhere();
        throw failure;
      }
      const isFirst = !this.autosaveFailed;
      this.autosaveFailed = true;
      this.refusal = whyRefused(failure);
      this.draftStatus = this.refusal || textKey('Autosave failed');
      this.#scheduleAutosave(this.#pause);
      this.#pause = Math.min(LATER, this.#pause * 2);
      if (isFirst) this.#onSaveFailed(failure);
      throw failure;
    } finally {
      this.savingDraft = false;
    }
  }

  #confirm(sent: Written, stored: ExamAttempt) {
    this.#written = without(this.#written, sent);
    this.#unsent.forget(sent);
    this.attempt = stored;
    this.#clock.set(stored.server_time);
    if ((stored.exam_updated_at ?? 0) > (this.exam.updated_at ?? 0)) this.#onExamChanged();
  }

  /** The network is back. */
  async resend() {
    if (this.hasUnsent) await this.saveDraft(false).catch(() => {});
  }

  /**
   * Hands the paper in, with what isn't saved yet. It doesn't wait for a save that is on its way. Where nobody has asked
   * for it, the service may know of more time: then it goes on.
   */
  async submit(is_automatic = false) {
    if (!this.isInProgress || this.isSubmitting) return;
    clearTimeout(this.#timer);
    const sent = this.#written;
    this.isSubmitting = true;
    try {
      const { id } = this.attempt;
      const written = { ...asSent(sent), ...(is_automatic && { is_automatic }) };
      this.attempt = await inTime(submitExamAttempt(this.exam.id, id, written));
      this.#written = {};
      this.#unsent.clear();
      this.draftStatus = '';
      this.autosaveFailed = false;
    } finally {
      this.isSubmitting = false;
    }
  }

  /** It was handed in elsewhere. What is left here came too late; the device keeps it, to be told. */
  end(submitted: ExamAttempt) {
    clearTimeout(this.#timer);
    this.attempt = submitted;
  }

  /** The page is left: what waits for its turn is sent at once, and stays on the device if that fails. */
  async close() {
    if (this.isInProgress && this.hasUnsent) await this.saveDraft(false).catch(() => {});
    clearTimeout(this.#timer);
  }
}

const inTime = <Answer>(call: Promise<Answer>): Promise<Answer> =>
  Promise.race([
    call,
    wait(PATIENCE).then(() => {
      throw SLOW_NETWORK_MESSAGE;
    }),
  ]);
