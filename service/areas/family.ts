/*
 * Lets a parent list their children and read a report on one of them. Both routes start from the
 * same lookup of active bindings, so a child whose binding is no longer active disappears from
 * both. The report joins learning figures with homework, exams and the homeroom teacher's name.
 */
import { Hono } from 'hono';
import { active, notFound, now, type Visit } from '../base/http.ts';
import { reportOf } from '../learning/report.ts';
import { newestClass, placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

const DAY = 86_400;

/** What parents see of their children, and of nobody else's. */
export function family(platform: Platform) {
  const { assignmentSubmissions, examAttempts, memberships, parentBindings, people } = platform;
  // A binding whose student account no longer exists is skipped, so callers get real people only.
  const childrenOf = ({ id }: Person) =>
    parentBindings
      .all({ parent_user_id: id })
      .filter(({ status }) => status === 'active')
      .map(({ student_user_id }) => people.get(student_user_id))
      .filter((child) => child !== undefined);

  return new Hono<Visit>()
    .use(active)
    .get('/me/children', (c) => {
      // The mask keeps two characters and the part from the @ on: mingli before the @ becomes
      // mi***.
      const children = childrenOf(c.var.person).map(({ id, name, email }) => ({
        id,
        name,
        email_masked: email.replace(/^(.{2})[^@]*/, '$1***'),
      }));
      return c.json({ children, count: children.length });
    })
    .get('/children/:id/report', (c) => {
      // Searching among the parent's own children is the access check here. Somebody else's child
      // gives the same 404 as an unknown id.
      const child = childrenOf(c.var.person).find(({ id }) => id === c.req.param('id'));
      if (!child) return notFound(c);
      // Whole days from 1 to 366. Missing, unreadable or 0 gives 7, -5 gives 1 and 1000 gives 366.
      const days = Math.min(366, Math.max(1, Math.round(Number(c.req.query('days'))) || 7));
      // The window rolls back from this moment, not from midnight: 3 days are 259,200 seconds.
      const since = now() - days * DAY;
      const report = reportOf(platform, child.id, days);
      const handedIn = assignmentSubmissions
        .all({ user_id: child.id })
        .filter(({ submitted_at }) => submitted_at >= since);
      // Trial attempts do not count. An attempt not handed in has no time, is taken as 0 and so
      // falls before the window.
      const exams = examAttempts
        .all({ user_id: child.id })
        .filter(({ is_trial, submitted_at }) => !is_trial && (submitted_at ?? 0) >= since);
      const class_id = newestClass(placesOf(platform, child.id));
      const leads = { class_id, role: 'homeroom_teacher', status: 'active' } as const;
      // Without a class no search is made, and the name below ends up empty.
      const teacher = class_id && memberships.find(leads);
      return c.json({
        ...report,
        homework_submission_count: handedIn.length,
        submitted_exam_count: exams.length,
        homeroom_teacher_name: (teacher && people.get(teacher.user_id)?.name) ?? '',
      });
    });
}
