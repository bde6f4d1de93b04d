import type {
  Exam,
  ExamForm,
  ExamGeneration,
  ExamQuestion,
  ExamQuestionType,
  ExamSecurityPolicy,
  ExamSettings,
} from '#api/learning/exams.ts';
import { changesIn } from '#base/records.ts';
import type { SecurityPolicy } from '#exams/record/rules.ts';
import { toDateTimeLocal, toUnixSeconds } from '#exams/record/times.ts';

export const QUESTION_TYPES: ExamQuestionType[] = ['short', 'choice', 'true_false', 'blank'];

/** A number from a field, which is null while the field is empty. */
const numberIn = (value: unknown) => Number(value) || 0;

export const splitLines = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/** Copied out of a paper, options bring the letters that pages give them anyway. "A、B 两点" is no such letter. */
function optionsIn(text: string): string[] {
  const lines = splitLines(text);
  const bare = lines.map((line, place) => {
    const letter = String.fromCharCode(65 + place);
    return line.replace(new RegExp(`^${letter}\\s*(?:[.．:：)）]|、(?!\\s*[A-Z]))\\s*(?=\\S)`), '');
  });
  return bare.every((line, place) => line !== lines[place]) ? bare : lines;
}

/** A question as its fields hold it: options and knowledge points one per line. */
export interface QuestionForm {
  type: ExamQuestionType;
  points: number | null;
  question: string;
  options: string;
  answer: string;
  analysis: string;
  knowledgePoints: string;
}

export const emptyWizardQuestion = (type: ExamQuestionType = 'short'): QuestionForm => ({
  type,
  points: 10,
  question: '',
  options: '',
  answer: '',
  analysis: '',
  knowledgePoints: '',
});

export const questionEditState = (question: ExamQuestion): QuestionForm => ({
  type: question.type ?? 'short',
  points: numberIn(question.points),
  question: question.question ?? '',
  options: (question.options ?? []).join('\n'),
  answer: question.answer ?? '',
  analysis: question.analysis ?? '',
  knowledgePoints: (question.knowledge_points ?? []).join('\n'),
});

export const questionEditPayload = (form: QuestionForm): Omit<ExamQuestion, 'id'> => ({
  type: form.type,
  question: form.question.trim(),
  options: optionsIn(form.options),
  answer: form.answer.trim(),
  analysis: form.analysis.trim(),
  points: numberIn(form.points),
  knowledge_points: splitLines(form.knowledgePoints),
});

/** Only what was corrected: a colleague may have put right the rest since the form was opened. */
export const questionChanges = (before: QuestionForm, after: QuestionForm): Partial<ExamQuestion> =>
  changesIn(questionEditPayload(after), questionEditPayload(before));

/** A new question is worth something. */
export const wizardQuestionPayload = (form: QuestionForm): Omit<ExamQuestion, 'id'> => ({
  ...questionEditPayload(form),
  points: numberIn(form.points) || 10,
});

export interface WizardForm {
  title: string;
  description: string;
  duration: number | null;
  classroom: string;
  questions: Omit<ExamQuestion, 'id'>[];
}

export const createExamPayload = (form: WizardForm): ExamForm => ({
  title: form.title.trim(),
  description: form.description.trim(),
  duration_minutes: numberIn(form.duration),
  ...(form.classroom && { classroom_id: form.classroom }),
  questions: form.questions,
});

/** Asked for at least one type: without any other, short answers. */
export function toggleQuestionType(
  types: ExamQuestionType[],
  type: ExamQuestionType,
): ExamQuestionType[] {
  const next = types.includes(type) ? types.filter((known) => known !== type) : [...types, type];
  return next.length ? next : ['short'];
}

export interface GeneratorForm {
  title: string;
  description: string;
  source: ExamGeneration['source_type'];
  wrongbook: string;
  knowledge: string;
  text: string;
  count: number | null;
  difficulty: ExamGeneration['difficulty'];
  types: ExamQuestionType[];
}

/** A paper that is generated starts as a draft, whatever its settings will be. */
export const generateExamPayload = (
  form: GeneratorForm,
  minutes: number | null,
  settings: Pick<PublishForm, 'showAnswer' | 'allowLate'>,
  policy: ExamSecurityPolicy,
): ExamGeneration => ({
  title: form.title.trim(),
  description: form.description.trim(),
  duration_minutes: numberIn(minutes) || 60,
  source_type: form.source,
  ...(form.source === 'wrongbook' && form.wrongbook && { wrongbook_id: form.wrongbook }),
  ...(form.source === 'knowledge' && form.knowledge && { knowledge_id: form.knowledge }),
  ...(form.source === 'text' && { source_text: form.text }),
  question_count: numberIn(form.count),
  question_types: form.types,
  difficulty: form.difficulty,
  publish: false,
  starts_at: null,
  ends_at: null,
  show_answer_after_submit: settings.showAnswer,
  allow_late_submit: settings.allowLate,
  security_policy: policy,
});

export interface PublishForm {
  classroom: string;
  /** As fields for date and time hold them. */
  startsAt: string;
  endsAt: string;
  duration: number | null;
  showAnswer: boolean;
  allowLate: boolean;
}

export function publishFormState(exam: Exam | null | undefined, classroom = ''): PublishForm {
  const settings = exam?.settings ?? {};
  return {
    classroom: exam?.classroom_id || classroom,
    startsAt: toDateTimeLocal(settings.starts_at),
    endsAt: toDateTimeLocal(settings.ends_at),
    // A class that has no limit must not get one by the way.
    duration:
      exam?.duration_minutes ||
      settings.duration_minutes ||
      (exam?.status === 'published' ? null : 60),
    showAnswer: settings.show_answer_after_submit !== false,
    allowLate: Boolean(settings.allow_late_submit),
  };
}

export const publishPayload = (
  form: PublishForm,
  security_policy: ExamSecurityPolicy,
): ExamSettings => ({
  starts_at: toUnixSeconds(form.startsAt),
  ends_at: toUnixSeconds(form.endsAt),
  duration_minutes: numberIn(form.duration),
  show_answer_after_submit: form.showAnswer,
  allow_late_submit: form.allowLate,
  security_policy,
});

/** A policy as its switches hold it; an empty limit is none. */
export const securityPolicyPayload = (form: SecurityPolicy): SecurityPolicy => ({
  ...form,
  max_warning_events: numberIn(form.max_warning_events),
});
