import type {
  ExamAttempt,
  ExamDetail,
  ExamProctorEvent,
  ExamQuestion,
  ExamResultItem,
  ExamSecurityPolicy,
} from '#api/learning/exams.ts';
import type { StatusTone } from '#components/common/tones.ts';

export type SecurityPolicy = Required<ExamSecurityPolicy>;

/** What a policy doesn't say is on, apart from the full screen. */
export function normalizeSecurityPolicy(policy: ExamSecurityPolicy = {}): SecurityPolicy {
  return {
    prevent_copy_paste: policy.prevent_copy_paste !== false,
    record_tab_hidden: policy.record_tab_hidden !== false,
    record_window_blur: policy.record_window_blur !== false,
    fullscreen_required: Boolean(policy.fullscreen_required),
    autosave_required: policy.autosave_required !== false,
    warn_before_submit: policy.warn_before_submit !== false,
    max_warning_events: policy.max_warning_events ?? 5,
  };
}

interface AnswerRule {
  attemptInProgress: boolean;
  /** A manager who has no attempt looks at the paper. */
  previewAnswers: boolean;
  canManage: boolean;
  latestSubmittedAttempt?: ExamAttempt;
  showAnswerAfterSubmit?: boolean;
}

export function canShowAnswerRule(rule: AnswerRule): boolean {
  if (rule.attemptInProgress) return false;
  if (rule.previewAnswers && rule.canManage) return true;
  return Boolean(rule.latestSubmittedAttempt) && rule.showAnswerAfterSubmit === true;
}

export const resultForQuestion = (
  attempt: ExamAttempt | undefined,
  questionId: string,
): ExamResultItem | undefined =>
  attempt?.result?.items?.find(({ question_id }) => question_id === questionId);

export const questionText = ({ question, text, stem }: ExamQuestion): string =>
  question || text || stem || '';

/** The question as lists show it. */
export const questionTitle = (question: ExamQuestion): string =>
  questionText(question) || question.id;

/** Why nobody can start now. Times count on this page too: whoever waits for the beginning needn't ask again. */
export function startRefusal(
  { exam, can_manage, start_refusal }: ExamDetail,
  now: number,
): string | undefined {
  const { starts_at, ends_at } = exam.settings ?? {};
  if (can_manage) return;
  if (starts_at && starts_at > now) return 'not_begun';
  if (ends_at && ends_at <= now) return 'closed';
  return start_refusal === 'not_begun' ? undefined : start_refusal;
}

export const fullMarks = (questions: ExamQuestion[]): number =>
  questions.reduce((sum, { points = 0 }) => sum + points, 0);

/** How an answer was marked, for its tone and its word. */
export type Verdict = 'waiting' | 'right' | 'partial' | 'wrong' | 'missing';

/** A missing answer is neither right nor wrong. */
export const VERDICT_STATUS: Record<Verdict, StatusTone> = {
  right: 'success',
  partial: 'warning',
  wrong: 'error',
  missing: 'disabled',
  waiting: 'processing',
};

export function verdictOf({ answer, score, max_score, review_status }: ExamResultItem): Verdict {
  if (review_status === 'pending_review') return 'waiting';
  if (Number(score) >= Number(max_score)) return 'right';
  if (Number(score) > 0) return 'partial';
  return isAnswered(answer) ? 'wrong' : 'missing';
}

export const isAnswered = (answer: unknown) => String(answer ?? '').trim() !== '';

const SEVERITIES: Record<string, ExamProctorEvent['severity']> = {
  fullscreen_exit: 'high',
  late_submit_attempt: 'high',
  tab_hidden: 'warning',
  window_blur: 'warning',
  copy: 'warning',
  paste: 'warning',
  autosave_failed: 'warning',
};
export const proctorSeverity = (type: string) => SEVERITIES[type] ?? 'info';
