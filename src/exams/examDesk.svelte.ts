import { tick } from 'svelte';
import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { Failure } from '#api/failure.ts';
import { getLibraries, type KnowledgeBase } from '#api/knowledge.ts';
import { listClassrooms, type Classroom } from '#api/learning/classrooms.ts';
import {
  deleteExam,
  deleteExamQuestion,
  getExam,
  listExams,
  startExamAttempt,
  updateExam,
  type Exam,
  type ExamAttempt,
  type ExamDetail,
  type ExamSecurityPolicy,
} from '#api/learning/exams.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { listWrongbooks, type Wrongbook } from '#api/wrongbook.ts';
import { educationAccess, loadPermissions } from '#app/educationAccess.ts';
import { user } from '#app/stores.ts';
import { Answer } from '#base/answer.svelte.ts';
import { latest } from '#base/latest.ts';
import { ServiceClock } from '#base/serviceClock.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { toast } from '#components/common/toast.ts';
import { EXAM_DELETED, ExamSitting, isSubmitted } from '#exams/attempt/examSitting.svelte.ts';
import { lateAnswers } from '#exams/attempt/unsentAnswers.ts';
import { Proctoring } from '#exams/attempt/proctoring.svelte.ts';
import {
  canShowAnswerRule,
  isAnswered,
  normalizeSecurityPolicy,
  questionText,
  startRefusal,
} from '#exams/record/rules.ts';
import { i18n } from '#locales/i18n.ts';

/** Milliseconds until a paper whose time is up is handed in again, when the service couldn't be reached. */
const AGAIN = 5000;
const LAST_MINUTE = 60;

const SAVE_FIRST = textKey('上次自动保存失败，请先重试保存后再交卷。');

interface Address {
  /** The exam that the page's address names. */
  wanted: () => string;
  /** That exam is gone: the address names it no more. */
  forget: () => unknown;
}

/** What the exam page shows and does: all exams, one of them open, and the attempt at it. */
export class ExamDesk {
  readonly actions = new PageActions();
  readonly clock = new ServiceClock();
  readonly proctoring = new Proctoring(this.clock);

  readonly list = new Answer(async () => (await Promise.all([listExams(), loadPermissions()]))[0]);
  readonly exams: Exam[] = $derived(this.list.value ?? []);
  detailLoading = $state(false);
  /** Why there is no open exam. */
  detailFailure = $state.raw<unknown>();
  classrooms = $state.raw<Classroom[]>([]);
  wrongbooks = $state.raw<Wrongbook[]>([]);
  knowledgeBases = $state.raw<KnowledgeBase[]>([]);
  /** A row of the list until its detail has arrived. */
  selected = $state.raw<Exam>();
  detail = $state.raw<ExamDetail>();
  /** The person's own attempt at the open exam. */
  sitting = $state.raw<ExamSitting>();
  isFullscreen = $state(false);
  /** What is asked before something happens. */
  question = $state<'blank' | 'warnings' | 'again'>();

  readonly exam = $derived(this.detail?.exam);
  readonly questions = $derived(this.detail?.questions ?? []);
  readonly attempts = $derived(this.detail?.attempts ?? []);
  readonly settings = $derived(this.exam?.settings ?? {});
  /** As stored. What it leaves open is off for the rules of submitting. */
  readonly securityPolicy = $derived(
    this.detail?.security_policy ?? this.settings.security_policy ?? {},
  );
  /** The same with defaults, for what is watched and shown. */
  readonly watched = $derived(normalizeSecurityPolicy(this.securityPolicy));
  readonly canManage = $derived(this.detail?.can_manage === true);
  readonly isWriting = $derived(this.sitting?.isInProgress === true);
  readonly examFocusMode = $derived(this.isWriting && !this.canManage);
  readonly latestSubmittedAttempt = $derived(
    // The one that was handed in a moment ago isn't among them yet.
    [...(this.sitting ? [this.sitting.attempt] : []), ...this.attempts].find(
      ({ status, user_id }) => status === 'submitted' && user_id === this.#me,
    ),
  );
  /** What the person wrote when their paper was in already. */
  readonly lateAnswers = $derived(
    this.exam && this.latestSubmittedAttempt && !this.isWriting
      ? lateAnswers(this.#me, this.exam.id, this.latestSubmittedAttempt)
      : {},
  );
  /** Before its time begins, nobody reads the paper. */
  readonly isSealed = $derived(
    !this.canManage && this.questions.length > 0 && !this.questions.some(questionText),
  );
  readonly startRefusal = $derived(this.detail && startRefusal(this.detail, this.clock.seconds));
  readonly answeredQuestionCount = $derived(
    this.questions.filter(({ id }) => isAnswered(this.sitting?.answers[id])).length,
  );
  readonly canShowAnswer = $derived(
    canShowAnswerRule({
      attemptInProgress: this.isWriting,
      previewAnswers: this.canManage && !this.isWriting && !this.latestSubmittedAttempt,
      canManage: this.canManage,
      latestSubmittedAttempt: this.latestSubmittedAttempt,
      showAnswerAfterSubmit: this.settings.show_answer_after_submit,
    }),
  );
  readonly busy = $derived(this.actions.busy || this.sitting?.isSubmitting === true);

  /** Called with each exam that opens, to fill forms and empty reports. */
  onOpen: (detail: ExamDetail) => void = () => {};
  onSideLists: () => void = () => {};
  /** Whether somebody is writing in the open exam, such as a correction or a mark. */
  isTypedIn = () => false;
  /** A paper is in, and the page says so. */
  onSubmitted: () => void = () => {};

  readonly #address: Address;
  readonly #read = latest(getExam);
  /** On a clock that nobody sets. */
  #nextTry = 0;
  #isEnding = false;
  /** The exam on its way, after it was changed while somebody writes. */
  #changed: Promise<void> | undefined;

  constructor(address: Address) {
    this.#address = address;
    this.actions.onGone = () => this.#showWhatIsLeft();
  }

  /** A colleague has deleted it meanwhile. Why nothing was done still stands there. */
  async #showWhatIsLeft() {
    if (this.isWriting) return;
    const { error } = this.actions;
    await this.loadExamList(this.exam?.id);
    this.actions.error ||= error;
  }

  get #me() {
    return get(user)?.id;
  }

  // The list and the open exam

  /** Reads the list again. After an action the page stays with the exam that it was about. */
  async loadExamList(actedOn?: string) {
    this.#read.cancel();
    this.detailLoading = false;
    this.actions.error = '';
    if (!(await this.list.load())) return;
    const find = (id: string | undefined) => this.exams.find((exam) => exam.id === id);
    const wanted = actedOn ?? this.#address.wanted();
    const next = find(wanted) ?? find(this.selected?.id) ?? this.exams[0];
    this.selected = next;
    if (this.detail && this.detail.exam.id !== next?.id) this.#closeDetail();
    // The exam itself is asked for first.
    void tick().then(() => this.#loadSideLists());
    const opening = next && this.openExam(next);
    if (wanted && !find(wanted)) this.actions.error = await whyMissing(wanted);
    // What an action has to say comes with what it has changed.
    if (actedOn) await opening;
  }

  #closeDetail() {
    void this.sitting?.close();
    this.sitting = undefined;
    this.detail = undefined;
  }

  async #loadSideLists() {
    const none = () => [];
    const canAuthor = get(educationAccess).canManageTeachingContent;
    const [wrongbooks, classrooms, bases] = await Promise.all([
      listWrongbooks().catch(none),
      canAuthor || this.canManage ? listClassrooms().catch(none) : this.classrooms,
      canAuthor ? getLibraries(readSessionToken()).catch(none) : [],
    ]);
    this.wrongbooks = Array.isArray(wrongbooks) ? wrongbooks : [];
    this.classrooms = Array.isArray(classrooms) ? classrooms : [];
    this.knowledgeBases = (Array.isArray(bases) ? bases : (bases?.items ?? [])).filter(
      ({ id }) => id,
    );
    this.onSideLists();
  }

  /** The address names another exam, perhaps one that is newer than the list. */
  follow(id: string) {
    if (this.list.loading || id === this.selected?.id) return;
    const exam = this.exams.find((known) => known.id === id);
    void (exam ? this.openExam(exam) : this.loadExamList());
  }

  async openExam(exam: Exam) {
    const before = this.exam;
    this.selected = exam;
    this.detailLoading = true;
    this.detailFailure = undefined;
    this.actions.error = '';
    try {
      const detail = await this.#read(exam.id);
      if (detail) this.#show(detail);
    } catch (failure) {
      // The exam on screen is the one that is acted on.
      if (before) {
        this.selected = before;
        this.actions.fail(failure, textKey('Failed to load exams'));
      } else this.detailFailure = failure;
      this.detailLoading = false;
    }
  }

  #show(detail: ExamDetail) {
    const { exam, attempts = [] } = detail;
    this.clock.set(detail.server_time);
    const own = attempts.filter(({ user_id }) => user_id === this.#me);
    const running = own.find(({ status }) => status === 'in_progress');
    const { sitting } = this;
    const elsewhere = sitting?.isInProgress
      ? own.find(({ id, status }) => id === sitting.attempt.id && status === 'submitted')
      : undefined;
    if (sitting && sitting.attempt.id === running?.id) sitting.adopt(exam, running);
    else {
      if (elsewhere) sitting?.end(elsewhere);
      else void sitting?.close();
      this.sitting = running && this.#sit(exam, running);
    }
    if (exam.id !== this.exam?.id) this.question = undefined;
    this.detail = detail;
    this.selected = exam;
    this.detailLoading = false;
    if (detail.can_manage && !this.classrooms.length) void this.#loadSideLists();
    this.onOpen(detail);
    if (!elsewhere) return;
    this.tell('message', submittedElsewhere(elsewhere));
    this.onSubmitted();
  }

  #sit(exam: Exam, attempt: ExamSitting['attempt']) {
    this.#nextTry = 0;
    const sitting: ExamSitting = new ExamSitting({
      exam,
      attempt,
      clock: this.clock,
      personId: this.#me,
      onSaveFailed: (failure) => {
        const error = toErrorMessage(failure, '') || 'unknown';
        this.proctoring.record(sitting, 'autosave_failed', 'Autosave failed', { error });
      },
      onSaveRecovered: () => {
        if ([SAVE_FIRST, sitting.refusal].includes(this.actions.error)) this.actions.error = '';
      },
      onSubmittedElsewhere: () => void this.openExam(exam),
      onExamChanged: () => (this.#changed = this.#readAgain(exam)),
    });
    return sitting;
  }

  /** A question was corrected while somebody writes: it changes before their eyes, and nothing is interrupted. */
  async #readAgain({ id }: Exam) {
    if (!this.examFocusMode) return;
    const detail = await this.#read(id).catch(() => undefined);
    if (detail) this.#show(detail);
  }

  /**
   * Teachers publish and mark while a student looks at the page, who hasn't asked for it: a failure says nothing, and a
   * paper that was withdrawn can be read to its end.
   */
  async renew() {
    const { busy, canManage, detailLoading, exam, isWriting, list } = this;
    if (busy || canManage || detailLoading || isWriting || list.loading) return;
    if (!exam) return this.loadExamList();
    const renewed = list.renew();
    // Shown as it comes: whoever opens or begins an exam before the list is there stays in it.
    const detail = await this.#read(exam.id).catch(() => undefined);
    if (detail && !this.busy) this.#show(detail);
    await renewed;
  }

  /** One action after another; each tells how it went in the line above the page. */
  run(name: string, action: () => Promise<string | void>, fallback = textKey('Failed to load')) {
    return this.busy ? Promise.resolve(false) : this.actions.run(name, action, fallback);
  }

  keepPolicy(examId: string, security_policy: ExamSecurityPolicy) {
    const { detail } = this;
    if (detail?.exam.id !== examId) return;
    const settings = { ...detail.exam.settings, security_policy };
    this.detail = { ...detail, security_policy, exam: { ...detail.exam, settings } };
  }

  /** What a part of the page has to say. An empty text takes back the last one. */
  tell(kind: 'error' | 'message', text: string) {
    if (text) this.actions.clear();
    this.actions[kind] = text;
  }

  // Management: of the exam on screen, also while another one is on its way.

  rename(title: string) {
    const { exam } = this;
    if (!exam || !title.trim()) return;
    return this.run('rename', async () => {
      await updateExam(exam.id, { title: title.trim() });
      await this.loadExamList(exam.id);
    });
  }

  unpublish() {
    const { exam } = this;
    if (!exam) return;
    return this.run('unpublish', async () => {
      await updateExam(exam.id, { status: 'draft' });
      await this.loadExamList(exam.id);
      return textKey('试卷已下架');
    });
  }

  delete() {
    const { exam } = this;
    if (!exam) return;
    return this.run('delete', async () => {
      await deleteExam(exam.id);
      if (this.#address.wanted() === exam.id) await this.#address.forget();
      await this.loadExamList();
    });
  }

  deleteQuestion(questionId: string) {
    const { exam } = this;
    if (!exam) return;
    return this.run('deleteQuestion', async () => {
      await deleteExamQuestion(exam.id, questionId);
      await this.loadExamList(exam.id);
    });
  }

  // The person's own attempt

  /** Asks whoever has handed in a paper already; teachers only try it out. */
  startAttempt() {
    if (this.latestSubmittedAttempt && !this.canManage) this.question = 'again';
    else return this.startAttemptNow();
  }

  async startAttemptNow() {
    const { exam } = this;
    if (!exam) return;
    await this.run(
      'start',
      async () => {
        if (this.watched.fullscreen_required && !document.fullscreenElement) {
          await this.enterFullscreen();
        }
        await startExamAttempt(exam.id);
        await this.openExam(exam);
        return this.isWriting ? textKey('Exam started') : undefined;
      },
      textKey('Failed to start exam'),
    );
  }

  async enterFullscreen() {
    try {
      await document.documentElement.requestFullscreen();
    } catch {
      // Phones have none for pages, others may refuse it.
      toast.info(get(i18n).t('Fullscreen unavailable, you can still answer'));
    }
    this.isFullscreen = Boolean(document.fullscreenElement);
  }

  /** The button for it, and "Retry". */
  async saveDraft() {
    await this.sitting?.saveDraft().catch((failure) => {
      if (!isSubmitted(failure)) this.actions.fail(failure, textKey('Failed to save draft'));
    });
  }

  async submitAttempt() {
    const { autosave_required, warn_before_submit, max_warning_events = 0 } = this.securityPolicy;
    const { sitting } = this;
    if (!sitting?.isInProgress || this.busy) return;
    // What was written on another device is in the paper, too.
    if (!this.answeredQuestionCount) await sitting.saveDraft(false).catch(() => {});
    if (!sitting.isInProgress || this.busy || this.sitting !== sitting) return;
    const mustSaveFirst = autosave_required && sitting.refusal !== EXAM_DELETED;
    if (mustSaveFirst && sitting.autosaveFailed && !sitting.examExpired) {
      this.actions.fail(sitting.refusal || SAVE_FIRST);
    } else if (!this.answeredQuestionCount && warn_before_submit) this.question = 'blank';
    else if (max_warning_events > 0 && this.proctoring.warningCount >= max_warning_events) {
      this.question = 'warnings';
    } else await this.submitAttemptNow();
  }

  submitAttemptNow = async () => {
    if (await this.run('submit', () => this.#handIn(), textKey('Failed to submit exam')))
      this.onSubmitted();
  };

  async #handIn(isAutomatic = false) {
    const { sitting } = this;
    if (!sitting) return '';
    try {
      await sitting.submit(isAutomatic);
    } catch (failure) {
      // Nobody is kept in an exam that is no more.
      if (failure instanceof Failure && failure.status === 404) this.#closeDetail();
      if (isClosed(failure)) {
        sitting.isRefused = true;
        this.proctoring.record(sitting, 'late_submit_attempt', 'Late submit attempt');
      }
      throw failure;
    }
    await this.openExam(sitting.exam);
    // The words of this page should have been in it.
    const { latestSubmittedAttempt: paper } = this;
    if (paper && Object.keys(this.lateAnswers).length) return submittedElsewhere(paper);
    if (paper && paper.id !== sitting.attempt.id)
      return textKey('The paper that you handed in before still counts.');
    return textKey('Exam submitted');
  }

  /** Each second: a paper whose time is up is handed in by itself, until the service has answered. */
  tick() {
    const hasLeapt = this.clock.tick();
    const { sitting } = this;
    if (!sitting?.isInProgress || sitting.isRefused || this.busy || this.#isEnding) return;
    if (!sitting.examExpired) {
      this.#nextTry = 0;
      // Each save brings the service's time, and more of it for whoever thinks instead of typing.
      if (hasLeapt || sitting.countdownSeconds === LAST_MINUTE)
        void sitting.saveDraft(false).catch(() => {});
    } else if (performance.now() >= this.#nextTry) {
      this.#nextTry = performance.now() + AGAIN;
      void this.autoSubmitOnExpiry(sitting);
    }
  }

  async autoSubmitOnExpiry(sitting: ExamSitting) {
    this.#isEnding = true;
    try {
      await sitting.saveDraft(false);
      await this.#changed;
      // This computer's clock was wrong, or the teacher has given more time.
      if (!sitting.examExpired) return;
      const message = await this.#handIn(true);
      if (this.isWriting) return;
      this.actions.clear();
      this.actions.message = message;
      this.onSubmitted();
    } catch (failure) {
      if (sitting.refusal === EXAM_DELETED) {
        this.#closeDetail();
        return void this.#showWhatIsLeft();
      }
      // Each further try says the same until there is something new.
      if (sitting.isRefused) {
        this.actions.fail(
          textKey('Draft saved but the exam window is closed. Contact your teacher.'),
        );
      } else if (!isSubmitted(failure)) {
        this.actions.fail(failure, textKey('Failed to submit exam'));
      }
    } finally {
      this.#isEnding = false;
    }
  }

  close() {
    this.#read.cancel();
    void this.sitting?.close();
  }
}

/** The service takes no papers any more: the exam is over, or its teacher has withdrawn it. */
const isShut = (failure: unknown) => failure instanceof Failure && failure.status === 410;
/** Older services say so in words alone. */
const isClosed = (failure: unknown) =>
  isShut(failure) || toErrorMessage(failure).toLowerCase().includes('closed');

/** Whoever has a paper in an exam that was withdrawn hears so. */
const whyMissing = (examId: string) =>
  getExam(examId).then(
    () => textKey('Exam not found'),
    (failure) => (isShut(failure) ? toErrorMessage(failure) : textKey('Exam not found')),
  );

const submittedElsewhere = ({ submitted_by }: ExamAttempt) =>
  submitted_by
    ? textKey('The time was up, and your saved answers were submitted.')
    : textKey('This exam was submitted on another page or device.');
