import type { Context } from 'hono';
import { now, refuse, type Visit } from '../base/http.ts';
import { permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ExamMark } from '../records.ts';
import { fullMarksOf, inOrder, isPending, totalOf } from '../school/classwork.ts';
import { handInLatePapers } from './examAttempts.ts';
import {
  isInClass,
  marksShownAt,
  mayManageExam,
  maySeeExam,
  showsAnswers,
  showsMarks,
} from './exams.ts';

/** The exam that an address names, for those who may do something there, and their papers in it. */
export function examDoors(platform: Platform) {
  const { classrooms, examAttempts, exams: papers } = platform;

  /** Whoever has a paper in an exam that was withdrawn reads why it isn't there. */
  const seen = (c: Context<Visit>) => {
    const exam = papers.get(c.req.param('exam') ?? '');
    if (exam?.status === 'draft' && !manages(c, exam) && ownAttempts(c, exam).length) {
      refuse(
        c,
        410,
        `老师下架了“${exam.title}”。你的作答还在，再次发布后可以接着做或查看。`,
        `Your teacher has withdrawn "${exam.title}". Your answers are kept: go on or look at them once it is published again.`,
      );
    }
    return permitted(
      c,
      papers,
      (person, known) => maySeeExam(platform, person, known),
      c.req.param('exam'),
    );
  };
  const managed = (c: Context<Visit>) =>
    permitted(
      c,
      papers,
      (person, exam) => mayManageExam(platform, person, exam),
      c.req.param('exam'),
    );
  const manages = (c: Context<Visit>, exam: Exam) => mayManageExam(platform, c.var.person, exam);
  const ownAttempts = (c: Context<Visit>, exam: Exam) =>
    inOrder(examAttempts.all({ exam_id: exam.id, user_id: c.var.person.id }));
  /** What was saved of papers whose time is up counts before anybody reads them. */
  const closed = (exam: Exam, which: Partial<ExamAttempt> = {}) => {
    handInLatePapers(platform, { exam_id: exam.id, ...which });
    return exam;
  };

  /** Why somebody can't begin an exam now, if they can't. Who has left the class only reads what they have written. */
  function whyNoStart(c: Context<Visit>, exam: Exam, own: ExamAttempt[]) {
    const { starts_at, ends_at } = exam.settings;
    if (Number(starts_at) > now()) return 'not_begun';
    const isArchived = classrooms.get(exam.classroom_id ?? '')?.archived;
    const isOver = isArchived || (Number(ends_at) && Number(ends_at) <= now());
    if (isOver || !isInClass(platform, c.var.person, exam)) return 'closed';
    return showsAnswers(exam) && own.length ? 'answers_known' : undefined;
  }

  return { seen, managed, manages, ownAttempts, closed, whyNoStart };
}

/** What is only guessed so far is for the teacher. */
export const describedMark = (
  { reviewed_by: _teacher, is_confirmed: _rule, by_hand: _given, ...mark }: ExamMark,
  isTeacher: boolean,
) => {
  const { score: _guess, comment: _reason, ...waiting } = mark;
  return isPending(mark) && !isTeacher ? waiting : mark;
};

/** Countdowns run on this time, whatever the clock of a school computer says. */
export function describedAttempt(exam: Exam, attempt: ExamAttempt, isTeacher = false) {
  const { marks, is_trial, written_at: _times, holds_mistakes: _held, ...shown } = attempt;
  const hasMarks = isTeacher || is_trial || showsMarks(exam, attempt);
  const marks_at = marksShownAt(exam, attempt);
  return {
    ...shown,
    server_time: Date.now() / 1000,
    // Pages that are older read the questions again.
    exam_updated_at: exam.updated_at,
    ...(attempt.status === 'submitted' && {
      score: totalOf(marks),
      max_score: fullMarksOf(marks),
      pending_count: marks.filter(isPending).length,
      ...(hasMarks
        ? { result: { items: marks.map((mark) => describedMark(mark, isTeacher)) } }
        : Number.isFinite(marks_at) && { marks_at }),
    }),
  };
}
