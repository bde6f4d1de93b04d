/*
 * Lets teachers move or close the deadline of homework, and lets those in the classroom hand it in
 * and read what was handed in. Each route first gets the assignment through `taught` or `seen`,
 * which check the person against its classroom. Bodies are awaited before that, so nothing waits
 * between reading a record and writing it.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { active, bodyOf, incomplete, now, refuse, requireShort, type Visit } from '../base/http.ts';
import { permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import { logClassroom } from '../school/classroomLogs.ts';
import { mayEnter, mayTeach } from '../school/classrooms.ts';
import { isOver } from '../school/classwork.ts';

/** Homework that is handed in, wherever it was set. */
export function classAssignments(platform: Platform) {
  const { assignments, assignmentSubmissions, classroomTasks, people, store } = platform;
  const roomOf = (id: string) => platform.classrooms.get(id);
  // Makes a check that finds the assignment of the request and asks `may` about its classroom. If
  // the room no longer exists, the person is not permitted.
  const permittedTo = (may: typeof mayTeach) => (c: Context<Visit>) =>
    permitted(c, assignments, (person, { classroom_id }) => {
      const room = roomOf(classroom_id);
      return !!room && may(platform, person, room);
    });
  const taught = permittedTo(mayTeach);
  const seen = permittedTo(mayEnter);

  return new Hono<Visit>()
    .use(active)
    .patch('/:id', async (c) => {
      const { due_at, closed } = await bodyOf(c);
      const assignment = taught(c);
      const changed = store.together(() => {
        // A missing, zero or unreadable deadline keeps the old one, and fractions are dropped.
        // With 100 stored, sending 200 together with `closed` gives 200 and an open assignment.
        const due = Number(due_at) > 0 ? Math.floor(Number(due_at)) : assignment.due_at;
        // A new deadline opens it again.
        const isClosed =
          due === assignment.due_at && (closed === true || !!assignment.payload.closed);
        // Classroom tasks hold a copy of the deadline, which has to move along with the
        // assignment's.
        for (const task of classroomTasks.all({ resource_id: assignment.id })) {
          classroomTasks.change(task.id, { due_at: due });
        }
        const action = closed === true ? 'assignment.close' : 'assignment.extend';
        logClassroom(platform, c.var.person, assignment.classroom_id, action, assignment.title);
        return assignments.change(assignment.id, { due_at: due, payload: { closed: isClosed } });
      });
      return c.json(changed);
    })
    .get('/:id/submissions', (c) => {
      const { id: assignment_id, classroom_id } = seen(c);
      const room = roomOf(classroom_id)!;
      // Whoever teaches the room sees what everybody handed in, others only their own.
      const match = mayTeach(platform, c.var.person, room)
        ? { assignment_id }
        : { assignment_id, user_id: c.var.person.id };
      return c.json(
        assignmentSubmissions
          .all(match)
          .toSorted((one, other) => other.submitted_at - one.submitted_at)
          .map((submission) => ({
            ...submission,
            user_name: people.get(submission.user_id)?.name ?? '',
          })),
      );
    })
    .post('/:id/submit', async (c) => {
      const { content, replaces } = await bodyOf(c);
      const assignment = seen(c);
      const { id: assignment_id } = assignment;
      if (isOver(assignment) || roomOf(assignment.classroom_id)?.archived)
        refuse(c, 410, '这份作业已经截止。', 'This homework is closed.');
      const text = requireShort(c, 'text', content);
      if (!text.trim()) return incomplete(c);
      const user_id = c.var.person.id;
      const known = assignmentSubmissions.find({ assignment_id, user_id });
      // What has been marked stays so until something else is handed in.
      if (known?.content === text) return c.json(known);
      // `replaces` is the text that the page believes to be stored. If it sends `A` while `B` is
      // stored, `B` is kept and the answer is 409; a request without `replaces` overwrites.
      if (known && replaces !== undefined && replaces !== known.content) {
        refuse(
          c,
          409,
          '你在另一个页面或设备上交过别的内容，请先看一看再交。',
          'You have handed in something else on another page or device. Look at it first.',
        );
      }
      // Taking over the known id keeps one submission for each person and assignment. The status
      // goes back to `submitted`, as the new text has not been marked.
      return c.json(
        assignmentSubmissions.put({
          id: known?.id ?? randomUUID(),
          assignment_id,
          user_id,
          content: text,
          status: 'submitted',
          submitted_at: now(),
        }),
      );
    });
}
