import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type {
  Assignment,
  Classroom,
  ClassroomTask,
  Exam,
  ExamAttempt,
  ExamMark,
  Notice,
  Person,
} from '../records.ts';
import { logClassroom } from './classroomLogs.ts';
import { endOf, studentsOf } from './classrooms.ts';

type Progress = 'in_progress' | 'submitted' | 'done';

/** The exam or assignment that a task stands for. Older tasks name an exam elsewhere. */
export const resourceOf = ({ resource_id, payload }: ClassroomTask) =>
  resource_id || (typeof payload.exam_id === 'string' ? payload.exam_id : '');

/** How far people are with a task; who isn't in it hasn't begun. */
function progressOf(platform: Platform, task: ClassroomTask): Map<string, Progress> {
  const { assignmentSubmissions, examAttempts } = platform;
  if (task.resource_type === 'assignment') {
    return new Map(
      assignmentSubmissions
        .all({ assignment_id: resourceOf(task) })
        .map(({ user_id, status }) => [user_id, status === 'graded' ? 'done' : 'submitted']),
    );
  }
  if (task.resource_type === 'exam') {
    const attempts = examAttempts.all({ exam_id: resourceOf(task) });
    const written = attempts.filter(({ is_trial }) => !is_trial);
    return new Map([
      ...written.map(({ user_id }) => [user_id, 'in_progress'] as const),
      ...written
        .filter(({ status }) => status === 'submitted')
        .map(({ user_id }) => [user_id, 'done'] as const),
    ]);
  }
  return new Map(task.completions.map(({ user_id }) => [user_id, 'done']));
}

const isDone = (progress: Progress | undefined) => !!progress && progress !== 'in_progress';
export const share = (part: number, whole: number) =>
  whole ? Math.round((part / whole) * 100) / 100 : 0;
export const isPending = ({ review_status }: ExamMark) => review_status === 'pending_review';
/** Points as people add them up: 60 times 1.67 are 100.2. */
export const sumOf = (points: number[]) =>
  Number(points.reduce((sum, one) => sum + one, 0).toFixed(6));
/** What is sure so far. */
export const totalOf = (marks: ExamMark[]) =>
  sumOf(marks.map((mark) => (isPending(mark) ? 0 : mark.score)));
/** What there was to get in this paper: a question that was added since is none of its faults. */
export const fullMarksOf = (marks: ExamMark[]) => sumOf(marks.map(({ max_score }) => max_score));
export const percentOf = (marks: ExamMark[]) => (totalOf(marks) / (fullMarksOf(marks) || 1)) * 100;

const isBlank = ({ answers }: ExamAttempt) => Object.values(answers).every((text) => !text.trim());

/**
 * Somebody's papers, the one that counts first: the latest one. None that is blank, or that nobody has handed in before
 * its time was up, takes the place of another.
 */
export const inOrder = (papers: ExamAttempt[]) =>
  papers.toSorted(
    (one, other) =>
      Number(isBlank(one)) - Number(isBlank(other)) ||
      Number(!!one.submitted_by) - Number(!!other.submitted_by) ||
      other.started_at - one.started_at,
  );

/** The paper of each student that counts. */
export function countedPapers({ examAttempts }: Platform, exam_id: string): ExamAttempt[] {
  const submitted = examAttempts
    .all({ exam_id })
    .filter(({ is_trial, status }) => !is_trial && status === 'submitted');
  const byPerson = Map.groupBy(submitted, ({ user_id }) => user_id);
  return [...byPerson.values()].map((papers) => inOrder(papers)[0]);
}

/** What was given to some of the class is nobody else's business. */
export const isFor = (
  { only_for_user_ids: chosen, not_for_user_ids: others }: ClassroomTask,
  id: string,
) => (!chosen || chosen.includes(id)) && !others?.includes(id);

/** A classroom's tasks, the newest first, with what its students have made of them. */
export function workOf(platform: Platform, room: Classroom) {
  const came = new Map(studentsOf(platform, room).map(({ user_id, since }) => [user_id, since]));
  const students = [...came.keys()];
  const tasks = platform.classroomTasks
    .all({ classroom_id: room.id }, { latest: 'created_at' })
    .map((task) => {
      const progress = progressOf(platform, task);
      const targets = students.filter((id) => isFor(task, id));
      const done = targets.filter((id) => isDone(progress.get(id)));
      // Nobody has missed what was due before they came.
      const open = targets.filter(
        (id) => !done.includes(id) && came.get(id)! <= (task.due_at ?? Infinity),
      );
      const rate = share(done.length, done.length + open.length);
      return { task, progress, targets, done, open, rate };
    });
  return { students, tasks, until: endOf(room) };
}
export type Work = ReturnType<typeof workOf>;

/** What was on its way when the time was up still counts. */
const GRACE = 60;
/** Whether nobody can hand in this homework any more. */
export const isOver = ({ payload, due_at }: Assignment) =>
  !!payload.closed || (!!due_at && due_at + GRACE < now());

export const isPast = ({ due_at }: ClassroomTask) => !!due_at && due_at < now();

/** A student's share of the work, and what has passed without theirs. */
export function figuresOf({ tasks }: Work, id: string) {
  const done = tasks.filter((work) => work.done.includes(id));
  const open = tasks.filter((work) => work.open.includes(id));
  const overdue = open.filter(({ task }) => isPast(task) && task.status !== 'done');
  return {
    task_completion_rate: share(done.length, done.length + open.length),
    overdue_task_count: overdue.length,
    assignment_missing: open.filter(
      ({ task }) => task.resource_type === 'assignment' && isPast(task),
    ).length,
  };
}

const mean = (numbers: number[]) =>
  numbers.length ? numbers.reduce((sum, number) => sum + number, 0) / numbers.length : undefined;

const countsOf = (words: string[]) =>
  Object.fromEntries(
    [...Map.groupBy(words, (word) => word)].map(([word, all]) => [word, all.length]),
  );

/** The headline figures of a classroom. */
export function dashboardOf(platform: Platform, room: Classroom, work: Work) {
  const { exams } = platform;
  const { students, tasks } = work;
  const scores = tasks
    .filter(({ task }) => task.resource_type === 'exam')
    .flatMap(({ task }) => {
      const exam = exams.get(resourceOf(task));
      if (!exam?.questions.some(({ points }) => points)) return [];
      return countedPapers(platform, exam.id)
        .filter(({ user_id }) => students.includes(user_id))
        .map(({ marks }) => percentOf(marks));
    });
  const average = mean(scores);
  const rates = tasks.filter(({ done, open }) => done.length + open.length).map(({ rate }) => rate);
  return {
    student_count: students.length,
    task_count: tasks.length,
    overdue_task_count: tasks.filter(
      ({ task, open }) => isPast(task) && task.status !== 'done' && open.length,
    ).length,
    task_completion_rate: Math.round((mean(rates) ?? 0) * 100) / 100,
    ...(average !== undefined && { average_exam_score: Math.round(average) }),
    task_type_counts: countsOf(tasks.map(({ task }) => task.type)),
    task_status_counts: countsOf(tasks.map(({ task }) => task.status)),
  };
}

/** Students with assignments missing, those who have done least first. */
export const needsAttention = (platform: Platform, work: Work) =>
  work.students
    .map((user_id) => ({
      user_id,
      name: platform.people.get(user_id)?.name,
      ...figuresOf(work, user_id),
    }))
    .filter(({ assignment_missing }) => assignment_missing > 0)
    .toSorted((one, other) => one.task_completion_rate - other.task_completion_rate);

/** Tells people about something in their classroom. */
export function notify(
  { notices }: Platform,
  people: string[],
  notice: Partial<Notice> & Pick<Notice, 'title' | 'text' | 'link'>,
) {
  for (const owner of people) {
    notices.put({
      id: randomUUID(),
      owner,
      source: 'learning',
      category: 'task',
      read_at: null,
      created_at: now(),
      ...notice,
    });
  }
}

/** A task as somebody sees it. How the class is doing is for its teachers. */
export const describedTask = (
  { task, progress, targets, done, open, rate }: Work['tasks'][0],
  { id }: Person,
  teaches: boolean,
) => {
  const {
    completions,
    only_for_user_ids: _chosen,
    not_for_user_ids: _others,
    owner: _owner,
    ...shown
  } = task;
  const notes = completions.flatMap(({ user_id, note }) => (note ? [{ user_id, note }] : []));
  const own = notes.find(({ user_id }) => user_id === id);
  return {
    ...shown,
    ...(targets.includes(id) && {
      user_state: { status: progress.get(id) ?? 'todo', ...(own && { note: own.note }) },
    }),
    ...(teaches && {
      notes,
      target_student_count: done.length + open.length,
      completed_student_count: done.length,
      completion_rate: rate,
    }),
  };
};

/** Sets a task for all students of a classroom, and tells them. */
export function publishTask(
  platform: Platform,
  person: Person,
  room: Classroom,
  fields: Pick<ClassroomTask, 'type' | 'title' | 'description' | 'due_at' | 'payload'> &
    Partial<ClassroomTask>,
) {
  const task = platform.classroomTasks.put({
    id: randomUUID(),
    classroom_id: room.id,
    owner: person.id,
    status: 'published',
    completions: [],
    created_at: now(),
    ...fields,
  });
  notify(
    platform,
    studentsOf(platform, room).map(({ user_id }) => user_id),
    {
      title: task.title,
      text: task.description,
      link: `/classroom/${room.id}?tab=tasks`,
      classroom_task_id: task.id,
    },
  );
  return task;
}

/** A classroom's task for an exam comes with its publication, and goes with it. */
export function examTask(platform: Platform, person: Person, exam: Exam) {
  const { classroomTasks } = platform;
  const { classroom_id, settings } = exam;
  withdrawExam(platform, exam.id, classroom_id);
  if (!classroom_id) return;
  const due_at = Number(settings.ends_at) || null;
  const known = classroomTasks.find({ classroom_id, resource_id: exam.id });
  if (known) return void classroomTasks.change(known.id, { title: exam.title, due_at });
  const { id } = classroomTasks.put({
    id: randomUUID(),
    classroom_id,
    type: 'exam',
    resource_type: 'exam',
    resource_id: exam.id,
    title: exam.title,
    description: exam.description,
    owner: person.id,
    status: 'published',
    due_at,
    payload: { publisher_type: 'exam' },
    completions: [],
    created_at: now(),
  });
  const room = platform.classrooms.get(classroom_id);
  notify(platform, room ? studentsOf(platform, room).map(({ user_id }) => user_id) : [], {
    title: exam.title,
    text: exam.description,
    link: `/classroom/${classroom_id}?tab=exams`,
    classroom_task_id: id,
  });
  logClassroom(platform, person, classroom_id, 'exam.publish', exam.title);
}

/** Takes an exam out of all classrooms, or out of all but one. */
export function withdrawExam(
  { classroomTasks }: Platform,
  examId: string,
  but: string | null = null,
) {
  for (const { id, classroom_id } of classroomTasks.all({ resource_id: examId })) {
    if (classroom_id !== but) classroomTasks.delete(id);
  }
}
