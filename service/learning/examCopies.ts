import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamQuestion, Person } from '../records.ts';
import { correctQuestions } from './examAttempts.ts';
import { isAnswered, mayManageExam } from './exams.ts';

/**
 * The exam as a class gets it: itself, or a copy where another class has it or has sat it. What is published to a
 * class again is the same copy, with the questions of today.
 */
export function examForClass(
  platform: Platform,
  { id: owner }: Person,
  exam: Exam,
  classroom_id: string,
): Exam {
  const { examAttempts, exams } = platform;
  const isGiven = exam.status === 'published' && exam.classroom_id;
  const isSat = () => examAttempts.all({ exam_id: exam.id }).some(({ is_trial }) => !is_trial);
  if (exam.classroom_id === classroom_id || !(isGiven || isSat())) return exam;

  const { title, description, duration_minutes } = exam;
  const copy = exams.find({ copy_of: exam.id, classroom_id });
  if (copy) {
    const questions = newestQuestions(platform, exam, copy);
    return exams.change(correctQuestions(platform, copy, questions).id, { title, description });
  }
  const created_at = now();
  // The time of the first class may be over.
  const isOver = Number(exam.settings.ends_at) > 0 && Number(exam.settings.ends_at) <= created_at;
  return exams.put({
    id: randomUUID(),
    owner,
    title,
    description,
    status: 'draft',
    classroom_id,
    copy_of: exam.id,
    duration_minutes,
    settings: { ...exam.settings, ...(isOver && { starts_at: null, ends_at: null }) },
    questions: exam.questions,
    created_at,
    updated_at: created_at,
  });
}

/** Of each question what was written last, there or here. */
function newestQuestions(platform: Platform, { questions }: Exam, copy: Exam): ExamQuestion[] {
  const own = new Map(copy.questions.map((question) => [question.id, question]));
  const newest = questions.map((question) => {
    const known = own.get(question.id);
    own.delete(question.id);
    return known && (known.updated_at ?? 0) > (question.updated_at ?? 0) ? known : question;
  });
  const added = [...own.values()].filter(
    (question) =>
      (question.updated_at ?? 0) > copy.created_at || isAnswered(platform, copy, question),
  );
  return [...newest, ...added];
}

/**
 * Takes a question as it is now, here and in the person's other classes that still have it as it was. Gives the exams
 * of those classes.
 */
export function correctQuestion(
  platform: Platform,
  person: Person,
  exam: Exam,
  known: ExamQuestion,
  edited: ExamQuestion,
): Exam[] {
  const correct = (paper: Exam) =>
    correctQuestions(
      platform,
      paper,
      paper.questions.map((question) => (question.id === known.id ? edited : question)),
    );
  return platform.store.together(() => {
    const others = copiesOf(platform, exam).filter(
      (other) =>
        other.questions.some((question) => isDeepStrictEqual(question, known)) &&
        mayManageExam(platform, person, other),
    );
    correct(exam);
    return others.map(correct);
  });
}

/** What the exam was made from and what was made from it, for other classes. */
function copiesOf({ exams }: Platform, exam: Exam): Exam[] {
  const found = new Map([[exam.id, exam]]);
  for (const { id, copy_of } of found.values()) {
    const original = copy_of && exams.get(copy_of);
    for (const other of [...(original ? [original] : []), ...exams.all({ copy_of: id })]) {
      if (!found.has(other.id)) found.set(other.id, other);
    }
  }
  found.delete(exam.id);
  return [...found.values()];
}
