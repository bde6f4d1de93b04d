/*
 * Estimates how well students know each knowledge point, from marked work and reviews.
 * `evidenceIn` flattens assignments, exam papers and review records into one list of weighted
 * entries, and `masteryFrom` turns a group of them into a single figure. `classWeakPoints` only
 * counts the poor entries in that list, while `masteryOf` first drops students with too little
 * work and then groups by point and by student. Nothing is stored, so each call works from the
 * records as they are.
 */
import type { Platform } from '../platform.ts';
import { countedPapers, isPending, resourceOf, type Work } from './classwork.ts';

/** How strongly each kind of evidence speaks. Nobody begins at nothing. */
const WEIGHTS = {
  homework: 1,
  assignment: 1,
  exam_correct: 1.5,
  exam_loss: 1.5,
  review_success: 1,
  due_review: 0.5,
};
type Source = keyof typeof WEIGHTS;
/**
 * Enters `masteryFrom` as if it were one earlier result of weight 1.
 */
const BASE = 0.6;
/**
 * Keep these in rising order: `levelOf` takes the last bound that is reached.
 */
const THRESHOLDS = { weak: 0, developing: 0.5, proficient: 0.7, mastered: 0.85 };
/** Fewer marked pieces of work say too little about a student. */
const ENOUGH = 3;

/** What notebooks store where somebody names no point. */
const UNNAMED = ['手动录入', 'Manual entry'];
/**
 * `evidenceIn` drops whatever fails this test, so neither blanks nor the placeholders of either
 * language become a point of their own.
 */
export const isPoint = (name: string) => name !== '' && !UNNAMED.includes(name);

/**
 * A mastery of 0.72 reaches 0, 0.5 and 0.7 but not 0.85, which makes it "proficient". A bound
 * belongs to the level it opens.
 */
const levelOf = (mastery: number) =>
  Object.entries(THRESHOLDS).findLast(([, from]) => mastery >= from)?.[0] ?? 'weak';
const rounded = (value: number) => Math.round(value * 100) / 100;
/**
 * No values give 0 rather than NaN, so a class without tracked students has an average of 0.
 */
const mean = (values: number[]) =>
  values.length ? rounded(values.reduce((sum, value) => sum + value, 0) / values.length) : 0;

interface Evidence {
  user_id: string;
  point: string;
  source: Source;
  /** Of the marks, from 0 to 1. */
  share: number;
  /**
   * Puts the entries in order for `trendOf`. An exam paper without a time of submission gets 0 and
   * so sorts as the oldest.
   */
  at: number;
  /** The piece of work it comes from. */
  work: string;
}

/** What the students of a classroom have shown: in assignments, exams and reviews of their mistakes. */
export function evidenceIn(platform: Platform, { students, tasks, until }: Work): Evidence[] {
  const { assignments, assignmentSubmissions, exams, reviewRecords } = platform;
  // Submissions and papers are fetched by the work alone, so they may belong to people outside
  // `students`; the last filter uses this set to leave them out.
  const known = new Set(students);
  const fromWork = tasks.flatMap(({ task }): Evidence[] => {
    const id = resourceOf(task);
    if (task.resource_type === 'assignment') {
      // Marks match questions by position. A mark without a question gets an empty point and is
      // dropped at the end, and where points are 0 or absent the mark is divided by 1 instead.
      const questions = assignments.get(id)?.questions ?? [];
      return assignmentSubmissions
        .all({ assignment_id: id })
        .flatMap(({ user_id, marks = [], submitted_at }) =>
          marks.map((mark, place) => ({
            user_id,
            point: questions[place]?.knowledge_point ?? '',
            source: task.type === 'homework' ? 'homework' : 'assignment',
            share: mark / (questions[place]?.points || 1),
            at: submitted_at,
            work: id,
          })),
        );
    }
    if (task.resource_type !== 'exam') return [];
    // Exam marks name their question by id, not by position. A question with two knowledge points
    // yields two entries, each with the full weight; an unknown exam or question yields none.
    const questions = new Map(exams.get(id)?.questions.map((question) => [question.id, question]));
    return countedPapers(platform, id).flatMap(({ user_id, marks, submitted_at }) =>
      marks
        // A question that counts for nothing says nothing.
        .filter((mark) => !isPending(mark) && mark.max_score > 0)
        .flatMap(({ question_id, score, max_score }) =>
          (questions.get(question_id)?.knowledge_points ?? []).map((point) => {
            const share = score / max_score;
            // 4 of 4 is "exam_correct", while 3 of 4 is "exam_loss" with a share of 0.75. Both
            // weigh the same at present, so the split shows only in `source_breakdown`.
            const source: Source = share >= 1 ? 'exam_correct' : 'exam_loss';
            return { user_id, point, source, share, at: submitted_at ?? 0, work: id };
          }),
        ),
    );
  });
  // `until` limits the reviews here; the tasks are taken as the caller chose them. Each review
  // carries its own id as `work`, so it counts as a separate piece towards ENOUGH.
  const fromReviews = students.flatMap((owner) =>
    reviewRecords
      .all({ owner })
      .filter(({ created_at }) => created_at <= until)
      .map(({ knowledge_point: point, is_right, created_at: at, id }) => ({
        user_id: owner,
        point,
        source: is_right ? ('review_success' as const) : ('due_review' as const),
        share: is_right ? 1 : 0,
        at,
        work: id,
      })),
  );
  return [...fromWork, ...fromReviews].filter(
    ({ user_id, point }) => isPoint(point) && known.has(user_id),
  );
}

/**
 * A weighted average that starts from BASE. One homework answer fully right gives (0.6 + 1) / (1 +
 * 1) = 0.8, and one fully wrong gives 0.6 / 2 = 0.3. The more evidence there is, the less the base
 * matters.
 */
function masteryFrom(list: Evidence[]) {
  const weights = list.reduce((sum, { source }) => sum + WEIGHTS[source], 0);
  const earned = list.reduce((sum, { source, share }) => sum + WEIGHTS[source] * share, 0);
  return (BASE + earned) / (1 + weights);
}

/** The last piece of work beside all before it. */
function trendOf(list: Evidence[]) {
  // The callers' lists come from `Map.groupBy`, whose groups are never empty; the `!` below
  // depends on that.
  const sorted = list.toSorted((one, other) => one.at - other.at);
  // The whole last piece is taken out, not just its last entry, because one assignment can give
  // several entries for the same point. If nothing else is left, there is nothing to compare with.
  const before = sorted.filter(({ work }) => work !== sorted.at(-1)!.work);
  if (!before.length) return 'stable';
  // After one right homework answer (0.8), a failed review gives (0.6 + 1) / (1 + 1.5) = 0.64. The
  // change of -0.16 lies beyond the margin of 0.02, so the trend is "falling".
  const change = masteryFrom(sorted) - masteryFrom(before);
  return change > 0.02 ? 'rising' : change < -0.02 ? 'falling' : 'stable';
}

const isGood = ({ share }: Evidence) => share >= 0.8;

/** What the class gets wrong most often. */
export const classWeakPoints = (platform: Platform, work: Work) =>
  [...Map.groupBy(evidenceIn(platform, work), ({ point }) => point)]
    .map(([name, list]) => ({ name, count: list.filter((entry) => !isGood(entry)).length }))
    .filter(({ count }) => count > 0)
    .toSorted((one, other) => other.count - one.count)
    .slice(0, 8);

/** What a class knows, point by point and student by student. */
export function masteryOf(platform: Platform, work: Work) {
  const nameOf = (id: string) => platform.people.get(id)?.name ?? '';
  const all = evidenceIn(platform, work);
  const pieces = Map.groupBy(all, ({ user_id }) => user_id);
  // Counts different pieces of work, not entries: ten questions of one assignment are one piece,
  // while two assignments and a review are enough.
  const tracked = new Set(
    [...pieces]
      .filter(([, list]) => new Set(list.map(({ work: piece }) => piece)).size >= ENOUGH)
      .map(([id]) => id),
  );

  const evidence = all.filter(({ user_id }) => tracked.has(user_id));
  const groups = [...Map.groupBy(evidence, ({ point }) => point)];
  const points = groups.map(([name, list]) => {
    // Weakest first, which `student_examples` relies on when it takes the first three. Mastery
    // stays unrounded until it is given out.
    const students = [...Map.groupBy(list, ({ user_id }) => user_id)]
      .map(([user_id, own]) => ({ user_id, mastery: masteryFrom(own), trend: trendOf(own) }))
      .toSorted((one, other) => one.mastery - other.mastery);
    // Each student counts once here, however many entries they have for the point.
    const mastery = mean(students.map((student) => student.mastery));
    return {
      name,
      mastery,
      mastery_level: levelOf(mastery),
      weak_student_count: students.filter((student) => student.mastery < 0.5).length,
      negative_evidence_count: list.filter((entry) => !isGood(entry)).length,
      positive_evidence_count: list.filter(isGood).length,
      source_breakdown: Object.fromEntries(
        [...Map.groupBy(list, ({ source }) => source)].map(([source, found]) => [
          source,
          found.length,
        ]),
      ),
      students,
    };
  });
  // ENOUGH is applied to entries here, not to pieces of work. Points left out of this list still
  // count in the students' own averages, which are built from `points`.
  const weak = points
    .filter(({ weak_student_count }) => weak_student_count > 0)
    .filter((point) => point.negative_evidence_count + point.positive_evidence_count >= ENOUGH)
    .toSorted((one, other) => one.mastery - other.mastery);

  const students = [...tracked]
    .map((user_id) => {
      // A student without evidence for a point is left out of it rather than given BASE, so their
      // average covers only what they have worked on.
      const own = points.flatMap(({ name, students: known }) => {
        const found = known.find((student) => student.user_id === user_id);
        return found ? [{ name, mastery: rounded(found.mastery) }] : [];
      });
      return {
        user_id,
        name: nameOf(user_id),
        average_mastery: mean(own.map(({ mastery }) => mastery)),
        weak_point_count: own.filter(({ mastery }) => mastery < 0.5).length,
        lowest_points: own
          .filter(({ mastery }) => mastery < THRESHOLDS.proficient)
          .toSorted((one, other) => one.mastery - other.mastery)
          .slice(0, 3),
      };
    })
    .toSorted((one, other) => one.average_mastery - other.average_mastery);

  return {
    summary: {
      average_mastery: mean(students.map(({ average_mastery }) => average_mastery)),
      tracked_student_count: students.length,
      student_count: work.students.length,
      weak_point_count: weak.length,
      at_risk_student_count: students.filter(
        ({ average_mastery }) => average_mastery < THRESHOLDS.proficient,
      ).length,
    },
    points: weak.map(({ students: examples, ...point }) => ({
      ...point,
      student_examples: examples.slice(0, 3).map(({ user_id, mastery, trend }) => ({
        user_id,
        name: nameOf(user_id),
        mastery: rounded(mastery),
        level: levelOf(mastery),
        trend,
      })),
    })),
    students,
    policy: {
      version: 'v1',
      base_mastery: BASE,
      thresholds: THRESHOLDS,
      source_weights: Object.fromEntries(
        Object.entries(WEIGHTS).map(([source, weight]) => [source, { weight }]),
      ),
    },
  };
}
