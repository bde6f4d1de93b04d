import { path, sessionClient } from '#api/request.ts';

// Times are Unix seconds.

const learning = sessionClient();

export type ExamQuestionType = 'choice' | 'true_false' | 'blank' | 'short';

export interface ExamSecurityPolicy {
  prevent_copy_paste?: boolean;
  record_tab_hidden?: boolean;
  record_window_blur?: boolean;
  fullscreen_required?: boolean;
  /** No submission while the last save of the answers has failed. */
  autosave_required?: boolean;
  warn_before_submit?: boolean;
  /** Zero sets no limit. */
  max_warning_events?: number;
}
export interface ExamSettings {
  starts_at?: number | null;
  ends_at?: number | null;
  duration_minutes?: number;
  show_answer_after_submit?: boolean;
  allow_late_submit?: boolean;
  security_policy?: ExamSecurityPolicy;
}
export interface Exam {
  id: string;
  title: string;
  description?: string;
  status?: string;
  classroom_id?: string;
  /** In lists only where other exams have the same title. */
  classroom_name?: string;
  duration_minutes?: number;
  settings?: ExamSettings;
  updated_at?: number;
}
export interface ExamQuestion {
  id: string;
  /** "short" when absent. */
  type?: ExamQuestionType;
  /** Markdown. */
  question?: string;
  options?: string[];
  answer?: string;
  analysis?: string;
  points?: number;
  knowledge_points?: string[];
  /** Some papers name the question so. */
  text?: string;
  stem?: string;
}
export interface ExamResultItem {
  question_id: string;
  answer?: string;
  score?: number;
  max_score?: number;
  comment?: string;
  /** Until a teacher has looked at it, the mark of a pending one means nothing. */
  review_status?: 'pending_review' | 'reviewed';
}
/** Answer texts by question id. */
export type ExamAnswers = Record<string, string>;

export interface ExamAttempt {
  id: string;
  status: 'in_progress' | 'submitted';
  user_id?: string;
  started_at?: number;
  answers?: ExamAnswers;
  /** What is sure of it so far. */
  score?: number;
  max_score?: number;
  /** Answers that wait for a teacher. */
  pending_count?: number;
  /** "page" or "service" when nobody handed it in before the time was up. */
  submitted_by?: string;
  /** Words that came once the paper was in. */
  late_answers?: ExamAnswers;
  /** A value above 1e12 is in milliseconds. */
  updated_at?: number;
  /** Without items, the marks of single questions are hidden. */
  result?: { items?: ExamResultItem[] };
  /** When they will be shown, if ever. */
  marks_at?: number;
  /** Now, as the service has it. */
  server_time?: number;
  /** When its exam was last changed: a question may have been corrected while somebody writes. */
  exam_updated_at?: number;
}
export interface ExamDetail {
  id?: string;
  exam: Exam;
  questions?: ExamQuestion[];
  attempts?: ExamAttempt[];
  security_policy?: ExamSecurityPolicy;
  can_manage?: boolean;
  /** Why this person can't begin an attempt now: "not_begun", "closed" or "answers_known". */
  start_refusal?: string;
  /** Now, as the service has it. */
  server_time?: number;
}
export interface ExamForm {
  title: string;
  description?: string;
  duration_minutes: number;
  classroom_id?: string;
  questions: Omit<ExamQuestion, 'id'>[];
}
export interface ExamGeneration extends Omit<ExamSettings, 'duration_minutes'> {
  title: string;
  description?: string;
  duration_minutes: number;
  source_type: 'wrongbook' | 'knowledge' | 'text';
  wrongbook_id?: string;
  knowledge_id?: string;
  source_text?: string;
  question_count: number;
  question_types: ExamQuestionType[];
  difficulty: 'mixed' | 'easy' | 'medium' | 'hard';
  publish?: boolean;
}
/** One thing that happened while somebody took an exam. */
export interface ExamProctorEvent {
  type: string;
  severity: 'high' | 'warning' | 'info';
  message: string;
  payload: { resolution?: ProctorResolution; [field: string]: unknown };
  occurred_at: number;
}
export interface ProctorResolution {
  status: 'reviewed' | 'ignored';
  comment?: string;
}
export type RecordedProctorEvent = ExamProctorEvent & {
  id: string;
  user_name?: string;
  created_at: number;
};
export interface ExamProctorReport {
  summary?: {
    event_count?: number;
    unresolved_warning_count?: number;
    high_risk_student_count?: number;
    event_counts?: { type: string; count: number }[];
  };
  events?: RecordedProctorEvent[];
}
export interface ExamQuestionStats {
  /** From 0. */
  position: number;
  type?: ExamQuestionType;
  question?: string;
  average_score?: number;
  correct_count?: number;
  partial_count?: number;
  incorrect_count?: number;
}
export interface ExamReport {
  summary?: {
    average_score?: number;
    highest_score?: number;
    lowest_score?: number;
    max_score?: number;
    submitted_count?: number;
  };
  weak_points?: { name: string; count: number }[];
  question_stats?: ExamQuestionStats[];
  recommendations?: string[];
}
export interface ExamClassReport {
  summary?: { average_score?: number; submitted_count?: number };
  review_summary?: { pending_count?: number };
  proctor?: ExamProctorReport;
  score_bands?: { name: string; count: number }[];
  question_stats?: ExamQuestionStats[];
  students?: {
    id: string;
    name?: string;
    email?: string;
    status?: string;
    score?: number | null;
    event_count?: number;
    risk_level?: string;
  }[];
  review_queue?: {
    answer_id: string;
    student_name?: string;
    status?: string;
    score?: number;
    max_score?: number;
    /** By whom: the teacher's name. */
    review?: { score: number; comment?: string; by?: string } | null;
    question?: string;
    answer?: string;
    reference_answer?: string;
    late_answer?: string;
    /** Names the mark as it was read. */
    version?: string;
  }[];
  snapshots?: { id: string; title?: string; created_at: number }[];
}

export const listExams = () => learning.get<Exam[]>(path`/learning/exams`);

export const createExam = (exam: ExamForm) => learning.postOnce<Exam>(path`/learning/exams`, exam);

export const generateExam = (request: ExamGeneration) =>
  learning.postAgain<Exam>(path`/learning/exams/generate`, request);

export const getExam = (examId: string) =>
  learning.get<ExamDetail>(path`/learning/exams/${examId}`);

export const updateExam = (examId: string, changes: Partial<Exam>) =>
  learning.patch<Exam>(path`/learning/exams/${examId}`, changes);

export const deleteExam = (examId: string) => learning.remove(path`/learning/exams/${examId}`);

/** Other classes that have the same question get it, too: `also_in` names them. */
export const updateExamQuestion = (
  examId: string,
  questionId: string,
  changes: Partial<ExamQuestion>,
) =>
  learning.patch<ExamQuestion & { also_in?: string[] }>(
    path`/learning/exams/${examId}/questions/${questionId}`,
    changes,
  );

/** The service keeps questions that somebody has answered. */
export const deleteExamQuestion = (examId: string, questionId: string) =>
  learning.remove(path`/learning/exams/${examId}/questions/${questionId}`);

export const addExamQuestionsFromWrongbook = (
  examId: string,
  request: { wrongbook_id: string; question_count: number },
) => learning.postAgain(path`/learning/exams/${examId}/questions/from-wrongbook`, request);

export const updateExamSecurityPolicy = (examId: string, policy: ExamSecurityPolicy) =>
  learning.patch<{ settings?: ExamSecurityPolicy }>(
    path`/learning/exams/${examId}/security-policy`,
    policy,
  );

/** Publishes to a class, with the exam's own settings unless others are given. */
export const publishExam = (examId: string, classroomId: string, options?: ExamSettings | null) =>
  options
    ? learning.post<Exam>(path`/learning/exams/${examId}/publish`, {
        classroom_id: classroomId,
        ...options,
      })
    : learning.post<Exam>(path`/learning/exams/${examId}/publish/${classroomId}`);

export const startExamAttempt = (examId: string) =>
  learning.post<ExamAttempt>(path`/learning/exams/${examId}/attempts`);

/**
 * Answers that were written on one page, and when, in seconds of the service's time. What other pages have
 * written stays, and of two texts for one question the newer one, in whichever order they arrive.
 */
export interface WrittenAnswers {
  answers: ExamAnswers;
  written_at?: Record<string, number>;
}

export const autosaveExamAttempt = (examId: string, attemptId: string, written: WrittenAnswers) =>
  learning.post<ExamAttempt>(
    path`/learning/exams/${examId}/attempts/${attemptId}/autosave`,
    written,
  );

export const createExamProctorEvents = (
  examId: string,
  attemptId: string,
  events: ExamProctorEvent[],
) =>
  learning.post(path`/learning/exams/${examId}/attempts/${attemptId}/proctor-events`, { events });

/** Handed in by itself before the time is really up, an attempt stays in progress. */
export const submitExamAttempt = (
  examId: string,
  attemptId: string,
  written: WrittenAnswers & { is_automatic?: boolean },
) =>
  learning.post<ExamAttempt>(path`/learning/exams/${examId}/attempts/${attemptId}/submit`, written);

export const saveExamWrongAnswersToWrongbook = (
  examId: string,
  attemptId: string,
  wrongbookId: string,
) =>
  learning.post<{ created_count?: number }>(
    path`/learning/exams/${examId}/attempts/${attemptId}/wrongbook`,
    { wrongbook_id: wrongbookId },
  );

export const getExamReport = (examId: string) =>
  learning.get<ExamReport>(path`/learning/exams/${examId}/report`);

export const getExamClassReport = (examId: string) =>
  learning.get<ExamClassReport>(path`/learning/exams/${examId}/class-report`);

export const createExamClassReportSnapshot = (
  examId: string,
  snapshot: { title?: string; type: 'class_report' },
) => learning.postAgain(path`/learning/exams/${examId}/class-report/snapshots`, snapshot);

export const getExamProctorReport = (examId: string) =>
  learning.get<ExamProctorReport>(path`/learning/exams/${examId}/proctor-report`);

export const resolveExamProctorEvent = (
  examId: string,
  eventId: string,
  resolution: ProctorResolution,
) => learning.patch(path`/learning/exams/${examId}/proctor-events/${eventId}`, resolution);

export const reviewExamAnswer = (
  examId: string,
  answerId: string,
  /** With the version that was read, a mark that a colleague has given meanwhile is refused with 409. */
  review: { score: number; comment?: string; version?: string },
) => learning.post(path`/learning/exams/${examId}/answers/${answerId}/review`, review);
