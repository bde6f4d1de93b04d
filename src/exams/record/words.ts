import type { ExamAttempt, ExamQuestion } from '#api/learning/exams.ts';
import { textKeys } from '#base/textKey.ts';
import type { Verdict } from '#exams/record/rules.ts';
import { formatExamTime } from '#exams/record/times.ts';
import type { Translator } from '#locales/translator.ts';

type Translate = Translator['t'];

/** Whole scores stand without decimals. */
export function formatScore(value: unknown, fallback = '-'): string {
  const score = value === undefined ? NaN : Number(value);
  if (!Number.isFinite(score)) return fallback;
  return Number.isInteger(score) ? String(score) : score.toFixed(1);
}

const STATUS_WORDS: string[] = textKeys([
  'Draft',
  'Published',
  'In Progress',
  'Submitted',
  'Marked',
  'Not Started',
  'Pending Review',
  'Reviewed',
  'Ignored',
]);

/** in_progress reads as "In Progress". A word that no catalog knows stays as it is. */
export function localizedStatus(status: string | undefined, t: Translate): string {
  if (!status) return t('Unknown');
  const words = status.replace(/[_-]+/g, ' ').replace(/\b\w/g, (letter) => letter.toUpperCase());
  return STATUS_WORDS.includes(words) ? t(words) : words;
}

const QUESTION_TYPES: Record<string, string> = textKeys({
  choice: 'Multiple choice',
  true_false: 'True or false',
  blank: 'Fill in the blank',
  short: 'Short answer',
});
export function questionTypeMeta(type: string | undefined, t: Translate) {
  const label = t(QUESTION_TYPES[type ?? 'short'] ?? QUESTION_TYPES.short);
  return { icon: label, label };
}

const TYPE_COUNTS = textKeys({
  choice: '{{count}} multiple choice',
  true_false: '{{count}} true or false',
  blank: '{{count}} fill in the blank',
  short: '{{count}} short answer',
});
/** What a paper consists of: how many questions of each type. */
export const questionCounts = (questions: ExamQuestion[], t: Translate): string[] =>
  Object.entries(TYPE_COUNTS).flatMap(([type, text]) => {
    const count = questions.filter((question) => (question.type ?? 'short') === type).length;
    return count ? [t(text, { count })] : [];
  });

const VERDICTS: Record<Verdict, string> = textKeys({
  right: 'Correct',
  partial: 'Partly correct',
  wrong: 'Incorrect',
  missing: 'Exam review - Not answered',
  waiting: 'Waits for the teacher',
});
export const verdictLabel = (verdict: Verdict, t: Translate) => t(VERDICTS[verdict]);

const START_REFUSALS: Record<string, string> = textKeys({
  not_begun: 'The exam begins at {{time}}.',
  closed: 'This exam is over.',
  answers_known: 'You have submitted this exam, so you cannot take it again.',
});
export const startRefusalText = (refusal: string, time: string, t: Translate) =>
  t(START_REFUSALS[refusal] ?? START_REFUSALS.closed, { time });

/** Why a paper shows its total only, and until when. */
export function hiddenMarksTexts(
  { submitted_by, marks_at }: ExamAttempt,
  language: string,
  t: Translate,
): string[] {
  if (!marks_at) return [t('The marks of single questions stay hidden in this exam.')];
  const time = formatExamTime(marks_at, language);
  const shown = t('The marks of single questions are shown from {{time}} on.', { time });
  if (submitted_by !== 'service') return [shown];
  return [
    t('The time was up, and your saved answers were submitted.'),
    shown,
    t('Until then, your teacher can still give you more time.'),
  ];
}

/** The service gives its reasons as fixed Chinese sentences. */
const EXAM_REVIEW_REASON_KEYS: Record<string, string> = textKeys({
  未作答: 'Exam review - Not answered',
  答案匹配: 'Exam review - Answer matched',
  选项不匹配: 'Exam review - Option mismatched',
  '多选题部分匹配，建议教师复核': 'Exam review - Multiple choice partial match',
  '答案部分匹配，建议教师复核': 'Exam review - Answer partial match',
  答案不匹配: 'Exam review - Answer mismatched',
  '无标准答案，已给出待复核分': 'Exam review - No reference answer',
  未标注知识点: 'Exam review - Unlabeled knowledge point',
  '建议安排一次讲评或补救练习，重点覆盖低分题和未作答题。':
    'Exam review - Review session recommendation',
});
export const examReviewReasonKey = (text: unknown): string | null =>
  EXAM_REVIEW_REASON_KEYS[typeof text === 'string' ? text.trim() : ''] ?? null;

/** The same as a text to show; what isn't one of the service's reasons stays as it is. */
export function reviewReason(text: string | undefined, t: Translate): string {
  const key = examReviewReasonKey(text);
  return key ? t(key) : (text ?? '');
}

const EVENT_TYPES: Record<string, string> = textKeys({
  tab_hidden: 'Left the exam page',
  window_blur: 'Switched to another window',
  copy: 'Tried to copy',
  paste: 'Tried to paste',
  fullscreen_exit: 'Left full screen',
  autosave_failed: 'Autosave failed',
  late_submit_attempt: 'Tried to submit late',
});
export const proctorEventLabel = (type: string, t: Translate) =>
  EVENT_TYPES[type] ? t(EVENT_TYPES[type]) : type;

const RISKS: Record<string, string> = textKeys({
  high: 'High risk',
  medium: 'Medium risk',
  low: 'Low risk',
  warning: 'Warning',
  info: 'Notice',
});
export const riskLabel = (level: string | undefined, t: Translate) =>
  level && RISKS[level] ? t(RISKS[level]) : (level ?? '');
