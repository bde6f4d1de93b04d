import type { Context } from 'hono';
import { isRecord, type Json, notFound, refuse, type Visit } from '../base/http.ts';
import { hashPassword } from '../base/passwords.ts';
import {
  closeSession,
  endAllAccess,
  endOtherSessions,
  hasJustSignedIn,
  startSession,
} from '../base/sessions.ts';
import type { Collection, Identified } from '../base/store.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import {
  maskPhone,
  personByEmail,
  requireCode,
  requireEmail,
  requireFreeLogin,
  requireOwner,
  requirePassword,
  requirePhone,
  sessionAnswer,
} from './accounts.ts';
import { movePicture } from './pictures.ts';
import { isStaff } from './places.ts';

/** The school has given this person a new password, which they never saw: they have just come by a code. */
export const knowsNoPassword = ({ person, session }: Visit['Variables']) =>
  person.must_change_password && !!session?.by_code && hasJustSignedIn(session);

/** Answers what the client says of it: whether an API key has ended with the old password. */
export async function changePassword(
  c: Context<Visit>,
  platform: Platform,
  form: Json,
  wanted: unknown,
) {
  const { person, session } = c.var;
  requirePassword(c, wanted);
  const spend = knowsNoPassword(c.var) ? () => {} : await requireOwner(c, platform, form);
  const password = await hashPassword(wanted);
  spend();
  const key_ended = !!platform.people.get(person.id)?.api_key_id;
  platform.people.change(person.id, { password, must_change_password: false });
  endAllAccess(platform, person.id, session?.id);
  return { key_ended };
}

export async function resetPassword(
  c: Context,
  platform: Platform,
  person: Person | undefined,
  wanted: string,
) {
  const password = await hashPassword(wanted);
  // Deleted since the code went out.
  if (!person || !platform.people.get(person.id)) return notFound(c);
  platform.people.change(person.id, { password, must_change_password: false });
  endAllAccess(platform, person.id);
  return true;
}

export const phoneBindingOf = ({ phone }: Person) => ({
  bound: !!phone,
  phone: phone ? maskPhone(phone) : null,
  direct_code_supported: true,
});

/** Binds a number that is proven by its code. Only another code gives up the one that was bound before. */
export async function bindPhone(c: Context<Visit>, platform: Platform, given: unknown, form: Json) {
  const { person } = c.var;
  const phone = requirePhone(c, given);
  const spend = await requireOwner(c, platform, { ...form, ...(person.phone && { password: '' }) });
  requireCode(c, platform, phone, 'bind', form.code);
  requireFreeLogin(c, platform, { phone });
  spend();
  return phoneBindingOf(platform.people.change(person.id, { phone }));
}

/** Another address to sign in with, in place of the one of now. */
export async function changeEmail(c: Context<Visit>, platform: Platform, form: Json) {
  const email = requireEmail(c, form.new_email);
  const current_code = form.current_email_code;
  const spend = await requireOwner(c, platform, { password: form.password, current_code });
  requireCode(c, platform, email, 'bind', form.new_email_code);
  requireFreeLogin(c, platform, { email });
  spend();
  platform.people.change(c.var.person.id, { email });
  return { email };
}

/**
 * Binds an e-mail address that is proven by its code. When it has an account already, the phone
 * number and everything the person wrote move there, and the session goes on as that account.
 */
export async function bindEmail(c: Context<Visit>, platform: Platform, form: Json) {
  const { people } = platform;
  const { person, session, token } = c.var;
  const email = requireEmail(c, form.email);
  const spend = await requireOwner(c, platform, form);
  requireCode(c, platform, email, 'bind', form.code);

  const other = personByEmail(platform, email);
  if (!other || other.id === person.id) {
    const ticket = {
      session_ticket: token,
      scheme: 'Bearer',
      valid_until: session?.expires_at,
    };
    spend();
    const changed = people.change(person.id, { email });
    return sessionAnswer(platform, changed, ticket, { merged_account: false, email });
  }
  if (other.phone || person.email || !other.login_enabled) {
    refuse(
      c,
      409,
      '这个邮箱属于另一个账号，请换一个。',
      'This email belongs to another account. Use a different one.',
    );
  }
  spend();
  endOtherSessions(platform, person.id, session?.id);
  const merged = inherit(platform, person, other);
  const ticket = startSession(c, platform, merged);
  if (session) {
    platform.realtime.handOver(session.id, ticket.session_ticket);
    closeSession(platform, session.id);
  }
  return sessionAnswer(platform, merged, ticket, {
    merged_account: true,
    email,
    phone_masked: maskPhone(merged.phone),
  });
}

const ROLES = ['admin', 'user', 'pending'] as const;

/** Makes one account of two: `to` has everything that `from` wrote, built, was given and had set. */
function inherit(platform: Platform, from: Person, to: Person): Person {
  const { people, store } = platform;
  return store.together(() => {
    joinPlaces(platform, from.id, to.id);
    store.relink('people', new Map([[from.id, to.id]]));
    people.delete(from.id);
    const filled = Object.entries(to).map(([field, value]) => {
      const before = from[field as keyof Person];
      if (isRecord(value) && isRecord(before)) return [field, joined(before, value)];
      return [field, value === '' || value === null ? before : value];
    });
    return people.put({
      ...from,
      ...Object.fromEntries(filled),
      // One of them may still wait for its activation, or run the administration.
      role: ROLES.find((role) => [from.role, to.role].includes(role))!,
      avatar: movePicture(platform, from, to),
    });
  });
}

interface Place {
  status: string;
  role?: string | null;
}

const worthOf = ({ status, role }: Place) =>
  (status === 'active' ? 3 : 0) + (role ? 1 + Number(isStaff(role)) : 0);

/** Who had a place with both accounts has it once, or could never leave it: as `to`, unless `from` has more of it. */
function joinPlaces(platform: Platform, from: string, to: string) {
  const { classroomMembers, memberships, parentBindings, schoolProfiles } = platform;
  function join<T extends Identified & Place>(
    records: Collection<T>,
    whose: keyof T,
    where: (keyof T)[],
  ) {
    for (const one of records.all({ [whose]: from } as Partial<T>)) {
      const place = Object.fromEntries(where.map((field) => [field, one[field]]));
      const other = records.find({ ...place, [whose]: to } as Partial<T>);
      if (other) records.delete(worthOf(one) > worthOf(other) ? other.id : one.id);
    }
  }
  join(classroomMembers, 'user_id', ['classroom_id']);
  join(memberships, 'user_id', ['school_id', 'class_id']);
  join(parentBindings, 'student_user_id', ['parent_user_id']);
  join(parentBindings, 'parent_user_id', ['student_user_id']);
  const issued = (user_id: string, school_id: string) =>
    !!schoolProfiles.find({ user_id, school_id })?.is_issuer;
  for (const user_id of [from, to]) {
    for (const { id, school_id } of schoolProfiles.all({ user_id })) {
      // Half of it is the person's own now: no school may give it another password.
      if (!issued(from, school_id) || !issued(to, school_id)) {
        schoolProfiles.change(id, { is_issuer: false });
      }
    }
  }
  // What a school has frozen stays frozen.
  for (const { id, school_id } of schoolProfiles.all({ user_id: from })) {
    if (schoolProfiles.find({ user_id: to, school_id })) schoolProfiles.delete(id);
  }
}

/** What both have set counts as `to` has it. */
function joined(from: Json, to: Json): Json {
  const both = Object.entries(to).map(([key, value]) => {
    const before = from[key];
    return [key, isRecord(before) && isRecord(value) ? joined(before, value) : value];
  });
  return { ...from, ...Object.fromEntries(both) };
}
