import { randomInt, randomUUID } from 'node:crypto';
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
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { mayAuthor } from '../learning/exams.ts';
import { reportOf } from '../learning/report.ts';
import { permitted } from '../people/access.ts';
import { maskPhone } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomLog, ClassroomRole, ClassroomTask, Person } from '../records.ts';
import {
  classroomsOf,
  mayManage,
  mayTeach,
  participantsOf,
  roleIn,
  studentsOf,
} from '../school/classrooms.ts';
import {
  dashboardOf,
  figuresOf,
  logClassroom,
  needsAttention,
  progressOf,
  notify,
  type Work,
  workOf,
} from '../school/classwork.ts';
import { masteryOf, classWeakPoints } from '../school/mastery.ts';
import { findPerson, readRoster, ROLES, ROSTER_TEMPLATE } from '../school/roster.ts';

const DAY = 86_400;
/** Without signs that are taken for each other. */
const CODE_SIGNS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
const newCode = () =>
  Array.from({ length: 6 }, () => CODE_SIGNS[randomInt(CODE_SIGNS.length)]).join('');

/** What the log says, in Chinese and English. */
const LOG_WORDS: Record<string, [string, string]> = {
  'classroom.create': ['创建了课堂', 'Created the classroom'],
  'classroom.rename': ['课堂改名为“{}”', 'Renamed the classroom to "{}"'],
  'classroom.archive': ['归档了课堂', 'Archived the classroom'],
  'classroom.invite_code.rotate': ['更换了邀请码', 'Replaced the invite code'],
  'exam.publish': ['发布考试“{}”', 'Published the exam "{}"'],
  'assignment.publish': ['布置作业“{}”', 'Set the assignment "{}"'],
  'assignment.extend': ['延长了“{}”的截止时间', 'Extended the deadline of "{}"'],
  'assignment.close': ['关闭了作业“{}”', 'Closed the assignment "{}"'],
  'task.publish': ['发布任务“{}”', 'Published the task "{}"'],
  'task.rename': ['任务改名为“{}”', 'Renamed a task to "{}"'],
  'task.cancel': ['撤回任务“{}”', 'Withdrew the task "{}"'],
  'task.remind': ['提醒完成“{}”', 'Sent a reminder for "{}"'],
  'member.add': ['添加成员{}', 'Added {}'],
  'member.join': ['{}加入课堂', '{} joined'],
  'member.leave': ['{}退出课堂', '{} left'],
  'member.role': ['调整了{}的角色', 'Changed the role of {}'],
  'member.remove': ['移除成员{}', 'Removed {}'],
  'member.import': ['导入 {} 位成员', 'Imported {} members'],
  'notification.send': ['发送通知“{}”', 'Sent the notification "{}"'],
  'notification.withdraw': ['撤回通知“{}”', 'Withdrew the notification "{}"'],
};
const wordsOf = ({ action, subject = '', summary }: ClassroomLog, isChinese: boolean) =>
  summary ?? LOG_WORDS[action]?.[isChinese ? 0 : 1].replace('{}', () => subject);

/** A classroom as its people see it: the code that lets others in is for those who manage it. */
const describedClassroom = (
  platform: Platform,
  person: Person,
  { invite_code, ...room }: Classroom,
) => ({
  ...room,
  ...(mayManage(platform, person, { invite_code, ...room }) && { invite_code }),
});

/** A task as somebody sees it. How the class is doing is for its teachers. */
const describedTask = (
  { task, progress, targets, done, rate }: Work['tasks'][0],
  { id }: Person,
  teaches: boolean,
) => {
  const { completions: _completions, not_for_user_ids: _others, owner: _owner, ...shown } = task;
  return {
    ...shown,
    ...(targets.includes(id) && { user_state: { status: progress.get(id) ?? 'todo' } }),
    ...(teaches && {
      target_student_count: targets.length,
      completed_student_count: done.length,
      completion_rate: rate,
    }),
  };
};

/** Where teachers and students work together. */
export function classrooms(platform: Platform) {
  const {
    assignments,
    assignmentSubmissions,
    classroomLogs,
    classroomMembers,
    classroomNotices,
    classroomTasks,
    notices,
    people,
    rosterImports,
    schoolProfiles,
    store,
  } = platform;
  const rooms = platform.classrooms;

  const within = (may: typeof mayTeach) => (c: Context<Visit>) =>
    permitted(c, rooms, (person, room) => may(platform, person, room));
  const seen = within(
    (_platform, person, room) =>
      mayManage(platform, person, room) || roleIn(platform, person, room) !== null,
  );
  const taught = within(mayTeach);
  const managed = within(mayManage);
  /** New work only comes where there is still a class. */
  const open = (c: Context, room: Classroom) =>
    room.archived
      ? refuse(
          c,
          409,
          '这个课堂已经归档，不能再布置新内容。',
          'This classroom is archived and takes no new work.',
        )
      : room;
  const nameOf = (id: string) => people.get(id)?.name ?? '';
  const titleIn = (c: Context, { title }: Json) =>
    textOf(title).trim() || refuse(c, 400, '请输入标题。', 'Please enter a title.');
  /** A day comes as its midnight in UTC; whatever is due on it is due when it ends here. */
  const dueIn = ({ due_at }: Json) => {
    const seconds = Math.floor(Number(due_at));
    if (!(seconds > 0)) return null;
    const day = new Date(seconds * 1000);
    return seconds % DAY
      ? seconds
      : new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate() + 1).getTime() / 1000 -
          1;
  };
  const taskIn = (c: Context<Visit>, room: Classroom) => {
    const task = classroomTasks.get(c.req.param('task') ?? '');
    return task?.classroom_id === room.id ? task : notFound(c);
  };

  function publish(
    person: Person,
    room: Classroom,
    fields: Pick<ClassroomTask, 'type' | 'title' | 'description' | 'due_at' | 'payload'> &
      Partial<ClassroomTask>,
  ) {
    const task = classroomTasks.put({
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
      { title: task.title, text: task.description, link: `/classroom/${room.id}?tab=tasks` },
    );
    return task;
  }

  /** A student's row in the roster. */
  function profileOf(room: Classroom, work: Work, user_id: string, group: string) {
    const { name = '', email = '', phone = '', last_active_at = 0 } = people.get(user_id) ?? {};
    const profile = schoolProfiles.find({ user_id });
    const [binding] = platform.parentBindings.all({ student_user_id: user_id });
    return {
      user_id,
      name,
      email,
      phone_masked: maskPhone(phone),
      group: group === 'Ungrouped' ? '' : group,
      student_no: textOf(profile?.student_no),
      parent_email: (binding && people.get(binding.parent_user_id)?.email) ?? '',
      last_activity_at: Math.max(0, ...activityOf(room, user_id), last_active_at),
      weak_points: reportOf(platform, user_id, 90).top_knowledge_points.slice(0, 3),
      ...figuresOf(work, user_id),
    };
  }
  const activityOf = (room: Classroom, user_id: string) =>
    assignments
      .all({ classroom_id: room.id })
      .flatMap(({ id: assignment_id }) => assignmentSubmissions.all({ assignment_id, user_id }))
      .map(({ submitted_at }) => submitted_at);

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) =>
      c.json(
        classroomsOf(platform, c.var.person).map((room) =>
          describedClassroom(platform, c.var.person, room),
        ),
      ),
    )
    .post('/', async (c) => {
      const { name, description, meta } = await bodyOf(c);
      if (!mayAuthor(platform, c.var.person)) {
        refuse(
          c,
          403,
          '只有管理员和校长可以创建课堂。',
          'Only administrators and principals can create classrooms.',
        );
      }
      const { school_class_id } = recordOf(meta);
      const schoolClass = platform.schoolClasses.get(textOf(school_class_id));
      if (school_class_id && !schoolClass) return notFound(c);
      const link = {
        school_id: schoolClass?.school_id ?? null,
        school_class_id: schoolClass?.id ?? null,
      };
      const room = rooms.put({
        id: randomUUID(),
        name:
          textOf(name).trim() || refuse(c, 400, '请输入课堂名称。', 'Please name the classroom.'),
        description: textOf(description).trim(),
        invite_code: newCode(),
        owner_id: c.var.person.id,
        ...link,
        archived: false,
        created_at: now(),
      });
      // A principal makes classrooms for the classes of their own school.
      if (schoolClass && !mayManage(platform, c.var.person, { ...room, owner_id: '' })) {
        rooms.delete(room.id);
        return notFound(c);
      }
      logClassroom(platform, c.var.person, room.id, 'classroom.create');
      return c.json(describedClassroom(platform, c.var.person, room));
    })
    .post('/join', async (c) => {
      const { invite_code } = await bodyOf(c);
      const code = textOf(invite_code).trim().toUpperCase();
      const room = code ? rooms.find({ invite_code: code }) : undefined;
      if (!room || room.archived) {
        return refuse(
          c,
          404,
          '没有找到这个邀请码，请核对后重试。',
          'This invite code was not found. Check it and try again.',
        );
      }
      if (!roleIn(platform, c.var.person, room)) {
        addMember(room, c.var.person.id, 'student');
        logClassroom(platform, c.var.person, room.id, 'member.join', c.var.person.name);
      }
      return c.json(describedClassroom(platform, c.var.person, room));
    })

    .get('/:id', (c) => {
      const room = seen(c);
      const { person } = c.var;
      const [manages, teaches] = [
        mayManage(platform, person, room),
        mayTeach(platform, person, room),
      ];
      const isOpen = !room.archived;
      const work = workOf(platform, room);
      // What was given to some of the class is nobody else's business.
      const tasks = work.tasks.filter(
        ({ task }) => teaches || !task.not_for_user_ids?.includes(person.id),
      );
      const logs = manages
        ? classroomLogs.all({ classroom_id: room.id }, { latest: 'created_at', count: 200 })
        : [];
      return c.json({
        classroom: describedClassroom(platform, person, room),
        members: participantsOf(platform, room).map(({ id, user_id, role }) => {
          const { email = '', phone = '' } = people.get(user_id) ?? {};
          const contact = teaches && { email, phone_masked: maskPhone(phone) };
          return { id, user_id, role, status: 'active', name: nameOf(user_id), ...contact };
        }),
        assignments: assignments
          .all({ classroom_id: room.id }, { latest: 'created_at' })
          .map(({ questions: _questions, owner: _owner, ...assignment }) => assignment),
        tasks: tasks.map((task) => describedTask(task, person, teaches)),
        dashboard: {
          ...dashboardOf(platform, room, work),
          task_count: tasks.length,
          ...(teaches && { needs_attention: needsAttention(platform, work) }),
          top_weak_points: classWeakPoints(platform, work),
        },
        permissions: {
          manage_members: manages,
          publish_assignment: teaches && isOpen,
          publish_task: teaches && isOpen,
          send_notification: teaches && isOpen,
          remind_task: teaches && isOpen,
          view_analytics: teaches,
          view_audit: manages,
          view_submissions: teaches,
        },
        can_manage: manages,
        current_user_role:
          roleIn(platform, person, room) ??
          (person.role === 'admin' ? 'system_admin' : 'school_principal'),
        audit_logs: logs.map((entry) => ({
          id: entry.id,
          action: entry.action,
          summary: wordsOf(entry, speaksChinese(c)),
          created_at: entry.created_at,
          actor_name: nameOf(entry.actor_user_id),
          actor_email: people.get(entry.actor_user_id)?.email ?? '',
        })),
      });
    })
    .patch('/:id', async (c) => {
      const { name, description, archived } = await bodyOf(c);
      const room = managed(c);
      const title = name === undefined ? room.name : textOf(name).trim();
      if (!title) return incomplete(c);
      const changed = rooms.change(room.id, {
        name: title,
        ...(description !== undefined && { description: textOf(description).trim() }),
        ...(typeof archived === 'boolean' && { archived }),
      });
      if (title !== room.name)
        logClassroom(platform, c.var.person, room.id, 'classroom.rename', title);
      if (archived === true) logClassroom(platform, c.var.person, room.id, 'classroom.archive');
      return c.json(describedClassroom(platform, c.var.person, changed));
    })
    .delete('/:id', (c) => {
      const { id: classroom_id } = managed(c);
      store.together(() => {
        for (const { id } of assignments.all({ classroom_id })) {
          for (const submission of assignmentSubmissions.all({ assignment_id: id })) {
            assignmentSubmissions.delete(submission.id);
          }
          assignments.delete(id);
        }
        for (const notice of classroomNotices.all({ classroom_id })) withdraw(notice.id);
        for (const records of [classroomTasks, classroomMembers, classroomLogs]) {
          for (const record of records.all({ classroom_id })) records.delete(record.id);
        }
        rooms.delete(classroom_id);
      });
      return c.json(true);
    })
    .post('/:id/leave', (c) => {
      const room = seen(c);
      const { id, name } = c.var.person;
      if (room.owner_id === id || !roleIn(platform, c.var.person, room)) return notFound(c);
      changeMember(room, id, { status: 'removed' });
      logClassroom(platform, c.var.person, room.id, 'member.leave', name);
      return c.json(true);
    })
    .post('/:id/invite-code/rotate', (c) => {
      const room = managed(c);
      logClassroom(platform, c.var.person, room.id, 'classroom.invite_code.rotate');
      return c.json(
        describedClassroom(
          platform,
          c.var.person,
          rooms.change(room.id, { invite_code: newCode() }),
        ),
      );
    })

    .get('/:id/students', (c) => {
      const room = taught(c);
      const work = workOf(platform, room);
      const students = studentsOf(platform, room).map(({ user_id, group }) =>
        profileOf(room, work, user_id, group),
      );
      const groups = Map.groupBy(students, ({ group }) => group || 'Ungrouped');
      return c.json({
        students,
        summary: {
          average_task_completion_rate: dashboardOf(platform, room, work).task_completion_rate,
          missing_assignment_count: students.reduce(
            (sum, { assignment_missing }) => sum + assignment_missing,
            0,
          ),
        },
        groups: [...groups].map(([name, { length: count }]) => ({ name, count })),
      });
    })
    .get('/:id/analytics', (c) => {
      const room = taught(c);
      const work = workOf(platform, room);
      const groups = new Map(
        studentsOf(platform, room).map(({ user_id, group }) => [user_id, group]),
      );
      return c.json({
        dashboard: dashboardOf(platform, room, work),
        risk_students: needsAttention(platform, work).map((student) => ({
          ...student,
          group: groups.get(student.user_id) ?? '',
        })),
      });
    })
    .get('/:id/mastery', (c) => {
      const room = taught(c);
      return c.json(masteryOf(platform, workOf(platform, room)));
    })

    .post('/:id/members', async (c) => {
      const { email, phone, user_id, role } = await bodyOf(c);
      const room = open(c, managed(c));
      const person =
        people.get(textOf(user_id)) ??
        findPerson(platform, { email: textOf(email), phone: textOf(phone) });
      if (!person) {
        return refuse(
          c,
          404,
          '没有找到这个人，请核对后重试。',
          'This person was not found. Check what you typed.',
        );
      }
      if (!ROLES.includes(role as ClassroomRole)) return incomplete(c);
      if (person.id === room.owner_id) return c.json(true);
      changeMember(room, person.id, { role: role as ClassroomRole, status: 'active' });
      logClassroom(platform, c.var.person, room.id, 'member.add', person.name);
      return c.json(true);
    })
    .patch('/:id/members/:member', async (c) => {
      const { role, status } = await bodyOf(c);
      const room = managed(c);
      const member = participantsOf(platform, room).find(({ id }) => id === c.req.param('member'));
      if (!member || member.role === 'owner') return notFound(c);
      const name = nameOf(member.user_id);
      if (status === 'removed') {
        changeMember(room, member.user_id, { status });
        logClassroom(platform, c.var.person, room.id, 'member.remove', name);
      } else if (ROLES.includes(role as ClassroomRole)) {
        changeMember(room, member.user_id, { role: role as ClassroomRole });
        logClassroom(platform, c.var.person, room.id, 'member.role', name);
      } else return incomplete(c);
      return c.json(true);
    })
    .get('/:id/students/import/template', (c) => {
      managed(c);
      return c.body(ROSTER_TEMPLATE, 200, { 'Content-Type': 'text/csv; charset=utf-8' });
    })
    .post('/:id/students/import/preview', async (c) => {
      const { csv_text } = await bodyOf(c);
      const room = open(c, managed(c));
      for (const { id } of rosterImports.all({ owner: c.var.person.id })) rosterImports.delete(id);
      const job = rosterImports.put({
        id: randomUUID(),
        classroom_id: room.id,
        owner: c.var.person.id,
        rows: readRoster(platform, room, textOf(csv_text), speaksChinese(c)).slice(0, 2000),
        status: 'previewed',
        created_at: now(),
      });
      return c.json(describedImport(job));
    })
    .post('/:id/students/import/commit', async (c) => {
      const { job_id } = await bodyOf(c);
      const room = open(c, managed(c));
      const job = rosterImports.get(textOf(job_id));
      if (job?.owner !== c.var.person.id || job.classroom_id !== room.id) return notFound(c);
      if (job.status === 'committed') return c.json(describedImport(job));
      const committed = store.together(() => {
        const rows = job.rows.map((row) => {
          if (row.status === 'error') return row;
          const role = row.role as ClassroomRole;
          if (row.status === 'pending_invite') invite(room, textOf(row.email), role);
          else if (row.user_id !== room.owner_id) {
            changeMember(room, textOf(row.user_id), { role, status: 'active' });
          }
          return { ...row, status: row.status === 'pending_invite' ? row.status : 'imported' };
        });
        const count = rows.filter(({ status }) => status === 'imported').length;
        logClassroom(platform, c.var.person, room.id, 'member.import', String(count));
        return rosterImports.change(job.id, { rows, status: 'committed' });
      });
      return c.json(describedImport(committed));
    })

    .post('/:id/tasks', async (c) => {
      const form = await bodyOf(c);
      const room = open(c, managed(c));
      const isAnnouncement = form.type === 'announcement';
      const task = publish(c.var.person, room, {
        type: isAnnouncement ? 'announcement' : 'practice',
        ...(isAnnouncement && { resource_type: 'announcement' }),
        title: titleIn(c, form),
        description: textOf(form.description).trim(),
        due_at: dueIn(form),
        payload: recordOf(form.payload),
      });
      logClassroom(platform, c.var.person, room.id, 'task.publish', task.title);
      return c.json(task);
    })
    .patch('/:id/tasks/:task', async (c) => {
      const form = await bodyOf(c);
      const room = taught(c);
      const task = taskIn(c, room);
      const changed = classroomTasks.change(task.id, { title: titleIn(c, form) });
      const assignment = assignments.get(task.resource_id ?? '');
      if (assignment) assignments.change(assignment.id, { title: changed.title });
      logClassroom(platform, c.var.person, room.id, 'task.rename', changed.title);
      return c.json(changed);
    })
    .delete('/:id/tasks/:task', (c) => {
      const room = taught(c);
      const { id, title } = taskIn(c, room);
      classroomTasks.delete(id);
      logClassroom(platform, c.var.person, room.id, 'task.cancel', title);
      return c.json(true);
    })
    .post('/:id/tasks/:task/complete', async (c) => {
      const { note } = await bodyOf(c);
      const room = seen(c);
      const { id, completions, resource_type } = taskIn(c, room);
      if (resource_type === 'assignment' || resource_type === 'exam') return incomplete(c);
      const user_id = c.var.person.id;
      if (!completions.some((done) => done.user_id === user_id)) {
        const done = { user_id, completed_at: now(), note: textOf(note).trim() };
        classroomTasks.change(id, { completions: [...completions, done] });
      }
      return c.json(true);
    })
    .post('/:id/tasks/:task/remind', async (c) => {
      const { note } = await bodyOf(c);
      const room = open(c, taught(c));
      const task = taskIn(c, room);
      const progress = progressOf(platform, task);
      const late = studentsOf(platform, room)
        .map(({ user_id }) => user_id)
        .filter((id) => !task.not_for_user_ids?.includes(id))
        .filter((id) => !progress.has(id) || progress.get(id) === 'in_progress');
      const link = `/classroom/${room.id}?tab=tasks`;
      notify(platform, late, {
        title: task.title,
        text: textOf(note).trim() || task.description,
        link,
      });
      logClassroom(platform, c.var.person, room.id, 'task.remind', task.title);
      return c.json({ reminded_count: late.length });
    })
    .post('/:id/assignments', async (c) => {
      const form = await bodyOf(c);
      const room = open(c, taught(c));
      const title = titleIn(c, form);
      const assignment = store.together(() => {
        const made = assignments.put({
          id: randomUUID(),
          classroom_id: room.id,
          owner: c.var.person.id,
          title,
          type: 'homework',
          instructions: textOf(form.instructions).trim(),
          due_at: dueIn(form),
          payload: {},
          created_at: now(),
        });
        publish(c.var.person, room, {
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
      const list = classroomNotices.all(
        { classroom_id: room.id },
        { latest: 'created_at', count: Number(c.req.query('limit')) || 50 },
      );
      return c.json({
        items: list.map(({ id, title, content, created_at }) => {
          const sent = notices.all({ classroom_notice_id: id });
          const read = sent.filter(({ read_at }) => read_at).length;
          const recipient_summary = { total: sent.length, read, unread: sent.length - read };
          return { id, title, content, created_at, recipient_summary };
        }),
      });
    })
    .post('/:id/notifications', async (c) => {
      const form = await bodyOf(c);
      const room = open(c, taught(c));
      const title = titleIn(c, form);
      const content = textOf(form.content).trim();
      const scope = textOf(form.recipient_scope) || 'students';
      const chosen = Array.isArray(form.recipient_user_ids) ? form.recipient_user_ids : [];
      const recipients = participantsOf(platform, room)
        .filter(({ user_id, role }) => {
          if (scope === 'custom') return chosen.includes(user_id);
          return scope === 'all' || (scope === 'staff') === (role !== 'student');
        })
        .map(({ user_id }) => user_id);
      const notice = store.together(() => {
        const sent = classroomNotices.put({
          id: randomUUID(),
          classroom_id: room.id,
          owner: c.var.person.id,
          title,
          content,
          recipient_scope: scope,
          created_at: now(),
        });
        const link = `/classroom/${room.id}`;
        notify(platform, recipients, { title, text: content, link, classroom_notice_id: sent.id });
        if (form.create_task === true && scope !== 'staff') {
          const students = studentsOf(platform, room).map(({ user_id }) => user_id);
          classroomTasks.put({
            id: randomUUID(),
            classroom_id: room.id,
            type: 'announcement',
            resource_type: 'announcement',
            resource_id: sent.id,
            title,
            description: content,
            owner: c.var.person.id,
            status: 'published',
            due_at: null,
            payload: { publisher_type: 'announcement' },
            not_for_user_ids: students.filter((id) => !recipients.includes(id)),
            completions: [],
            created_at: now(),
          });
        }
        logClassroom(platform, c.var.person, room.id, 'notification.send', title);
        return sent;
      });
      return c.json(notice);
    })
    .delete('/:id/notifications/:notice', (c) => {
      const room = taught(c);
      const notice = classroomNotices.get(c.req.param('notice'));
      if (notice?.classroom_id !== room.id) return notFound(c);
      store.together(() => withdraw(notice.id));
      logClassroom(platform, c.var.person, room.id, 'notification.withdraw', notice.title);
      return c.json(true);
    });

  function withdraw(id: string) {
    for (const notice of notices.all({ classroom_notice_id: id })) notices.delete(notice.id);
    for (const task of classroomTasks.all({ resource_id: id })) classroomTasks.delete(task.id);
    classroomNotices.delete(id);
  }

  function addMember(room: Classroom, user_id: string, role: ClassroomRole) {
    changeMember(room, user_id, { role, status: 'active' });
  }

  /** Whoever belongs to the school class has a record here only where something is said of them. */
  function changeMember(
    room: Classroom,
    user_id: string,
    changes: { role?: ClassroomRole; status?: 'active' | 'removed' },
  ) {
    const known = classroomMembers.find({ classroom_id: room.id, user_id });
    classroomMembers.put({
      id: randomUUID(),
      classroom_id: room.id,
      user_id,
      role: null,
      status: 'active',
      created_at: now(),
      ...known,
      ...changes,
    });
  }

  function invite({ id: classroom_id }: Classroom, email: string, role: ClassroomRole) {
    const address = email.toLowerCase();
    const waiting = classroomMembers.all({ classroom_id }).find((known) => known.email === address);
    const place = { classroom_id, user_id: '', email: address, role, created_at: now() };
    classroomMembers.put({ id: randomUUID(), status: 'active', ...waiting, ...place });
  }

  function describedImport({ id, status, rows }: { id: string; status: string; rows: Json[] }) {
    const count = (...states: string[]) =>
      rows.filter((row) => states.includes(textOf(row.status))).length;
    const errors = count('error');
    return {
      job: {
        id,
        status,
        total_count: rows.length,
        valid_count: rows.length - errors,
        error_count: errors,
        created_count: count('imported'),
      },
      rows: rows.map(({ phone: _phone, user_id: _id, ...row }) => row),
    };
  }
}
