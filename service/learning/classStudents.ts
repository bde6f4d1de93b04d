/*
 * Puts together what teachers see of a classroom: a row for each student, the size of each group
 * and a summary. The work of the room is read once and shared by all rows, while person, profile,
 * parent and weak points are looked up for each student.
 */
import { now, textOf } from '../base/http.ts';
import { maskPhone } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Classroom } from '../records.ts';
import { endOf, groupOf, type Participant, studentsOf } from '../school/classrooms.ts';
import { dashboardOf, figuresOf, workOf } from '../school/classwork.ts';
import { reportOf } from './report.ts';

/** The students of a classroom as their teachers see them, with how each is doing. */
export function studentsIn(platform: Platform, room: Classroom) {
  const work = workOf(platform, room);
  const lastWork = lastWorkIn(platform, room);
  const students = studentsOf(platform, room).map((student) => ({
    ...rowOf(platform, room, student, lastWork.get(student.user_id)),
    ...figuresOf(work, student.user_id),
  }));
  // rowOf leaves the group empty for those without one, and here they get their name back to be
  // counted.
  const groups = Map.groupBy(students, ({ group }) => group || 'Ungrouped');
  return {
    students,
    summary: {
      average_task_completion_rate: dashboardOf(platform, room, work).task_completion_rate,
      missing_assignment_count: students.reduce(
        (sum, { assignment_missing }) => sum + assignment_missing,
        0,
      ),
    },
    groups: [...groups].map(([name, { length: count }]) => ({ name, count })),
  };
}

function rowOf(platform: Platform, room: Classroom, student: Participant, lastWork = 0) {
  const { user_id } = student;
  // The report on weak points looks no further than the end of the room, even if that is long
  // past.
  const until = Math.min(now(), endOf(room));
  const group = groupOf(platform, room, student);
  const { parentBindings, people, schoolProfiles } = platform;
  // A student whose account is gone still gets a row, with empty fields.
  const { name = '', email = '', phone = '', last_active_at = 0 } = people.get(user_id) ?? {};
  // What another school keeps of them is not for this one.
  const profile = schoolProfiles.find({ user_id, school_id: room.school_id ?? '' });
  const binding = parentBindings.find({ student_user_id: user_id, status: 'active' });
  return {
    user_id,
    name,
    email,
    phone_masked: maskPhone(phone),
    group: group === 'Ungrouped' ? '' : group,
    student_no: textOf(profile?.student_no),
    parent_email: (binding && people.get(binding.parent_user_id)?.email) ?? '',
    last_activity_at: Math.max(lastWork, room.archived ? 0 : last_active_at),
    weak_points: reportOf(platform, user_id, 90, until).top_knowledge_points.slice(0, 3),
  };
}

/** When each student has last handed something in. */
function lastWorkIn({ assignments, assignmentSubmissions }: Platform, room: Classroom) {
  const handedIn = assignments
    .all({ classroom_id: room.id })
    .flatMap(({ id: assignment_id }) => assignmentSubmissions.all({ assignment_id }))
    .toSorted((one, other) => one.submitted_at - other.submitted_at);
  // A later entry replaces an earlier one with the same key, so the order by time matters: of work
  // handed in at 100 and 200, 200 stays.
  return new Map(handedIn.map(({ user_id, submitted_at }) => [user_id, submitted_at]));
}
