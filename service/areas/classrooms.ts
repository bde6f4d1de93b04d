/*
 * Serves the routes for classrooms themselves: making, joining, viewing, changing and leaving
 * them, managing members and importing students from a roster. Handlers for an existing room get
 * it through `seen`, `taught` or `managed`, so the permission is checked before the room is used.
 * What goes back to the client depends on the reader, with the invite code, contact details and
 * logs held back from those without the matching right. An import takes two calls: the preview
 * stores a job, and the commit works from the rows in that job. The routes of `classroomWork` are
 * mounted last under the same paths.
 */
import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import {
  active,
  bodyOf,
  incomplete,
  notFound,
  now,
  recordOf,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { studentsIn } from '../learning/classStudents.ts';
import { hasOpenMarks, mayAuthor } from '../learning/exams.ts';
import { maskPhone } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomRole, Person } from '../records.ts';
import { classroomLogsOf, logClassroom } from '../school/classroomLogs.ts';
import {
  changeMember,
  classroomsOf,
  groupOf,
  joinByCode,
  mayEnter,
  mayManage,
  mayTeach,
  newCode,
  participantsOf,
  removeClassroom,
  roleIn,
  roomWhere,
  standingIn,
  studentsOf,
  whileOpen,
} from '../school/classrooms.ts';
import {
  dashboardOf,
  figuresOf,
  isFor,
  describedTask,
  needsAttention,
  resourceOf,
  workOf,
} from '../school/classwork.ts';
import { acceptByCode, seat, waitingFor } from '../school/invitations.ts';
import { classWeakPoints, masteryOf } from '../school/mastery.ts';
import {
  describedImport,
  findPerson,
  readRoster,
  ROLES,
  ROSTER_TEMPLATE,
  takeRoster,
} from '../school/roster.ts';
import { classroomWork } from './classroomWork.ts';

/** A classroom as its people see it: the code that lets others in is for those who manage it. */
const describedClassroom = (
  platform: Platform,
  person: Person,
  { invite_code, ...room }: Classroom,
) => ({
  ...room,
  ...(mayManage(platform, person, { invite_code, ...room }) && { invite_code }),
});

/** Where teachers and students work together. */
export function classrooms(platform: Platform) {
  const { assignments, exams, invitations, people, rosterImports, store } = platform;
  const rooms = platform.classrooms;

  // Each takes the request and gives back its room if the person passes the rule named here.
  // Entering is enough to view a classroom, teaching opens the students' results, and managing is
  // needed for members, settings and the invite code.
  const seen = roomWhere(platform, mayEnter);
  const taught = roomWhere(platform, mayTeach);
  const managed = roomWhere(platform, mayManage);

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
      // An id that matches no class is refused rather than ignored. Without any id the classroom
      // is made on its own, with both links null.
      if (school_class_id && !schoolClass) return notFound(c);
      const link = {
        school_id: schoolClass?.school_id ?? null,
        school_class_id: schoolClass?.id ?? null,
      };
      // Stored before the school check below, which takes the room back out if it fails.
      const room = rooms.put({
        id: randomUUID(),
        name:
          requireShort(c, 'name', name).trim() ||
          refuse(c, 400, '请输入课堂名称。', 'Please name the classroom.'),
        description: requireShort(c, 'text', description).trim(),
        invite_code: newCode(),
        owner_id: c.var.person.id,
        ...link,
        archived: false,
        created_at: now(),
      });
      // A principal makes classrooms for the classes of their own school.
      if (schoolClass && !mayManage(platform, c.var.person, { ...room, owner_id: '' })) {
        // The check was made on a copy with a blank owner, so having just created the room doesn't
        // count in the person's favour. The log entry comes only after this point, so a room that
        // is taken back leaves none.
        rooms.delete(room.id);
        return notFound(c);
      }
      logClassroom(platform, c.var.person, room.id, 'classroom.create');
      return c.json(describedClassroom(platform, c.var.person, room));
    })
    .post('/join', async (c) => {
      const { invite_code } = await bodyOf(c);
      // Blanks around the code and lower case don't matter: ` ab12 ` is looked up as `AB12`.
      const code = textOf(invite_code).trim().toUpperCase();
      const guesser = `class ${c.var.person.id}`;
      // Counted before the lookup and taken back once a room is found, so only wrong codes add up
      // against a person.
      platform.guesses.count(c, guesser);
      const room = code ? rooms.find({ invite_code: code }) : undefined;
      // An archived classroom gets the same answer as a code that doesn't exist, so the reply
      // doesn't give away that the room is there.
      if (!room || room.archived) {
        return refuse(
          c,
          404,
          '没有找到这个邀请码，请核对后重试。',
          'This invite code was not found. Check it and try again.',
        );
      }
      platform.guesses.takeBack(guesser);
      // This has to come before `roleIn`: a role gained by accepting an invitation is then seen
      // there, and `joinByCode` is skipped. Someone who is already in simply gets the classroom
      // back, without a second log entry.
      acceptByCode(platform, c.var.person, room);
      if (!roleIn(platform, c.var.person, room)) {
        if (!joinByCode(platform, c.var.person, room)) {
          refuse(
            c,
            403,
            '老师把你移出了这个课堂，邀请码不能再用。想回来，请老师重新添加你。',
            'A teacher removed you from this classroom, so its code no longer works for you. Ask a teacher to add you again.',
          );
        }
        logClassroom(platform, c.var.person, room.id, 'member.join', c.var.person);
      }
      return c.json(describedClassroom(platform, c.var.person, room));
    })

    .get('/:id', (c) => {
      const room = seen(c);
      const { person } = c.var;
      // These two answers shape the whole reply: `teaches` opens contact details, all tasks and
      // the students needing attention, while `manages` opens pending invitations and the logs.
      const [manages, teaches] = [
        mayManage(platform, person, room),
        mayTeach(platform, person, room),
      ];
      const isOpen = !room.archived;
      // Worked out once and handed to the dashboard, the personal figures and the weak points, so
      // that they all count from the same state.
      const work = workOf(platform, room);
      // Teachers see every task, students only those meant for them. `task_count` below uses this
      // list too and so can differ from one reader to the next.
      const tasks = work.tasks.filter(({ task }) => teaches || isFor(task, person.id));
      // Counts that grow with each wrong answer would tell which one it was.
      const known = work.tasks.filter(({ task }) => {
        // A task without an exam behind it always stays in. A student's weak points leave out an
        // exam until `hasOpenMarks` holds for it; teachers get them all.
        const exam = exams.get(resourceOf(task));
        return teaches || !exam || hasOpenMarks(exam);
      });
      return c.json({
        classroom: describedClassroom(platform, person, room),
        members: participantsOf(platform, room).map(({ id, user_id, role }) => {
          // A member whose account can't be found is still listed, with an empty name.
          const { name = '', email = '', phone = '' } = people.get(user_id) ?? {};
          // For students this is false, and spreading false adds no fields. Teachers get the phone
          // number only in its masked form.
          const contact = teaches && { email, phone_masked: maskPhone(phone) };
          return { id, user_id, role, status: 'active', name, ...contact };
        }),
        // Who was asked to come and hasn't answered, for those who may take that back.
        ...(manages && { waiting: waitingFor(platform, room) }),
        assignments: assignments
          .all({ classroom_id: room.id }, { latest: 'created_at' })
          .map(({ questions: _questions, owner: _owner, ...assignment }) => assignment),
        tasks: tasks.map((task) => describedTask(task, person, teaches)),
        dashboard: {
          ...dashboardOf(platform, room, work),
          task_count: tasks.length,
          // A student reads these beside their own tasks.
          ...(work.students.includes(person.id) && figuresOf(work, person.id)),
          ...(teaches && { needs_attention: needsAttention(platform, work) }),
          top_weak_points: classWeakPoints(platform, { ...work, tasks: known }),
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
        current_user_role: standingIn(platform, person, room),
        audit_logs: manages ? classroomLogsOf(platform, room, speaksChinese(c)) : [],
        server_time: Date.now() / 1000,
      });
    })
    .patch('/:id', async (c) => {
      const { name, description, archived } = await bodyOf(c);
      const room = managed(c);
      // A name that was left out keeps the present one, while a name of blanks alone is turned
      // down below.
      const title =
        name === undefined ? room.name : requireShort(c, 'name', name, room.name).trim();
      if (!title) return incomplete(c);
      // Only what was sent is changed. Sending the present `archived` value again is ignored, so
      // `archived_at` moves only when the state really switches.
      const changed = rooms.change(room.id, {
        name: title,
        ...(description !== undefined && {
          description: requireShort(c, 'text', description, room.description).trim(),
        }),
        ...(typeof archived === 'boolean' &&
          archived !== room.archived && { archived, archived_at: now() }),
      });
      // Compared with the room as it was read before the change, so saving the same name leaves no
      // entry in the log.
      if (title !== room.name)
        logClassroom(platform, c.var.person, room.id, 'classroom.rename', title);
      if (changed.archived !== room.archived) {
        const step = changed.archived ? 'classroom.archive' : 'classroom.restore';
        logClassroom(platform, c.var.person, room.id, step);
      }
      return c.json(describedClassroom(platform, c.var.person, changed));
    })
    .delete('/:id', (c) => {
      removeClassroom(platform, managed(c));
      return c.json(true);
    })
    .post('/:id/leave', (c) => {
      const room = seen(c);
      const { id } = c.var.person;
      // The owner can't leave their own classroom, and someone who may enter without having a role
      // in it has nothing to leave.
      if (room.owner_id === id || !roleIn(platform, c.var.person, room)) return notFound(c);
      // Not barred, so the invite code lets them back in later. Being removed by a manager bars
      // them instead.
      changeMember(platform, room, id, { status: 'removed', barred: false });
      logClassroom(platform, c.var.person, room.id, 'member.leave', c.var.person);
      return c.json(true);
    })
    .post('/:id/invite-code/rotate', (c) => {
      // Joining looks a room up by its present code, so the old one stops working as soon as the
      // new one is stored. Members keep their places.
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

    .get('/:id/students', (c) => c.json(studentsIn(platform, taught(c))))
    .get('/:id/analytics', (c) => {
      const room = taught(c);
      const work = workOf(platform, room);
      // Groups by user id, so that each student at risk can be shown with theirs; whoever has none
      // gets an empty text.
      const groups = new Map(
        studentsOf(platform, room).map((one) => [one.user_id, groupOf(platform, room, one)]),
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
      const room = whileOpen(c, managed(c));
      // An id that is found wins; email and phone are used only when it leads to nobody.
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
      // The cast checks nothing at run time, so the role from the body is tested against the list
      // before it is used.
      if (!ROLES.includes(role as ClassroomRole)) return incomplete(c);
      // The owner is in the room already. Stopping here keeps `seat` from giving them a lesser
      // role, and the caller still gets a plain success.
      if (person.id === room.owner_id) return c.json(true);
      // `seat` tells whether the person is in the room now; otherwise the log speaks of an
      // invitation.
      const isIn = seat(platform, c.var.person, room, person, role as ClassroomRole);
      const action = isIn ? 'member.add' : 'member.invite';
      logClassroom(platform, c.var.person, room.id, action, person);
      return c.json(true);
    })
    .patch('/:id/members/:member', async (c) => {
      const { role, status } = await bodyOf(c);
      const room = managed(c);
      // The path may carry the id of an invitation or of a member. Invitations are tried first,
      // and `removed` takes one back without touching any membership.
      const asked = invitations.get(c.req.param('member'));
      if (asked?.classroom_id === room.id && status === 'removed')
        return c.json(invitations.delete(asked.id));
      const member = participantsOf(platform, room).find(({ id }) => id === c.req.param('member'));
      // The owner's place can be neither removed nor changed through this route.
      if (!member || member.role === 'owner') return notFound(c);
      const subject = { id: member.user_id };
      // When both are sent, `removed` wins and the role is ignored.
      if (status === 'removed') {
        // `barred` is what makes the invite code fail for them afterwards; a manager can still add
        // them again by hand.
        changeMember(platform, room, member.user_id, { status, barred: true });
        logClassroom(platform, c.var.person, room.id, 'member.remove', subject);
        // They have read the code, and don't come back by it.
        if (member.role === 'teacher') rooms.change(room.id, { invite_code: newCode() });
      } else if (ROLES.includes(role as ClassroomRole)) {
        const person = people.get(member.user_id) ?? notFound(c);
        // A false result means that the new role wasn't given at once, so the log records an
        // invitation instead of a change of role.
        const isChanged = seat(platform, c.var.person, room, person, role as ClassroomRole);
        const action = isChanged ? 'member.role' : 'member.invite';
        logClassroom(platform, c.var.person, room.id, action, subject);
      } else return incomplete(c);
      return c.json(true);
    })
    .get('/:id/students/import/template', (c) => {
      // Called only for its check; the template is the same for every classroom.
      managed(c);
      return c.body(ROSTER_TEMPLATE, 200, { 'Content-Type': 'text/csv; charset=utf-8' });
    })
    .post('/:id/students/import/preview', async (c) => {
      const { csv_text } = await bodyOf(c);
      const room = whileOpen(c, managed(c));
      const rows = await readRoster(
        platform,
        c.var.person,
        room,
        textOf(csv_text),
        speaksChinese(c),
      );
      // A person has one import at a time: a new preview drops their earlier jobs, including those
      // for other classrooms, and committing one of those then finds nothing.
      rosterImports.deleteAll({ owner: c.var.person.id });
      const job = rosterImports.put({
        id: randomUUID(),
        classroom_id: room.id,
        owner: c.var.person.id,
        rows,
        status: 'previewed',
        created_at: now(),
      });
      return c.json(describedImport(job));
    })
    .post('/:id/students/import/commit', async (c) => {
      const { job_id } = await bodyOf(c);
      const room = whileOpen(c, managed(c));
      const job = rosterImports.get(textOf(job_id));
      // A job can be committed only by the person who previewed it and only into the classroom it
      // was read for.
      if (job?.owner !== c.var.person.id || job.classroom_id !== room.id) return notFound(c);
      // Committing twice, by a double click for instance, returns the first result and doesn't
      // take the rows again.
      if (job.status === 'committed') return c.json(describedImport(job));
      const rows = await takeRoster(platform, c.var.person, room, job.rows);
      // While the roster was being taken in, a new preview may have deleted this job, so it is
      // looked up again before it is changed.
      if (!rosterImports.get(job.id)) return notFound(c);
      const committed = store.together(() => {
        // Only rows that really came in are counted: three rows of which two were imported are
        // logged as 2.
        const count = rows.filter(({ status }) => status === 'imported').length;
        logClassroom(platform, c.var.person, room.id, 'member.import', String(count));
        return rosterImports.change(job.id, { rows, status: 'committed' });
      });
      return c.json(describedImport(committed));
    })
    .route('/', classroomWork(platform));
}
