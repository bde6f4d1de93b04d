/*
 * Measures how much is on record in the classrooms of one school or class, and how much of it
 * falls within the last days. The classrooms are picked first, and everything else is reached
 * through them, with submissions found by assignment and the exam records by exam. The counts form
 * two sections, and the summary is added up from these.
 */
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { workOf } from './classwork.ts';
import { evidenceIn } from './mastery.ts';

const DAY = 24 * 3600;

/** How much teaching and examining there is in a school or class, and how much of it is new. */
export function resourcesOf(
  platform: Platform,
  { school_id, class_id }: { school_id: string; class_id?: string },
  days: number,
) {
  // Times are compared in seconds, and the window slides with the clock: for 7 days it begins
  // 604800 seconds ago, not at midnight.
  const since = now() - days * DAY;
  const rooms = platform.classrooms.all(class_id ? { school_class_id: class_id } : { school_id });
  const within = <T>(records: { all(match: { classroom_id: string }): T[] }) =>
    rooms.flatMap(({ id }) => records.all({ classroom_id: id }));
  // A record without a time stays in the total but counts as time 0, so a submission not handed in
  // yet is not recent.
  const counted = <T>(key: string, records: T[], timeOf: (record: T) => number | null) => ({
    key,
    total: records.length,
    recent: records.filter((record) => (timeOf(record) ?? 0) >= since).length,
  });
  const created = ({ created_at }: { created_at: number }) => created_at;

  const assignments = within(platform.assignments);
  const handedIn = assignments.flatMap(({ id }) =>
    platform.assignmentSubmissions.all({ assignment_id: id }),
  );
  const exams = within(platform.exams);
  const ofExams = <T>(records: { all(match: { exam_id: string }): T[] }) =>
    exams.flatMap(({ id }) => records.all({ exam_id: id }));

  // Trial runs are dropped before counting, so they show in neither the total nor the recent
  // number.
  const attempts = ofExams(platform.examAttempts).filter(({ is_trial }) => !is_trial);
  const evidence = rooms.flatMap((room) => evidenceIn(platform, workOf(platform, room)));

  const sections = [
    {
      id: 'teaching',
      items: [
        counted('classrooms', rooms, created),
        counted('classroom_tasks', within(platform.classroomTasks), created),
        counted('assignments', assignments, created),
        counted('assignment_submissions', handedIn, ({ submitted_at }) => submitted_at),
        counted('notifications', within(platform.classroomNotices), created),
      ],
    },
    {
      id: 'exam',
      items: [
        counted('exams', exams, created),
        counted('exam_attempts', attempts, ({ started_at }) => started_at),
        counted('exam_proctor_events', ofExams(platform.proctorEvents), created),
        counted('exam_report_snapshots', ofExams(platform.examSnapshots), created),
        counted('mastery_evidence', evidence, ({ at }) => at),
      ],
    },
  ].map((section) => ({ ...section, total: sumOf(section.items, 'total') }));

  // Taken by position: the teaching section has to stay first and the exam section second.
  const [teaching, exam] = sections;
  return {
    summary: {
      teaching_total: teaching.total,
      recent_total: sumOf([...teaching.items, ...exam.items], 'recent'),
      exam_total: exam.total,
    },
    sections,
  };
}

const sumOf = (items: { total: number; recent: number }[], field: 'total' | 'recent') =>
  items.reduce((sum, item) => sum + item[field], 0);
