import { isDeepStrictEqual } from 'node:util';
import { type Json, now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ExamMark, ExamQuestion, Mistake, Person } from '../records.ts';
import { isPending, notify } from '../school/classwork.ts';
import {
  endOf,
  inTenths,
  isLate,
  markPaper,
  mistakeFrom,
  mistakesIn,
  scoreGiven,
  showsMarks,
} from './exams.ts';
import { collectMistakes, questionKey } from './mistakes.ts';

/** Marks a paper as it stands. What went wrong is filed, now or once its marks are shown. */
export function handIn(
  platform: Platform,
  exam: Exam,
  { id, answers, marks, is_trial }: ExamAttempt,
  how: Pick<ExamAttempt, 'submitted_at' | 'submitted_by'> = { submitted_at: now() },
) {
  const paper = platform.examAttempts.change(id, {
    status: 'submitted',
    marks: markPaper(exam, answers, marks),
    holds_mistakes: !is_trial,
    ...how,
  });
  return fileHeldMistakes(platform, exam, paper);
}

export function fileHeldMistakes(platform: Platform, exam: Exam, paper: ExamAttempt) {
  const { examAttempts, people } = platform;
  const person = people.get(paper.user_id);
  if (!paper.holds_mistakes || !showsMarks(exam, paper) || !person) return paper;
  collectMistakes(platform, person, mistakesIn(exam, paper), Number(paper.submitted_at));
  return examAttempts.change(paper.id, { holds_mistakes: false });
}

/**
 * Marks that were hidden until an exam's end come out while nobody looks at it: then its mistakes are in the notebook, and
 * whoever was marked by a teacher is told. Papers that the service has handed in wait until somebody reads them, since
 * they may still go on.
 */
export function openMarks(platform: Platform, { id: user_id }: Person) {
  const { examAttempts, exams, store } = platform;
  for (const paper of examAttempts.all({ user_id, holds_mistakes: true })) {
    const exam = exams.get(paper.exam_id);
    const isOpen = exam?.status === 'published' && showsMarks(exam, paper);
    if (!isOpen || paper.submitted_by === 'service') continue;
    const wasReviewed = paper.marks.some(({ review_status }) => review_status === 'reviewed');
    store.together(() => {
      fileHeldMistakes(platform, exam, paper);
      if (wasReviewed) tellMarked(platform, exam, paper);
    });
  }
}

/** Hands in what was saved of the papers whose time is up, whether or not their pages are awake. */
export function handInLatePapers(platform: Platform, which: Partial<ExamAttempt> = {}) {
  const { examAttempts, exams, store } = platform;
  const running = examAttempts.all({ ...which, status: 'in_progress' });
  const known = new Map(running.map(({ exam_id }) => [exam_id, exams.get(exam_id)]));
  const late = running.filter((attempt) => {
    const exam = known.get(attempt.exam_id);
    return exam && !attempt.is_trial && isLate(exam, attempt);
  });
  if (!late.length) return;
  store.together(() => {
    for (const attempt of late) {
      const exam = known.get(attempt.exam_id)!;
      const submitted_at = Math.floor(endOf(exam, attempt));
      handIn(platform, exam, attempt, { submitted_at, submitted_by: 'service' });
    }
  });
}

/**
 * Where there is more time now, papers that nobody had handed in go on, with what came too late for them. Whoever has
 * seen the marks of theirs is done.
 */
export function reopenPapers({ examAttempts }: Platform, exam: Exam) {
  const all = examAttempts.all({ exam_id: exam.id });
  for (const attempt of all) {
    const { id, user_id, started_at, answers, late_answers, holds_mistakes } = attempt;
    const isLast = !all.some((other) => other.user_id === user_id && other.started_at > started_at);
    const mayGoOn = attempt.submitted_by && holds_mistakes && isLast;
    if (!mayGoOn || isLate(exam, attempt)) continue;
    examAttempts.change(id, {
      status: 'in_progress',
      answers: { ...answers, ...late_answers },
      late_answers: undefined,
      submitted_at: null,
      submitted_by: undefined,
      holds_mistakes: undefined,
    });
  }
}

/** A choice by the text that its option has now. */
export const currentOption = ({ options, renamed_options = {} }: ExamQuestion, text: string) =>
  options.includes(text) ? text : (renamed_options[text] ?? text);

/** An option whose text is gone is the one that stands in its place, unless that has only moved there. */
export function withRenamedOptions(before: ExamQuestion, after: ExamQuestion): ExamQuestion {
  const renamed = new Map(
    before.options.flatMap((text, place) => {
      const next = after.options[place];
      const isRenamed = next && !after.options.includes(text) && !before.options.includes(next);
      return isRenamed ? [[text, next] as const] : [];
    }),
  );
  if (!renamed.size) return after;
  const earlier = Object.entries(before.renamed_options ?? {}).map(
    ([text, next]) => [text, renamed.get(next) ?? next] as const,
  );
  const renamed_options = Object.fromEntries([...earlier, ...renamed]);
  const answer = renamed.get(after.answer) ?? after.answer;
  return { ...after, answer, renamed_options };
}

const KEY = ['type', 'options', 'answer'] as const;
const MARKED_BY = [...KEY, 'points'] as const;
const TAUGHT_BY = ['question', 'analysis', 'knowledge_points'] as const;

/** Takes the questions as they are now, and marks again what was marked by what they were. */
export function correctQuestions(platform: Platform, exam: Exam, questions: ExamQuestion[]): Exam {
  const { examAttempts, exams, store } = platform;
  const changedIn = (fields: readonly (keyof ExamQuestion)[]) =>
    questions.filter((question) => {
      const before = exam.questions.find(({ id }) => id === question.id);
      return before && fields.some((field) => !isDeepStrictEqual(before[field], question[field]));
    });
  const changed = changedIn(MARKED_BY);
  const rekeyed = new Set(changedIn(KEY).map(({ id }) => id));
  const isRead = changed.length > 0 || changedIn(TAUGHT_BY).length > 0;
  return store.together(() => {
    const corrected = exams.change(exam.id, { questions, updated_at: now() });
    for (const attempt of isRead ? examAttempts.all({ exam_id: exam.id }) : []) {
      const answers = { ...attempt.answers };
      for (const question of changed) {
        if (question.id in answers) {
          answers[question.id] = currentOption(question, answers[question.id]);
        }
      }
      const known = attempt.marks.map((mark) => ({
        ...mark,
        answer: answers[mark.question_id] ?? mark.answer,
      }));
      const lasting = known.filter((mark) => !mark.is_confirmed || !rekeyed.has(mark.question_id));
      const again = markPaper({ ...corrected, questions: changed }, answers, lasting);
      const marks = known.map(
        (mark) => again.find(({ question_id }) => question_id === mark.question_id) ?? mark,
      );
      changeMarks(platform, corrected, { ...attempt, answers }, marks, exam);
    }
    return corrected;
  });
}

/** A mistake with what has changed where it is from. What the student has written there stays. */
function renewedData(data: Json, before: Json, after: Json): Json {
  const changed = Object.keys({ ...before, ...after }).filter(
    (field) =>
      field !== 'type' &&
      !isDeepStrictEqual(before[field], after[field]) &&
      isDeepStrictEqual(before[field], data[field]),
  );
  return { ...data, ...Object.fromEntries(changed.map((field) => [field, after[field]])) };
}

/** New marks of a paper. The notebook follows, where its mistakes have been filed. */
export function changeMarks(
  platform: Platform,
  exam: Exam,
  attempt: ExamAttempt,
  marks: ExamMark[],
  /** The exam before its questions were changed. */
  earlier = exam,
) {
  const { examAttempts, mistakes, people } = platform;
  const { id, answers, is_trial, status, holds_mistakes, user_id } = attempt;
  const before = mistakesIn(exam, attempt);
  const paper = examAttempts.change(id, { answers, marks });
  const person = people.get(user_id);
  if (is_trial || status !== 'submitted' || holds_mistakes || !person) return;

  const wrong = mistakesIn(exam, paper);
  const isIn = (list: typeof wrong, question: unknown) =>
    list.some(({ meta }) => meta?.question_id === question);
  for (const mistake of mistakes.all({ 'meta.attempt_id': id } as Partial<Mistake>)) {
    const mark = marks.find(({ question_id }) => question_id === mistake.meta.question_id);
    const known = mark && mistakeFrom(exam, id, mark);
    if (!known) continue;
    const markBefore = attempt.marks.find(({ question_id }) => question_id === mark.question_id);
    const knownBefore = markBefore && mistakeFrom(earlier, id, markBefore);
    const { review, feedback, created_at, updated_at } = mistake;
    const isUntouched = !review && !feedback.length && updated_at === created_at;
    if (isUntouched && !isIn(wrong, mark.question_id)) mistakes.delete(mistake.id);
    else {
      const data = renewedData(mistake.data, knownBefore?.data ?? {}, known.data);
      if (!isDeepStrictEqual(data, mistake.data))
        mistakes.change(mistake.id, { data, known_by: questionKey(data) });
    }
  }
  const added = wrong.filter(({ meta }) => !isIn(before, meta?.question_id));
  collectMistakes(platform, person, added, Number(paper.submitted_at));
}

/** Earlier releases gave 3.3 of 3.33 points for a right answer, and took it for a mistake. */
export function renewFullMarks(platform: Platform) {
  const { examAttempts, exams, store } = platform;
  const isCut = ({ score, max_score, by_hand }: ExamMark) =>
    !by_hand && score !== scoreGiven(score, max_score);
  /** Asked at each start: it must not read thousands of papers. */
  const hasCut = ({ id: exam_id, questions }: Exam) =>
    [...new Set(questions.map(({ points }) => points))].some((points) => {
      const cut = `"score":${inTenths(points)},"max_score":${points},`;
      return points !== inTenths(points) && examAttempts.mentions(cut, { exam_id });
    });
  store.together(() => {
    for (const exam of exams.all()) {
      if (!hasCut(exam)) continue;
      for (const attempt of examAttempts.all({ exam_id: exam.id })) {
        if (!attempt.marks.some(isCut)) continue;
        const marks = attempt.marks.map((mark) =>
          isCut(mark) ? { ...mark, score: mark.max_score } : mark,
        );
        changeMarks(platform, exam, attempt, marks);
      }
    }
  });
}

/** Once nothing waits for a teacher any more. Each paper has one notice, which is new with each new mark. */
export function tellMarked(platform: Platform, exam: Exam, attempt: ExamAttempt) {
  const { id, is_trial, marks, status, user_id } = attempt;
  if (is_trial || status !== 'submitted' || marks.some(isPending)) return;
  notify(platform, [user_id], {
    id: `marked-${id}`,
    source: 'engagement',
    category: 'marked',
    // Whoever reads it gets a sentence in their own language.
    title: '',
    text: '',
    link: `/exam?exam=${exam.id}`,
    exam_id: exam.id,
  });
}
