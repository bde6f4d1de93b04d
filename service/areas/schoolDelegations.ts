/*
 * Lists, creates and revokes the powers that a school delegates to single teachers, for the whole
 * school or one class. A new delegation needs a teacher of that school and at least one power from
 * POWERS. Revoking changes the status and keeps the record, which then no longer shows in the list
 * of active ones.
 */
import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { bodyOf, now, refuse, textOf, type Visit } from '../base/http.ts';
import { personByEmail } from '../people/accounts.ts';
import { isStaff } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import { consoleOf, latest, listed } from '../school/console.ts';
import { POWERS } from '../school/delegations.ts';
import { untilIn } from '../school/hours.ts';
import { maySchool } from '../school/rights.ts';

/** What a school hands to its teachers. */
export function schoolDelegations(platform: Platform) {
  const { delegations, memberships } = platform;
  const { runs, classIn, viewOf, ownIn } = consoleOf(platform);

  return new Hono<Visit>()
    .get('/delegations', (c) => {
      const { school_id } = viewOf(c);
      const { id } = c.var.person;
      // Whoever manages the members sees all delegations of the school; others see just those made
      // to them.
      const isRun = maySchool(platform, c.var.person, 'school.member.manage', { school_id });
      // Expiry does not change the stored status, so a record may still say 'active' after its
      // time and has to be filtered by the clock as well.
      const held = delegations
        .all({ school_id, status: 'active' })
        .filter(({ expires_at }) => !expires_at || expires_at > now())
        .filter(({ delegatee_user_id }) => isRun || delegatee_user_id === id);
      return c.json(listed(c, latest(held)));
    })
    .post('/delegations', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      // Asked before the email is looked up, so that people without this right cannot learn from
      // the answer who teaches here.
      runs(c, school_id);
      const teacher = personByEmail(platform, textOf(form.delegatee_email));
      const place = teacher && memberships.find({ user_id: teacher.id, school_id });
      if (!teacher || !place || !isStaff(place.role))
        return refuse(
          c,
          404,
          '这所学校没有用这个邮箱的老师。',
          'This school has no teacher with this email address.',
        );
      const asked = Array.isArray(form.permissions) ? form.permissions : [];
      // Filtering POWERS, and not the request, drops unknown and repeated entries and keeps a
      // fixed order.
      const permissions = POWERS.filter((power) => asked.includes(power));
      if (!permissions.length) refuse(c, 400, '请至少选择一项权限。', 'Choose a permission.');
      // For max_users_monthly, '30' is stored as 30, while nothing, 0 or text that is no number
      // becomes null.
      return c.json(
        delegations.put({
          id: randomUUID(),
          school_id,
          class_id: classIn(c, school_id, form.class_id),
          delegatee_user_id: teacher.id,
          delegatee_email: teacher.email,
          permissions,
          max_users_monthly: Number(form.max_users_monthly) || null,
          expires_at: untilIn(c, form.expires_at),
          status: 'active',
          created_at: now(),
        }),
      );
    })
    .post('/delegations/:id/revoke', (c) =>
      c.json(delegations.change(ownIn(c, delegations).id, { status: 'revoked' })),
    );
}
