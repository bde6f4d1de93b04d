/*
 * Answers what a person's schools allow them, and lets those who run a school open accounts, reset
 * passwords, close accounts and link parents. It also mounts the permission and console routes,
 * which thereby stand behind the same `active` check. Each change follows one order: find the
 * account or student, check the caller's right over them, refuse special cases, write, then log.
 * The functions at the end derive a person's school state from their places, profiles and
 * delegations afresh for each request.
 */
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  notFound,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { hashPassword } from '../base/passwords.ts';
import { endAllAccess, endOtherSessions } from '../base/sessions.ts';
import { isLastAdministrator } from '../leaving.ts';
import { personByEmail, requireEmail, requireFreeLogin } from '../people/accounts.ts';
import { knowsNoPassword } from '../people/logins.ts';
import { isStaff, newestClass, placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { ParentBinding, Person } from '../records.ts';
import { newPassword, openSchoolAccount, requireRunAccount } from '../school/accounts.ts';
import { refusalOf } from '../school/aiAccess.ts';
import { delegationsOf, hasOpenedEnough, hasPower, type Power } from '../school/delegations.ts';
import { askParent } from '../school/invitations.ts';
import { log, type SchoolAction } from '../school/logs.ts';
import { resumePlaces } from '../school/members.ts';
import { consoleTreeFor } from '../school/organisation.ts';
import { hasEnded } from '../school/parents.ts';
import { maySchool, requireRight, snapshotOf } from '../school/rights.ts';
import { isSchoolRole } from '../school/templates.ts';
import { educationConsole } from './educationConsole.ts';
import { schools } from './schools.ts';

/** What the school lets a person do, and the accounts that it opens for its people. */
export function education(platform: Platform) {
  const { invitations, notices, parentBindings, people, schoolClasses, schoolProfiles } = platform;

  /** An account that the caller may close or give a new password. */
  function accountIn(c: Context<Visit>, school_id: string, power?: Power) {
    const account = people.get(c.req.param('account') ?? '') ?? notFound(c);
    // The check stops the request by itself, so its result isn't used. Only the password route
    // names a power, which lets a delegation count there; closing an account names none.
    requireRunAccount(c, platform, account, school_id, power);
    return account;
  }
  const note = (c: Context<Visit>, action: SchoolAction, school_id: string, { id }: Person) =>
    log(platform, c.var.person, action, { school_id, subject: { id } });

  /** A student of a class that the caller runs, with the school that makes it so. Nobody who works there is one. */
  function studentIn(c: Context<Visit>) {
    const student = people.get(c.req.param('student') ?? '') ?? notFound(c);
    const places = placesOf(platform, student.id);
    // One matching place is enough. Staff places and places that the student has moved on from
    // give the caller no say.
    const run = places.find(
      (place) =>
        !isStaff(place.role) &&
        !place.moved_on &&
        maySchool(platform, c.var.person, 'class.member.manage', place),
    );
    if (!run && c.var.person.role !== 'admin') notFound(c);
    // An administrator may get here without such a place, and the school is then left empty.
    return { student, school_id: run?.school_id ?? '' };
  }
  // The mask keeps the first two characters and the domain: 'maria' before the @ becomes 'ma***'.
  // If the parent's account is gone, the field drops out of the JSON.
  const shown = ({ id, parent_user_id, relation, status }: ParentBinding) => ({
    binding_id: id,
    parent_user_id,
    parent_email_masked: people.get(parent_user_id)?.email.replace(/^(.{0,2})[^@]*/, '$1***'),
    relation,
    status,
  });

  return new Hono<Visit>()
    .use(active)
    .route('/permissions', schools(platform))
    .route('/education', educationConsole(platform))
    .get('/education/me', (c) =>
      c.json({
        ...stateOf(platform, c.var.person, speaksChinese(c)),
        knows_no_password: knowsNoPassword(c.var),
      }),
    )
    .get('/education/ai-access', (c) =>
      c.json(aiAccessOf(platform, c.var.person, speaksChinese(c))),
    )
    .get('/education/organization/tree', (c) => c.json(consoleTreeFor(platform, c.var.person)))

    .post('/education/accounts', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      const class_id = textOf(form.school_class_id);
      if (!platform.schools.get(school_id)) return notFound(c);
      // The class is optional, but a given one must exist and belong to this very school.
      // Otherwise rights in one school could be used to fill a class of another.
      if (class_id && schoolClasses.get(class_id)?.school_id !== school_id) return notFound(c);
      // Kept for later: it decides whether the caller may choose the role of the new account.
      const runsSchool = maySchool(platform, c.var.person, 'school.member.manage', { school_id });
      const class_ids = class_id ? [class_id] : [];
      if (hasOpenedEnough(platform, c.var.person, { school_id, class_ids })) {
        refuse(
          c,
          403,
          '你这个月能创建的账号已经用完，请联系学校的校长。',
          'You have created all the accounts you may this month. Ask the principal of the school.',
        );
      }
      // There are two ways in: a delegated power to create students in this school or class, or
      // the right to manage the school's members.
      if (!hasPower(platform, c.var.person, 'create_student', { school_id, class_ids }))
        requireRight(c, platform, 'school.member.manage', { school_id });
      const name = requireShort(c, 'name', form.name).trim();
      if (!name) refuse(c, 400, '请填写姓名。', 'Please enter a name.');
      const email = requireEmail(c, form.email);
      // Someone who only holds the delegated power gets a student account whatever role they send.
      // An unknown role becomes student as well.
      const role = runsSchool && isSchoolRole(form.school_role) ? form.school_role : 'student';
      // Within a class, every role other than student takes the place of a homeroom teacher.
      const classRole = role === 'student' ? 'student' : 'homeroom_teacher';
      const initial_password = newPassword();
      // The account keeps the hash; the plain password leaves only in the reply, which is why a
      // lost reply needs the repeat handled below.
      const password = await hashPassword(initial_password);
      // Whoever asks again because the answer got lost still has to see a password.
      const key = textOf(form.key);
      const made = personByEmail(platform, email);
      const isSame = schoolProfiles.find({ user_id: made?.id ?? '', school_id })?.key === key;
      // A repeat is recognised by a non-empty key that matches the profile in this school, and
      // only until the account has first been used. It gets a new password for the same account,
      // so one from an earlier reply stops working.
      if (key && made && isSame && !made.last_active_at) {
        people.change(made.id, { password });
        return c.json({ user: { id: made.id, email, name }, initial_password });
      }
      // This has to follow the repeat above, whose email is already taken by the account that the
      // first try made.
      requireFreeLogin(c, platform, { email });
      // The person must change the password at first sign-in unless the form says exactly `false`.
      const account = openSchoolAccount(platform, c.var.person, {
        login: {
          name,
          email,
          password,
          must_change_password: form.force_password_change !== false,
        },
        school_id,
        role,
        inClass: class_id ? { class_id, role: classRole } : undefined,
        profile: { student_no: requireShort(c, 'name', form.student_no).trim(), key },
      });
      return c.json({ user: { id: account.id, email, name }, initial_password });
    })
    .post('/education/accounts/:account/reset-password', async (c) => {
      const school_id = textOf((await bodyOf(c)).school_id);
      const account = accountIn(c, school_id, 'reset_student_password');
      const { id, name, email } = account;
      const initial_password = newPassword();
      const password = await hashPassword(initial_password);
      // The caller knows this password, so the owner has to replace it. Access that is already
      // open ends right after the change.
      people.change(id, { password, must_change_password: true });
      endAllAccess(platform, id);
      note(c, 'account.password', school_id, account);
      return c.json({ user: { id, email, name }, initial_password });
    })
    .post('/education/accounts/:account/login-status', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      // Anything but `true` closes the account, a missing field included.
      const login_enabled = form.enabled === true;
      const account = accountIn(c, school_id);
      const isOwn = account.id === c.var.person.id;
      // Both guards concern closing only. Without them an administrator could lock themselves out
      // or leave the platform with nobody in charge.
      if (!login_enabled && (isOwn || isLastAdministrator(platform, account))) {
        refuse(
          c,
          409,
          '不能停用自己的账号，也不能停用最后一位管理员。',
          'You cannot disable your own account or the last administrator.',
        );
      }
      // It would shut them out there, too.
      const isElsewhere = placesOf(platform, account.id).some(
        (place) => place.school_id !== school_id && place.role !== 'alumni',
      );
      // Having graduated from another school doesn't count as belonging there, and platform
      // administrators are exempt. Opening an account is never held back by this.
      if (!login_enabled && isElsewhere && c.var.person.role !== 'admin') {
        refuse(
          c,
          409,
          '对方也在别的学校，账号不能停用。如果已经离开你们学校，请在学校成员里用“移除”。',
          'They belong to another school, too, so you cannot disable their account. If they have left yours, use "Remove" in the list of school members.',
        );
      }
      // The school that closed the account is remembered, and forgotten once it is opened again.
      people.change(account.id, {
        login_enabled,
        closed_by_school: login_enabled ? null : school_id,
      });
      // Opening brings back the places in this school; closing ends the sessions, so that nobody
      // stays signed in to a closed account.
      if (login_enabled) resumePlaces(platform, account.id, school_id);
      else endOtherSessions(platform, account.id);
      note(c, login_enabled ? 'account.enable' : 'account.disable', school_id, account);
      return c.json({ user_id: account.id, login_enabled });
    })

    .get('/education/students/:student/parent', (c) => {
      const { student } = studentIn(c);
      // Revoked links stay stored but are not shown.
      const bindings = parentBindings
        .all({ student_user_id: student.id })
        .filter(({ status }) => status !== 'revoked');
      return c.json({ bindings: bindings.map(shown) });
    })
    .post('/education/students/:student/parent/invite', async (c) => {
      const { parent_email, relation } = await bodyOf(c);
      const { student, school_id } = studentIn(c);
      // The parent needs an account already, since the link is made between two existing people.
      const parent = personByEmail(platform, textOf(parent_email));
      if (!parent) {
        return refuse(
          c,
          404,
          '这个邮箱还没有注册，请家长先注册账号。',
          'This email has no account yet. Ask the parent to sign up first.',
        );
      }
      if (parent.id === student.id) {
        refuse(c, 400, '学生不能是自己的家长。', 'A student cannot be their own parent.');
      }
      const family = { student, parent };
      // A list names no relation, and may be older than what was decided since.
      if (!relation && hasEnded(platform, family)) {
        refuse(
          c,
          409,
          '这位家长谢绝过，或者关联已经解除。要再次邀请，请用“家长关联”。',
          'This parent has declined or is no longer linked. To ask again, use "Parent binding".',
        );
      }
      // Naming a relation marks a deliberate request and goes ahead even after an earlier refusal.
      // The answer shows the link with the email masked.
      return c.json(shown(askParent(platform, c.var.person, { ...family, school_id }, relation)));
    })
    .delete('/education/students/:student/parent/:parent', (c) => {
      const { student, school_id } = studentIn(c);
      const match = { student_user_id: student.id, parent_user_id: c.req.param('parent') };
      const binding = parentBindings.find(match) ?? notFound(c);
      // The link is kept as revoked instead of being deleted. Its open invitations and the
      // parent's notices about this child go, so nothing is left there to accept.
      parentBindings.change(binding.id, { status: 'revoked' });
      invitations.deleteAll({ parent_binding_id: binding.id });
      const told = { owner: binding.parent_user_id, from_user_id: student.id, category: 'child' };
      notices.deleteAll(told);
      note(c, 'parent.revoke', school_id, student);
      return c.json(true);
    });
}

function stateOf(platform: Platform, person: Person, isChinese: boolean) {
  const roles = placesOf(platform, person.id).map(({ role }) => role);
  // Being principal of any one school is enough. A homeroom teacher without a delegation gets the
  // console but not the management of accounts.
  const manages = person.role === 'admin' || roles.includes('principal');
  const helps = delegationsOf(platform, person).length > 0;
  return {
    profiles: profilesOf(platform, person),
    permission_snapshot: snapshotOf(platform, person),
    console_access: {
      can_use_console: manages || helps || roles.includes('homeroom_teacher'),
      can_manage_accounts: manages || helps,
    },
    ai_access: aiAccessOf(platform, person, isChinese),
  };
}

/** What the schools keep of a person, with what follows from the account and the places there. */
function profilesOf(platform: Platform, { id, name, login_enabled, must_change_password }: Person) {
  const places = placesOf(platform, id);
  return platform.schoolProfiles.all({ user_id: id }).map((profile) => {
    // The role comes from the place without a class, which stands for the school as a whole, while
    // the class comes from `newestClass`. With no places left in that school, the role is
    // undefined.
    const held = places.filter(({ school_id }) => school_id === profile.school_id);
    return {
      ...profile,
      name,
      role: held.find(({ class_id }) => !class_id)?.role,
      school_class_id: newestClass(held),
      login_enabled,
      force_password_change: must_change_password,
    };
  });
}

function aiAccessOf(platform: Platform, person: Person, isChinese: boolean) {
  // Only the first profile is reported. Without one the value is null, not undefined, so the field
  // stays in the JSON.
  const [profile = null] = profilesOf(platform, person);
  const refusal = refusalOf(platform, person);
  const scope = profile ? 'education_scope_ok' : 'no_education_scope';
  // A refusal gives the reason first, then being an administrator, then whether a profile exists.
  // An administrator without a profile who isn't refused reads `system_admin`.
  return {
    allowed: !refusal,
    reason: refusal?.reason ?? (person.role === 'admin' ? 'system_admin' : scope),
    message: refusal?.text[isChinese ? 0 : 1] ?? '',
    profile,
  };
}
