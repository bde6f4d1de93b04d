import { randomInt, randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { refuse, type Visit } from '../base/http.ts';
import { newPerson } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Person, SchoolProfile } from '../records.ts';
import { hasPower, type Power } from './delegations.ts';
import { log } from './logs.ts';
import { takePlace } from './members.ts';
import { maySchool } from './rights.ts';

/** Without those that are mistaken for each other when somebody reads them aloud or types them. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz';
const DIGITS = '23456789';
const pick = (signs: string) => signs[randomInt(signs.length)];

/** "Kf7m-Rw2q-9TxB": each group holds letters and a digit. */
export const newPassword = () =>
  Array.from({ length: 3 }, () => {
    const group = [pick(LETTERS), pick(LETTERS), pick(LETTERS + DIGITS)];
    group.splice(randomInt(4), 0, pick(DIGITS));
    return group.join('');
  }).join('-');

interface NewAccount {
  login: Partial<Person>;
  school_id: string;
  role: string;
  /** The place in a class, if there is one. */
  inClass?: { class_id: string; role: string };
  profile?: Record<string, unknown>;
}

/** Opens an account that belongs to the school, with its places there. */
export function openSchoolAccount(
  platform: Platform,
  actor: Person,
  { login, school_id, role, inClass, profile }: NewAccount,
) {
  return platform.store.together(() => {
    const person = platform.people.put(newPerson(login));
    const user_id = person.id;
    log(platform, actor, 'account.create', { school_id, subject: { id: user_id } });
    takePlace(platform, actor, { school_id, class_id: null, user_id, role });
    if (inClass) takePlace(platform, actor, { school_id, user_id, ...inClass });
    keepProfile(platform, { user_id, school_id, is_issuer: true, ...profile });
    return person;
  });
}

/** Adds to what the school keeps of a person; empty fields change nothing. */
export function keepProfile(
  { schoolProfiles }: Platform,
  {
    user_id,
    school_id,
    ...fields
  }: Pick<SchoolProfile, 'user_id' | 'school_id'> & Partial<SchoolProfile>,
) {
  const known = schoolProfiles.find({ user_id, school_id });
  const filled = Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
  return schoolProfiles.put({
    id: randomUUID(),
    is_issuer: false,
    status: 'active',
    ...known,
    user_id,
    school_id,
    ...filled,
  });
}

/**
 * Whether somebody may close an account or give it a new password. A school can add anybody, so being its
 * member is not enough: the account must come from there.
 */
const mayRunAccount = (
  platform: Platform,
  actor: Person,
  account: Person,
  school_id: string,
  power?: Power,
) =>
  actor.role === 'admin' ||
  (account.role !== 'admin' &&
    (maySchool(platform, actor, 'school.member.manage', { school_id }) ||
      (!!power && isHandedTo(platform, actor, account, school_id, power))) &&
    !!platform.memberships.find({ user_id: account.id, school_id }) &&
    !!platform.schoolProfiles.find({ user_id: account.id, school_id })?.is_issuer);

/** Refuses whoever may not. */
export function requireRunAccount(
  c: Context<Visit>,
  platform: Platform,
  account: Person,
  school_id: string,
  power?: Power,
) {
  if (mayRunAccount(platform, c.var.person, account, school_id, power)) return;
  refuse(
    c,
    403,
    '这个账号不归你的学校管理，请联系管理员。',
    'Your school does not run this account. Ask an administrator.',
  );
}

/** Whether the school has handed this to somebody, for a student of theirs. */
function isHandedTo(
  platform: Platform,
  actor: Person,
  { id: user_id }: Person,
  school_id: string,
  power: Power,
) {
  const places = platform.memberships.all({ user_id, school_id });
  const class_ids = places.flatMap(({ class_id }) => (class_id ? [class_id] : []));
  return (
    places.every(({ role }) => role === 'student') &&
    hasPower(platform, actor, power, { school_id, class_ids })
  );
}
