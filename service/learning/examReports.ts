/*
 * Works out what a teacher reads about an exam: how each question went, what was noticed while
 * students wrote, and which answers need a look. classReport joins the other parts and matches
 * papers, running attempts and events by user id. The figures are worked out from the stored
 * records on each call and not kept here, so they follow every change of a mark. Marks that are
 * still pending stay out of the figures for single questions.
 */
import { isRecord } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamMark, ProctorEvent } from '../records.ts';
import { studentsOf } from '../school/classrooms.ts';
import { countedPapers, isPending, percentOf, sumOf, totalOf } from '../school/classwork.ts';
import { isPoint } from '../school/mastery.ts';
import { fingerprint } from '../base/passwords.ts';

/**
 * Stands in as the weak point for questions without a usable knowledge point, so that their misses
 * still show up.
 */
const UNLABELLED = '未标注知识点';
const REVIEW_SESSION = '建议安排一次讲评或补救练习，重点覆盖低分题和未作答题。';
/** Below this share of the full marks a class should go through the paper again. */
const WELL_KNOWN = 0.85;
/**
 * Lower ends in per cent. They have to fall and end at 0, because classReport takes the entry
 * before as the upper end of each band.
 */
const BANDS = [90, 80, 70, 60, 0];

/**
 * Rounds to hundredths: 1, 2 and 2 give 1.67. An empty list gives undefined, not 0, so that "no
 * papers yet" can't be mistaken for a bad result.
 */
const mean = (numbers: number[]) =>
  numbers.length
    ? Math.round((numbers.reduce((sum, number) => sum + number, 0) / numbers.length) * 100) / 100
    : undefined;

/** How the questions went, over all papers. */
export function examReport(platform: Platform, exam: Exam) {
  const papers = countedPapers(platform, exam.id);
  const scores = papers.map(({ marks }) => totalOf(marks));
  const max_score = sumOf(exam.questions.map(({ points }) => points));
  const missed = new Map<string, number>();
  const question_stats = exam.questions.map(({ id, type = 'short', ...question }, position) => {
    // An answer that waits for a teacher is neither right nor wrong yet, so counting it would pull
    // the average down.
    const marks = papers.flatMap((paper) =>
      paper.marks.filter((mark) => mark.question_id === id && !isPending(mark)),
    );
    const right = marks.filter(({ score, max_score: full }) => score >= full).length;
    // A question worth 0 points already counts as right, since 0 >= 0. Without the check of full
    // it would count as wrong too and make partial_count negative.
    const wrong = marks.filter(({ score, max_score: full }) => score <= 0 && full > 0).length;
    const named = question.knowledge_points.filter(isPoint);
    const points = named.length ? named : [UNLABELLED];
    if (marks.length > right) {
      // The set keeps a point that a question names twice from counting double. With 10 marks, 6
      // of them right, each point gains 4; partly right answers are among those.
      for (const name of new Set(points)) {
        missed.set(name, (missed.get(name) ?? 0) + marks.length - right);
      }
    }
    return {
      position,
      type,
      question: question.question,
      average_score: mean(marks.map(({ score }) => score)),
      correct_count: right,
      partial_count: marks.length - right - wrong,
      incorrect_count: wrong,
    };
  });
  const average_score = mean(scores);
  // Without papers the highest and lowest scores are left out, as Math.max of nothing is
  // -Infinity. The session is recommended below 85% of the full marks: of 20 points, an average of
  // 16.9 brings it and 17 doesn't.
  return {
    summary: {
      average_score,
      ...(scores.length && {
        highest_score: Math.max(...scores),
        lowest_score: Math.min(...scores),
      }),
      max_score,
      submitted_count: papers.length,
    },
    weak_points: [...missed]
      .map(([name, count]) => ({ name, count }))
      .toSorted((one, other) => other.count - one.count)
      .slice(0, 12),
    question_stats,
    recommendations:
      average_score !== undefined && average_score < max_score * WELL_KNOWN ? [REVIEW_SESSION] : [],
  };
}

/**
 * Once a resolution is recorded in the payload, the event stays in the lists but no longer adds to
 * the risk.
 */
const isOpen = ({ severity, payload }: ProctorEvent) =>
  severity !== 'info' && !isRecord(payload.resolution);

/** One thing that weighs heavily, or several that don't. What a teacher has looked at counts no more. */
function riskOf(events: ProctorEvent[]) {
  // One open event of high severity is enough for "high", and so are five lesser ones. One to four
  // lesser ones give "medium".
  const open = events.filter(isOpen);
  if (open.some(({ severity }) => severity === 'high') || open.length > 4) return 'high';
  return open.length ? 'medium' : 'low';
}

/**
 * Lists events newest first and sums them up by type and by person. event_count and event_counts
 * include settled events and mere information; the warnings and the risk rest on open ones alone.
 */
export function proctorReport({ people, proctorEvents }: Platform, { id }: Exam) {
  const events = proctorEvents
    .all({ exam_id: id })
    .toSorted((one, other) => other.created_at - one.created_at);
  const byType = Map.groupBy(events, ({ type }) => type);
  const byPerson = Map.groupBy(events, ({ user_id }) => user_id);
  return {
    summary: {
      event_count: events.length,
      unresolved_warning_count: events.filter(isOpen).length,
      high_risk_student_count: [...byPerson.values()].filter((list) => riskOf(list) === 'high')
        .length,
      event_counts: [...byType]
        .map(([type, { length: count }]) => ({ type, count }))
        .toSorted((one, other) => other.count - one.count),
    },
    events: events.map((event) => ({ ...event, user_name: people.get(event.user_id)?.name ?? '' })),
  };
}

/** Changes with the mark, so that nobody marks over a colleague's head. */
export const versionOf = (mark: ExamMark) => fingerprint(JSON.stringify(mark));

/** Which answers a teacher looks at first. */
const ORDER = ['pending_review', 'marked', 'reviewed'];

/** Every answer that isn't fully right, or came too late, question by question. */
function answersToReview(platform: Platform, exam: Exam) {
  const nameOf = (id = '') => platform.people.get(id)?.name ?? '';
  return countedPapers(platform, exam.id)
    .flatMap(({ id, user_id, marks, late_answers = {} }) =>
      marks.flatMap((mark) => {
        const { question_id, answer, score, max_score, comment, review_status, reviewed_by } = mark;
        const position = exam.questions.findIndex((question) => question.id === question_id);
        // For a question that is no longer in the exam the position is -1, and at(-1) gives the
        // last question. The check of position below keeps the answer from being shown under that
        // one.
        const question = exam.questions.at(position);
        const late_answer = late_answers[question_id];
        // A blank answer leaves nothing to judge, so it is passed over like a right one, unless it
        // has a review status or a late answer.
        const isRight = score >= max_score || !answer.trim();
        if (!question || position < 0 || (isRight && !review_status && !late_answer)) return [];
        const review = { score, comment, by: nameOf(reviewed_by) };
        // Without a review status an answer is "marked", which puts it after those that wait and
        // before those already reviewed.
        return {
          answer_id: `${id}.${question_id}`,
          attempt_id: id,
          student_name: nameOf(user_id),
          position,
          status: review_status ?? 'marked',
          score,
          max_score,
          review: review_status === 'reviewed' ? review : null,
          question: question.question,
          answer,
          ...(late_answer && { late_answer }),
          reference_answer: question.answer,
          version: versionOf(mark),
        };
      }),
    )
    .toSorted(
      (one, other) =>
        ORDER.indexOf(one.status) - ORDER.indexOf(other.status) || one.position - other.position,
    );
}

/** What a teacher sees of the class that an exam is for. */
export function classReport(platform: Platform, exam: Exam) {
  const { classrooms, examAttempts, examSnapshots, people } = platform;
  const { summary, question_stats } = examReport(platform, exam);
  const papers = countedPapers(platform, exam.id);
  const proctor = proctorReport(platform, exam);
  const events = Map.groupBy(proctor.events, ({ user_id }) => user_id);
  const room = exam.classroom_id && classrooms.get(exam.classroom_id);
  const running = examAttempts
    .all({ exam_id: exam.id })
    .filter(({ is_trial, status }) => !is_trial && status === 'in_progress');
  // Starts with the class list and adds whoever has a paper or is writing without being on it,
  // such as somebody who has left. Without a class only those remain.
  const ids = new Set([
    ...(room ? studentsOf(platform, room).map(({ user_id }) => user_id) : []),
    ...[...papers, ...running].map(({ user_id }) => user_id),
  ]);
  // A counted paper goes before a running attempt. Whoever has neither gets a null score, which
  // differs from a score of 0.
  const students = [...ids].map((id) => {
    const { name = '', email = '' } = people.get(id) ?? {};
    const paper = papers.find(({ user_id }) => user_id === id);
    const isWriting = running.some(({ user_id }) => user_id === id);
    const theirs = events.get(id) ?? [];
    return {
      id,
      name,
      email,
      status: paper ? 'submitted' : isWriting ? 'in_progress' : 'not_started',
      score: paper ? totalOf(paper.marks) : null,
      event_count: theirs.length,
      risk_level: riskOf(theirs),
    };
  });

  const shares = papers.map(({ marks }) => percentOf(marks));
  // The upper end is exclusive, so a share of 89.5 falls into "80–89%" and no share slips between
  // two bands. The top band has no upper end, which lets 100 in.
  const score_bands = BANDS.map((from, index) => {
    const below = index ? BANDS[index - 1] : Infinity;
    const name = index ? `${from}–${below - 1}%` : `${from}–100%`;
    return { name, count: shares.filter((share) => share >= from && share < below).length };
  });

  const review_queue = answersToReview(platform, exam);

  // Students without a paper sort as -1, below those who scored 0. Snapshots are listed by id,
  // title and time alone, without their content.
  return {
    summary: { average_score: summary.average_score, submitted_count: summary.submitted_count },
    review_summary: {
      pending_count: review_queue.filter(({ status }) => status === 'pending_review').length,
    },
    proctor,
    score_bands,
    question_stats,
    students: students.toSorted((one, other) => (other.score ?? -1) - (one.score ?? -1)),
    review_queue,
    snapshots: examSnapshots
      .all({ exam_id: exam.id })
      .toSorted((one, other) => other.created_at - one.created_at)
      .map(({ id, title, created_at }) => ({ id, title, created_at })),
  };
}
