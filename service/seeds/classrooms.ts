/*
 * Stores the demo classrooms in two passes over the same JSON data. The first pass puts in the
 * rooms with their members and groups. The second adds the classwork and turns every classroom
 * notice into one mailbox entry per recipient. The second pass reads each room back from the
 * platform, so the first must have run before it.
 */
import type { Platform } from '../platform.ts';
import type {
  Assignment,
  AssignmentSubmission,
  Classroom,
  ClassroomLog,
  ClassroomMember,
  ClassroomNotice,
  ClassroomTask,
} from '../records.ts';
import { participantsOf } from '../school/classrooms.ts';
import { world } from './world.ts';

interface ClassroomsWorld {
  classrooms: {
    classroom: Classroom & { meta?: { school_id?: string; school_class_id?: string } };
    members: Omit<ClassroomMember, 'classroom_id'>[];
    groups?: { name: string; user_ids: string[] }[];
    /**
     * The fields left out here are filled in while seeding: classroom_id comes from the enclosing
     * room, and owner from created_by.
     */
    tasks: (Omit<ClassroomTask, 'classroom_id' | 'owner' | 'completions'> & {
      created_by: string;
      completions?: ClassroomTask['completions'];
    })[];
    assignments: (Omit<Assignment, 'classroom_id' | 'owner'> & { created_by: string })[];
    submissions: AssignmentSubmission[];
    reviews: { user_id: string; knowledge_point: string; result: string; reviewed_at: number }[];
    notifications: (Omit<ClassroomNotice, 'classroom_id' | 'owner'> & {
      created_by: string;
      recipient_user_ids: string[];
      unread_user_ids: string[];
    })[];
    audit_logs: Omit<ClassroomLog, 'classroom_id'>[];
  }[];
}

/** The classrooms of the demo school, with those who were added to them. */
export function seedClassrooms({ classrooms, classroomMembers }: Platform) {
  for (const { classroom, members, groups = [] } of world<ClassroomsWorld>('classrooms')
    .classrooms) {
    // The ids in meta move up to fields of the room itself, null when absent, and meta is not
    // stored.
    const { meta = {}, ...room } = classroom;
    const { id: classroom_id, created_at } = room;
    classrooms.put({
      ...room,
      school_id: meta.school_id ?? null,
      school_class_id: meta.school_class_id ?? null,
      archived: false,
    });
    // Members go in before the groups, because the group loop looks for their rows.
    for (const member of members) classroomMembers.put({ ...member, classroom_id });
    for (const { name, user_ids } of groups) {
      for (const user_id of user_ids) {
        const known = classroomMembers.find({ classroom_id, user_id });
        // The order of the spreads matters: a known member keeps their id, role and status, and
        // only the group changes. Somebody named only in a group gets a new active row without a
        // role. A person in two groups of one room ends up in the later one.
        classroomMembers.put({
          id: `${classroom_id}.${user_id}`,
          classroom_id,
          user_id,
          role: null,
          status: 'active',
          created_at,
          ...known,
          group: name,
        });
      }
    }
  }
}

/** What has been going on in them: tasks, homework, notices, and what was done with them. */
export function seedClasswork(platform: Platform) {
  const { assignments, assignmentSubmissions, classroomLogs, classroomNotices } = platform;
  const { classroomTasks, notices, reviewRecords } = platform;
  for (const { classroom, ...work } of world<ClassroomsWorld>('classrooms').classrooms) {
    const classroom_id = classroom.id;
    for (const { created_by: owner, completions = [], ...task } of work.tasks) {
      classroomTasks.put({ ...task, classroom_id, owner, completions });
    }
    for (const { created_by: owner, ...assignment } of work.assignments) {
      assignments.put({ ...assignment, classroom_id, owner });
    }
    for (const submission of work.submissions) assignmentSubmissions.put(submission);
    for (const entry of work.audit_logs) classroomLogs.put({ ...entry, classroom_id });
    for (const [place, review] of work.reviews.entries()) {
      // Reviews come without an id, so their position makes one: the first of room "c1" becomes
      // "c1.review-0".
      reviewRecords.put({
        id: `${classroom_id}.review-${place}`,
        owner: review.user_id,
        knowledge_point: review.knowledge_point,
        is_right: review.result === 'right',
        created_at: review.reviewed_at,
      });
    }
    // The room must be stored by now. Its participants are worked out once and serve all its
    // notices.
    const members = participantsOf(platform, platform.classrooms.get(classroom_id)!);
    for (const {
      created_by: owner,
      recipient_user_ids,
      unread_user_ids,
      ...notice
    } of work.notifications) {
      const { id, title, content, recipient_scope, created_at } = notice;
      // The recipient and unread lists stay out of this record; they only shape the mailbox
      // entries below.
      classroomNotices.put({
        id,
        classroom_id,
        owner,
        title,
        content,
        recipient_scope,
        created_at,
      });
      // Recipients are picked among the participants, so a listed id that isn't one gets nothing.
      // The author is left out unless the notice goes to all.
      const recipients = members
        .filter(({ user_id, role }) => {
          if (recipient_scope === 'custom') return recipient_user_ids.includes(user_id);
          // Two yes-or-no answers are compared: "staff" keeps every role but student, and any
          // other scope that gets this far keeps students only.
          return (
            recipient_scope === 'all' || (recipient_scope === 'staff') === (role !== 'student')
          );
        })
        .filter(({ user_id }) => user_id !== owner || recipient_scope === 'all');
      for (const { user_id } of recipients) {
        // Each recipient has an entry of their own, so one can read it while another hasn't. It
        // counts as read an hour after the notice, unless the person is listed as unread.
        notices.put({
          id: `${id}.${user_id}`,
          owner: user_id,
          source: 'learning',
          category: 'task',
          title,
          text: content,
          link: `/classroom/${classroom_id}`,
          read_at: unread_user_ids.includes(user_id) ? null : created_at + 3600,
          classroom_notice_id: id,
          created_at,
        });
      }
    }
  }
}
