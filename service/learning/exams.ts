import { languageOf } from '../answers/demo/topics.ts';
import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ExamMark, ExamQuestion, Person } from '../records.ts';
import { mayManage, roleIn } from '../school/classrooms.ts';
import { isPending } from '../school/classwork.ts';
import { markAnswer, REASONS, truthOf } from './marking.ts';
import type { FiledMistake } from './mistakes.ts';
import { TRUTHS } from './questionsInText.ts';

/** Seconds after the end: what was on its way when the time was up still counts. */
const GRACE = 30;

/** Who makes papers. Whoever teaches the class they are for publishes and marks them. */
export const mayAuthor = (platform: Platform, person: Person) =>
  person.role === 'admin' ||
  placesOf(platform, person.id).some(({ role, class_id }) => role === 'principal' && !class_id);

const classroomOf = ({ classrooms }: Platform, { classroom_id }: Exam) =>
  (classroom_id && classrooms.get(classroom_id)) || null;

export function mayManageExam(platform: Platform, person: Person, exam: Exam) {
  const room = classroomOf(platform, exam);
  if (person.role === 'admin') return true;
  return room ? mayManage(platform, person, room) : exam.owner === person.id;
}

/** The class sees what is published to it, and whoever has sat it still does when they have left. */
export const maySeeExam = (platform: Platform, person: Person, exam: Exam) =>
  mayManageExam(platform, person, exam) ||
  (exam.status === 'published' &&
    (isInClass(platform, person, exam) ||
      !!platform.examAttempts.find({ exam_id: exam.id, user_id: person.id })));

export function isInClass(platform: Platform, person: Person, exam: Exam) {
  const room = classroomOf(platform, exam);
  return !!room && roleIn(platform, person, room) !== null;
}

/** All that a person may see. Exams of one class that stand alike are asked about once. */
export function examsFor(platform: Platform, person: Person): Exam[] {
  const known = new Map<string, boolean>();
  const sat = new Set(
    platform.examAttempts.all({ user_id: person.id }).map(({ exam_id }) => exam_id),
  );
  return platform.exams.all().filter((exam) => {
    const isOwn = exam.owner === person.id;
    const kind = [exam.classroom_id, exam.status, isOwn, sat.has(exam.id)].join();
    const maySee = known.get(kind) ?? maySeeExam(platform, person, exam);
    known.set(kind, maySee);
    return maySee;
  });
}

/** When the time of an attempt is up, in Unix seconds. */
export function endOf({ duration_minutes, settings }: Exam, { started_at }: ExamAttempt) {
  const minutes = Number(duration_minutes) || Number(settings.duration_minutes) || 0;
  return Math.min(
    Number(settings.ends_at) || Infinity,
    minutes > 0 ? started_at + minutes * 60 : Infinity,
  );
}

export const isLate = (exam: Exam, attempt: ExamAttempt, at = Date.now() / 1000) =>
  !exam.settings.allow_late_submit && at > endOf(exam, attempt) + GRACE;

export const showsAnswers = ({ settings }: Exam) => settings.show_answer_after_submit === true;

/** For so long, whoever slept through the end may still be given more time, and learns nothing of the answers. */
const RECALL = 86_400;

/**
 * Hidden answers could be found by handing in again, so the marks of single questions are hidden too until the exam
 * has ended; without an end, for good.
 */
function marksOpenAt(exam: Exam) {
  const end = Number(exam.settings.ends_at);
  if (showsAnswers(exam)) return 0;
  return end > 0 ? end + GRACE : Infinity;
}
export const hasOpenMarks = (exam: Exam) => Date.now() / 1000 > marksOpenAt(exam);

/** From when on somebody sees the marks of single questions in their paper, in Unix seconds. */
export const marksShownAt = (exam: Exam, { submitted_at, submitted_by }: ExamAttempt) =>
  Math.max(marksOpenAt(exam), submitted_by === 'service' ? Number(submitted_at) + RECALL : 0);
export const showsMarks = (exam: Exam, attempt: ExamAttempt) =>
  Date.now() / 1000 > marksShownAt(exam, attempt);

/** What students choose from. Whether a sentence is true is no question for a text field, unless they are to put it right. */
export function offeredOptions({ type, question, options, answer }: ExamQuestion) {
  const isJudged = type === 'true_false' && (!answer || truthOf(answer) !== undefined);
  return options.length || !isJudged ? options : TRUTHS[languageOf(question)];
}

/**
 * Marks all answers. What a teacher has marked by hand keeps its share of the points. Whoever answered in words and was
 * not word for word right waits for a teacher.
 */
export const markPaper = (
  { questions }: Exam,
  answers: Record<string, string>,
  known: ExamMark[] = [],
): ExamMark[] =>
  questions.map((question) => {
    const given = answers[question.id] ?? '';
    const mark = known.find(({ question_id }) => question_id === question.id);
    if (mark?.review_status !== 'reviewed' || mark.answer !== given) {
      return markQuestion(question, given);
    }
    const { points } = question;
    const { score, of } = mark.by_hand ?? { score: mark.score, of: mark.max_score };
    // Whoever marked it while it was worth nothing has given no share of anything.
    if (!of && points) return markQuestion(question, given);
    return {
      ...mark,
      by_hand: { score, of },
      max_score: points,
      score: of === points ? score : scoreFor(score / of, points),
    };
  });

export const inTenths = (points: number) => Math.round(points * 10) / 10;

/** In tenths, but who has all of it has all 3.33 points. */
const scoreFor = (share: number, points: number) =>
  share === 1 ? points : Math.min(points, inTenths(share * points));

/** Teachers read "3.3 / 3.3": whoever gives 3.3 of 3.33 points gives all of them. */
export const scoreGiven = (score: number, points: number) =>
  score === inTenths(points) ? points : score;

function markQuestion(
  { id, type = 'short', question, options, answer, points }: ExamQuestion,
  given: string,
): ExamMark {
  const { share, comment, pending } = markAnswer({ question, options, answer, given });
  const isOpen = type === 'short' && !options.length && share < 1 && given.trim() !== '';
  return {
    question_id: id,
    answer: given,
    score: scoreFor(share, points),
    max_score: points,
    comment,
    ...((pending || isOpen) && { review_status: 'pending_review' }),
  };
}

const isWrong = (mark: ExamMark) => !isPending(mark) && mark.score < mark.max_score;

/** What went wrong in a paper, for the notebook. */
export const mistakesIn = (exam: Exam, { id, marks }: ExamAttempt): FiledMistake[] =>
  marks.filter(isWrong).flatMap((mark) => mistakeFrom(exam, id, mark) ?? []);

/** An answer as the notebook has it. Hidden answers stay hidden there too. */
export function mistakeFrom(
  exam: Exam,
  attempt_id: string,
  { question_id, answer: student_answer, comment }: ExamMark,
): FiledMistake | undefined {
  const question = exam.questions.find(({ id }) => id === question_id);
  if (!question) return;
  const { type, question: text, options, answer, analysis, knowledge_points } = question;
  const known = showsAnswers(exam) ? { correct_answer: answer, analysis } : {};
  const mistake_reason = Object.values(REASONS).includes(comment) ? '' : comment;
  return {
    data: {
      type,
      question: text,
      options,
      knowledge_points,
      student_answer,
      ...known,
      ...(mistake_reason && { mistake_reason }),
    },
    meta: { source: 'exam', exam_id: exam.id, attempt_id, question_id },
  };
}

/** Answers that somebody has given, apart from those who tried the exam out. */
export const isAnswered = ({ examAttempts }: Platform, exam: Exam, question: ExamQuestion) =>
  examAttempts
    .all({ exam_id: exam.id })
    .some(({ is_trial, answers }) => !is_trial && answers[question.id]?.trim());
