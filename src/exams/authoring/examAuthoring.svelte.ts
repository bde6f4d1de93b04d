/*
 * Holds what somebody types beside the exam page and sends it to the exam service: material for
 * generated exams, a paper written by hand, publishing settings, the security policy and
 * corrections of questions. The methods that send something return early when a required field is
 * missing, and otherwise go through the desk's `run`, which starts nothing while another action is
 * under way. Afterwards the desk reads the exam again, except for the policy, which is patched
 * into the open detail. `syncPublishForm` has to be called with each detail that opens, as the
 * desk's `onOpen`: it refills the publish and policy forms and drops corrections whose question is
 * gone.
 */
import { get } from 'svelte/store';
import {
  addExamQuestionsFromWrongbook,
  createExam,
  generateExam,
  publishExam,
  updateExamQuestion,
  updateExamSecurityPolicy,
  type Exam,
  type ExamDetail,
  type ExamQuestion,
  type ExamQuestionType,
} from '#api/learning/exams.ts';
import { changesIn } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import type { ExamDesk } from '#exams/examDesk.svelte.ts';
import {
  createExamPayload,
  emptyWizardQuestion,
  generateExamPayload,
  publishFormState,
  publishPayload,
  questionChanges,
  questionEditState,
  securityPolicyPayload,
  toggleQuestionType,
  wizardQuestionPayload,
  type GeneratorForm,
  type PublishForm,
  type QuestionForm,
  type WizardForm,
} from '#exams/record/forms.ts';
import { normalizeSecurityPolicy } from '#exams/record/rules.ts';
import { i18n } from '#locales/i18n.ts';

export const CREATE_EXAM_STEPS = ['basic', 'questions', 'publish', 'preview'] as const;
export type CreateExamStep = (typeof CREATE_EXAM_STEPS)[number];

const GENERATED = textKey('Exam generated for review. Check questions before publishing.');

const emptyPaper = (duration: number | null = 60): WizardForm => ({
  title: '',
  description: '',
  duration,
  classroom: '',
  questions: [],
});

/** A question as somebody corrects it, and as it was when they began. */
interface Correction {
  examId: string;
  /**
   * Moves forward with each save: `saveQuestionEdit` puts here what was sent, so the next
   * comparison finds just what was typed since.
   */
  before: QuestionForm;
  form: QuestionForm;
}
const changesOf = ({ before, form }: Correction) => questionChanges(before, form);
const isChanged = (correction: Correction) => Object.keys(changesOf(correction)).length > 0;

/** The forms beside the exam page, and what their buttons do. They last as long as the page. */
export class ExamAuthoring {
  generator = $state<GeneratorForm>({
    title: '',
    description: '',
    source: 'wrongbook',
    wrongbook: '',
    knowledge: '',
    text: '',
    count: 8,
    difficulty: 'mixed',
    types: ['short', 'choice'],
  });
  generatingExam = $state(false);

  createExamStep = $state<CreateExamStep>('basic');
  paper = $state(emptyPaper());
  draft = $state(emptyWizardQuestion());

  publishing = $state<PublishForm>(publishFormState(null));
  policy = $state(normalizeSecurityPolicy());
  selectedWrongbook = $state('');
  /**
   * Null and other values that make no number are sent as 0.
   */
  wrongbookQuestionCount = $state<number | null>(10);

  /** By question. They outlast a look at another exam. */
  corrections = $state<Record<string, Correction>>({});

  /** Questions that no exam has yet, material for them and corrections that aren't saved would be lost. */
  readonly hasUnsaved = $derived.by(
    () =>
      this.generator.text.trim() !== '' ||
      this.paper.questions.length > 0 ||
      this.draft.question.trim() !== '' ||
      Object.values(this.corrections).some((one) => this.#hasExam(one) && isChanged(one)),
  );
  /**
   * A correction outlives its exam in `corrections`, but once the exam has left the list it no
   * longer counts as unsaved.
   */
  readonly #hasExam = ({ examId }: Correction) => this.#desk.exams.some(({ id }) => id === examId);

  readonly #desk: ExamDesk;
  /**
   * The exam's id and stored values as JSON, from the last sync of each form. Not reactive,
   * because only `syncPublishForm` compares them.
   */
  readonly #shown = { publishing: '', policy: '' };

  constructor(desk: ExamDesk) {
    this.#desk = desk;
    // Runs whenever the side lists are read, so `||=` fills a choice that is still empty and
    // leaves one that was made.
    desk.onSideLists = () => {
      this.generator.wrongbook ||= desk.wrongbooks[0]?.id ?? '';
      this.generator.knowledge ||= desk.knowledgeBases[0]?.id ?? '';
    };
  }

  /** The forms say what holds for the open exam. Read again unchanged, it takes back nothing that was typed. */
  syncPublishForm({ exam, questions = [], security_policy }: ExamDetail) {
    // Asking also records the new snapshot, so ask once per form and sync: a second call would
    // answer false. The exam's id is part of it, so another exam with equal settings still refills
    // the form. If a stored 60 minutes is read again as 60, the form keeps what was typed; read as
    // 70, it is replaced.
    const isNew = (form: 'publishing' | 'policy', stored: unknown) => {
      const before = this.#shown[form];
      this.#shown[form] = JSON.stringify([exam.id, stored]);
      return this.#shown[form] !== before;
    };
    const policy = normalizeSecurityPolicy(security_policy ?? exam.settings?.security_policy);
    if (isNew('policy', policy)) this.policy = policy;
    // The snapshot comes from the exam alone, so choosing a class isn't mistaken for a change in
    // what is stored. The choice is handed over when the form is rebuilt.
    if (isNew('publishing', publishFormState(exam))) {
      this.publishing = publishFormState(exam, this.publishing.classroom);
    }
    // Nobody can save the correction of a question that is gone.
    for (const [id, { examId }] of Object.entries(this.corrections))
      if (examId === exam.id && !questions.some((question) => question.id === id))
        delete this.corrections[id];
  }

  /** What was typed and is stored nowhere. */
  get words() {
    const { generator, paper, draft, corrections } = this;
    return { generator, paper, draft, corrections };
  }
  /**
   * Assigns to the reactive fields themselves, so the forms show the restored words. Publishing
   * and policy aren't among them, since they are refilled from the exam.
   */
  set words(words) {
    Object.assign(this, words);
  }

  toggleGenerateType(type: ExamQuestionType) {
    this.generator.types = toggleQuestionType(this.generator.types, type);
  }

  submitGenerateExam() {
    const { generator, paper, publishing } = this;
    if (!generator.title.trim()) return;
    // The generator has no duration of its own. With null or 0 in the paper form and 45 in the
    // publish form, 45 is sent.
    const minutes = paper.duration || publishing.duration;
    const wanted = Number(generator.count) || 0;
    const policy = securityPolicyPayload(this.policy);
    return this.#desk.run(
      'generate',
      async () => {
        this.generatingExam = true;
        // Must be copied before the request: `generator` is the live form and may have changed
        // when the answer comes.
        const sent = { ...generator };
        try {
          const exam = await generateExam(
            generateExamPayload(generator, minutes, publishing, policy),
          );
          // It takes a while: what was typed meanwhile is for the next one.
          for (const name of ['title', 'description', 'text'] as const) {
            if (generator[name] === sent[name]) generator[name] = '';
          }
          await this.#open(exam);
          // The new exam may have stayed in the list, or failed to open. The desk's questions
          // would then belong to another exam, and counting them would be wrong.
          if (this.#desk.exam?.id !== exam.id) return GENERATED;
        } finally {
          this.generatingExam = false;
        }
        // With 8 wanted and 5 made, the message says 5 of 8. A count that was left empty is 0 here
        // and gets the plain message.
        const count = this.#desk.questions.length;
        if (count >= wanted) return GENERATED;
        return get(i18n).t(
          '{{count}} of {{wanted}} questions could be made from this source. Check them before publishing.',
          { count, wanted },
        );
      },
      textKey('Failed to generate exam'),
    );
  }

  /** The list with the new exam in it, which opens, unless somebody types in another one by now. */
  async #open({ id }: Exam) {
    // Passing an id makes `loadExamList` wait for that exam's detail, so callers can read the
    // desk's questions right afterwards.
    const { exam } = this.#desk;
    await this.#desk.loadExamList(exam && this.#desk.isTypedIn() ? exam.id : id);
  }

  addQuestion() {
    if (!this.draft.question.trim()) return;
    this.paper.questions.push(wizardQuestionPayload(this.draft));
    this.draft = emptyWizardQuestion(this.draft.type);
  }

  submitCreate() {
    if (!this.paper.title.trim()) return;
    return this.#desk.run(
      'create',
      async () => {
        const exam = await createExam(createExamPayload(this.paper));
        // Reached only when the service has created the exam; after a failure the paper is still
        // there to send again. The duration carries over to the next one.
        this.paper = emptyPaper(this.paper.duration);
        this.createExamStep = 'basic';
        await this.#open(exam);
        return textKey('Exam created');
      },
      textKey('Failed to create exam'),
    );
  }

  /**
   * The exam, wrongbook and count are fixed before the action starts, so the questions go to the
   * exam that was open at the click.
   */
  importWrongbookQuestions() {
    const { exam } = this.#desk;
    if (!exam || !this.selectedWrongbook) return;
    const request = {
      wrongbook_id: this.selectedWrongbook,
      question_count: Number(this.wrongbookQuestionCount) || 0,
    };
    return this.#desk.run(
      'import',
      async () => {
        await addExamQuestionsFromWrongbook(exam.id, request);
        await this.#desk.openExam(exam);
        return textKey('Questions imported');
      },
      textKey('Failed to import wrongbook questions'),
    );
  }

  saveSecurityPolicy() {
    const { exam } = this.#desk;
    if (!exam) return;
    return this.#desk.run(
      'policy',
      async () => {
        const sent = securityPolicyPayload(this.policy);
        const changes = changesIn(sent, this.#desk.watched);
        // Where the service returns no settings, what was sent is taken as stored.
        const { settings = sent } = await updateExamSecurityPolicy(exam.id, changes);
        // Makes the saved policy the base of the next comparison through `watched`. This doesn't
        // call `onOpen`, so the form is brought up to date here as well.
        this.#desk.keepPolicy(exam.id, settings);
        // What a colleague has changed shows, and what was switched meanwhile stays.
        this.policy = { ...normalizeSecurityPolicy(settings), ...changesIn(this.policy, sent) };
        return textKey('Security policy saved');
      },
      textKey('Failed to save security policy'),
    );
  }

  /** A class that has the exam already only gets what was changed: a colleague may have given it more time. */
  #settingsFor(exam: Exam, classroom: string) {
    const policy = securityPolicyPayload(this.policy);
    // A first publication, or one for another class, needs the full settings, because there is
    // nothing at that class to compare with.
    if (exam.status !== 'published' || exam.classroom_id !== classroom)
      return publishPayload(this.publishing, policy);
    // Both sides pass through `publishPayload`, so they are compared in the form in which they are
    // sent. The policy is left empty there and compared on its own with `watched`.
    const [before, after] = [publishFormState(exam), this.publishing];
    return {
      ...changesIn(publishPayload(after, {}), publishPayload(before, {})),
      security_policy: changesIn(policy, this.#desk.watched),
    };
  }

  submitPublishExam() {
    const { exam } = this.#desk;
    const { classroom } = this.publishing;
    if (!exam || !classroom) return;
    // Worked out before the action starts, while the desk's exam and policy are still those that
    // the form was compared with.
    const settings = this.#settingsFor(exam, classroom);
    return this.#desk.run(
      'publish',
      async () => {
        await this.#open(await publishExam(exam.id, classroom, settings));
        return textKey('Exam published');
      },
      textKey('Failed to publish exam'),
    );
  }

  beginEditQuestion(question: ExamQuestion) {
    const { exam } = this.#desk;
    if (!exam) return;
    // Two separate states: `form` is typed into, while `before` has to stay as it was for the
    // comparison.
    const [before, form] = [questionEditState(question), questionEditState(question)];
    // Beginning again on a question that is already being corrected goes on with the words typed
    // so far.
    this.corrections[question.id] ??= { examId: exam.id, before, form };
  }

  stopEditQuestion(id: string) {
    delete this.corrections[id];
  }

  saveQuestionEdit(id: string) {
    const { exam } = this.#desk;
    const correction = this.corrections[id];
    if (!exam || !correction?.form.question.trim()) return;
    // Taken together with `changes` before the request. If "Why not?" is sent and "Why not now?"
    // stands there when the answer comes, `before` becomes "Why not?" and the correction stays
    // open with the rest. If the request fails, `before` isn't touched and the same changes can be
    // sent again.
    const sent = { ...correction.form };
    const changes = changesOf(correction);
    return this.#desk.run(
      'question',
      async () => {
        const { also_in } = await updateExamQuestion(exam.id, id, changes);
        // What was typed meanwhile is still to be saved.
        correction.before = sent;
        if (!isChanged(correction)) this.stopEditQuestion(id);
        await this.#desk.openExam(exam);
        if (!also_in?.length) return textKey('Question saved');
        return get(i18n).t('Question saved, also for {{classes}}', {
          classes: get(i18n).list(also_in),
        });
      },
      textKey('Failed to save question'),
    );
  }
}
