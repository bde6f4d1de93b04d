/*
 * Serves the routes by which a classroom's tasks, assignments and notifications are given out,
 * changed and withdrawn. Handlers find the room through `seen`, `taught` or `managed`, which
 * differ in the permission they ask for, and then the task inside that room. A task can point to
 * an assignment, exam or notice through its `resource_id`, so renaming or cancelling it may also
 * touch that record. Publishing and reminding go through `whileOpen` as well. Changes made by
 * teachers and managers end in the classroom's log, but ticking off a task does not.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  incomplete,
  type Json,
  notFound,
  now,
  recordOf,
  refuse,
  requireShort,
  requireShortRecord,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Classroom } from '../records.ts';
import { noticesIn, sendNotice } from '../school/classNotices.ts';
import { logClassroom } from '../school/classroomLogs.ts';
import { mayEnter, mayManage, mayTeach, roomWhere, whileOpen } from '../school/classrooms.ts';
import { isOver, isPast, notify, publishTask, resourceOf, workOf } from '../school/classwork.ts';
import { untilIn } from '../school/hours.ts';

/** What a class is given: tasks, assignments and notifications. */
export function classroomWork(platform: Platform) {
  const { assignments, assignmentSubmissions, classroomNotices, classroomTasks } = platform;
  const { examAttempts, exams, store } = platform;
  const seen = roomWhere(platform, mayEnter);
  const taught = roomWhere(platform, mayTeach);
  const managed = roomWhere(platform, mayManage);
  // A title of blanks alone is trimmed to nothing and refused, so callers can rely on getting some
  // text. `known` is the present title when something is renamed.
  const titleIn = (c: Context, { title }: Json, known?: string) =>
    requireShort(c, 'title', title, known).trim() ||
    refuse(c, 400, '请输入标题。', 'Please enter a title.');
  // The task id comes from the path, so it is checked against the room: a teacher of one class
  // can't reach another's task by its id. An unknown id fails the same comparison.
  const taskIn = (c: Context<Visit>, room: Classroom) => {
    const task = classroomTasks.get(c.req.param('task') ?? '');
    return task?.classroom_id === room.id ? task : notFound(c);
  };

  return new Hono<Visit>()
    .use(active)
    .post('/:id/tasks', async (c) => {
      const form = await bodyOf(c);
      const room = whileOpen(c, managed(c));
      // Whatever else the form names as its type becomes `practice`. Homework isn't made here but
      // by the assignments route, which also creates the record behind it.
      const isAnnouncement = form.type === 'announcement';
      const task = publishTask(platform, c.var.person, room, {
        type: isAnnouncement ? 'announcement' : 'practice',
        ...(isAnnouncement && { resource_type: 'announcement' }),
        title: titleIn(c, form),
        description: requireShort(c, 'text', form.description).trim(),
        due_at: untilIn(c, form.due_at),
        payload: requireShortRecord(c, recordOf(form.payload)),
      });
      logClassroom(platform, c.var.person, room.id, 'task.publish', task.title);
      return c.json(task);
    })
    .patch('/:id/tasks/:task', async (c) => {
      const form = await bodyOf(c);
      const room = taught(c);
      const task = taskIn(c, room);
      const changed = classroomTasks.change(task.id, { title: titleIn(c, form, task.title) });
      // The title is kept a second time on the assignment or notice behind the task. Both stores
      // are asked for the id, and the one that holds it is renamed too, so that the two titles
      // stay alike.
      const assignment = assignments.get(task.resource_id ?? '');
      if (assignment) assignments.change(assignment.id, { title: changed.title });
      const notice = classroomNotices.get(task.resource_id ?? '');
      if (notice) classroomNotices.change(notice.id, { title: changed.title });
      logClassroom(platform, c.var.person, room.id, 'task.rename', changed.title);
      return c.json(changed);
    })
    .delete('/:id/tasks/:task', (c) => {
      const room = taught(c);
      const task = taskIn(c, room);
      // Taken before the task is deleted, because the clean-up and the log below still need them.
      const { id, title } = task;
      const resource = resourceOf(task);
      classroomTasks.delete(id);
      // Homework stays for what was handed in; where that is nothing, nothing of it stays.
      if (assignments.get(resource) && !assignmentSubmissions.count({ assignment_id: resource }))
        assignments.delete(resource);
      // Nor does the class find an exam elsewhere that nobody has begun.
      const isBegun = examAttempts.all({ exam_id: resource }).some(({ is_trial }) => !is_trial);
      // Trial attempts don't count as begun: an exam with nothing but trials goes back to draft,
      // and one real attempt keeps it as it is. An exam that belongs to another room is left
      // alone.
      if (exams.get(resource)?.classroom_id === room.id && !isBegun)
        exams.change(resource, { status: 'draft', updated_at: now() });
      logClassroom(platform, c.var.person, room.id, 'task.cancel', title);
      return c.json(true);
    })
    .post('/:id/tasks/:task/complete', async (c) => {
      const { note } = await bodyOf(c);
      const room = seen(c);
      const { id, completions, resource_type } = taskIn(c, room);
      // Homework and exams can't be ticked off by hand; this route is for the other kinds of task.
      if (resource_type === 'assignment' || resource_type === 'exam') return incomplete(c);
      const user_id = c.var.person.id;
      // A second completion still answers true but changes nothing, so the first time and note
      // stay.
      if (!completions.some((done) => done.user_id === user_id)) {
        const done = { user_id, completed_at: now(), note: requireShort(c, 'text', note).trim() };
        classroomTasks.change(id, { completions: [...completions, done] });
      }
      return c.json(true);
    })
    .post('/:id/tasks/:task/remind', async (c) => {
      const { note } = await bodyOf(c);
      const room = whileOpen(c, taught(c));
      const task = taskIn(c, room);
      const homework = assignments.get(task.resource_id ?? '');
      // Homework is judged by its assignment, an exam by the task's own deadline. Other tasks are
      // never refused here, so an overdue practice task can still be brought to mind.
      if (homework ? isOver(homework) : task.resource_type === 'exam' && isPast(task))
        refuse(
          c,
          409,
          '这项任务已经截止，学生交不了了。先延长截止时间，再提醒他们。',
          'This task is closed, so nobody can hand it in. Extend the deadline first.',
        );
      // `open` lists who still has the task to do. If the task has no entry in the work, nobody is
      // notified and the count is 0.
      const { open: late = [] } =
        workOf(platform, room).tasks.find((work) => work.task.id === task.id) ?? {};
      const link = `/classroom/${room.id}?tab=tasks`;
      // A note that is empty or only blanks is replaced by the task's description.
      notify(platform, late, {
        title: task.title,
        text: requireShort(c, 'text', note).trim() || task.description,
        link,
        classroom_task_id: task.id,
      });
      logClassroom(platform, c.var.person, room.id, 'task.remind', task.title);
      return c.json({ reminded_count: late.length });
    })
    .post('/:id/assignments', async (c) => {
      const form = await bodyOf(c);
      const room = whileOpen(c, taught(c));
      const title = titleIn(c, form);
      // The assignment, its task and the log entry are written in one `together` call. The
      // assignment comes first because the task needs its id. A text or deadline that is refused
      // stops the route before anything is written, since both are read while the record is being
      // built.
      const assignment = store.together(() => {
        const made = assignments.put({
          id: randomUUID(),
          classroom_id: room.id,
          owner: c.var.person.id,
          title,
          type: 'homework',
          instructions: requireShort(c, 'text', form.instructions).trim(),
          due_at: untilIn(c, form.due_at),
          payload: {},
          created_at: now(),
        });
        publishTask(platform, c.var.person, room, {
          type: 'homework',
          resource_type: 'assignment',
          resource_id: made.id,
          title,
          description: made.instructions,
          due_at: made.due_at,
          payload: { publisher_type: 'assignment' },
        });
        logClassroom(platform, c.var.person, room.id, 'assignment.publish', title);
        return made;
      });
      return c.json(assignment);
    })

    .get('/:id/notifications', (c) => {
      const room = taught(c);
      // A limit that is missing, not a number or 0 becomes 50.
      return c.json({ items: noticesIn(platform, room, Number(c.req.query('limit')) || 50) });
    })
    .post('/:id/notifications', async (c) => {
      const form = await bodyOf(c);
      const room = whileOpen(c, taught(c));
      // Without a scope the notice goes to the students. A recipient list that isn't an array
      // counts as empty, and only a literal true also makes a task of it.
      const notice = sendNotice(platform, c.var.person, room, {
        title: titleIn(c, form),
        content: requireShort(c, 'text', form.content).trim(),
        recipient_scope: textOf(form.recipient_scope) || 'students',
        chosen: Array.isArray(form.recipient_user_ids) ? form.recipient_user_ids : [],
        isTask: form.create_task === true,
      });
      return c.json(notice);
    })
    .delete('/:id/notifications/:notice', (c) => {
      const room = taught(c);
      const notice = classroomNotices.get(c.req.param('notice'));
      // Compared with the room for the same reason as in `taskIn`; a notice that doesn't exist
      // fails here too.
      if (notice?.classroom_id !== room.id) return notFound(c);
      classroomNotices.delete(notice.id);
      logClassroom(platform, c.var.person, room.id, 'notification.withdraw', notice.title);
      return c.json(true);
    });
}
