import type {
  ExamAttempt,
  ExamProctorEvent,
  ExamQuestion,
  ExamResultItem,
  ExamSecurityPolicy,
} from '#api/learning/exams.ts';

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

/** The question as lists show it. */
export const questionTitle = ({ question, text, stem, id }: ExamQuestion): string =>
  question || text || stem || id;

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
