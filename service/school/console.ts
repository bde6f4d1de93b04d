import type { Context } from 'hono';
import { notFound, refuse, textOf, type Visit } from '../base/http.ts';
import type { Collection, Identified } from '../base/store.ts';
import type { Platform } from '../platform.ts';
import { delegationsOf, hasPower, type Power } from './delegations.ts';
import { maySchool, requireRight } from './rights.ts';

/** A page of a list. Beyond its end stands the last one, so that something open never reads as none. */
export function listed<T>(c: Context, all: T[]) {
  const { limit, offset } = c.req.query();
  const size = Math.max(1, Number(limit) || all.length || 1);
  const last = Math.max(0, Math.ceil(all.length / size) - 1) * size;
  const from = Math.min(Math.max(0, Number(offset) || 0), last);
  return { items: all.slice(from, from + size), pagination: { total: all.length, offset: from } };
}
export const latest = <T extends { created_at: number }>(all: T[]) =>
  all.toSorted((one, other) => other.created_at - one.created_at);

/** What a person sees in the console of a school, and may do there. */
export function consoleOf(platform: Platform) {
  const { memberships, schoolClasses, schools } = platform;

  const refused = (c: Context) =>
    refuse(
      c,
      403,
      '你在这里没有这项权限，请联系学校的校长。',
      'You may not do this here. Ask the principal of the school.',
    );
  const classesOf = (user_id: string, school_id: string) =>
    memberships
      .all({ user_id, school_id, status: 'active' })
      .flatMap(({ class_id }) => (class_id ? [class_id] : []));

  function need(c: Context<Visit>, power: Power, school_id: string, class_ids?: string[]) {
    if (!schools.get(school_id)) notFound(c);
    if (!hasPower(platform, c.var.person, power, { school_id, class_ids })) refused(c);
  }
  const runs = (c: Context<Visit>, school_id: string) =>
    requireRight(c, platform, 'school.member.manage', { school_id });

  /** The class that a form names. None is the whole school. */
  function classIn(c: Context, school_id: string, id: unknown) {
    if (!textOf(id)) return null;
    const found = schoolClasses.get(textOf(id));
    return found?.school_id === school_id ? found.id : notFound(c);
  }
  /**
   * The school whose list is asked for, and which of its classes the person may see; null for all. What is
   * private takes a power of its own.
   */
  function viewOf(c: Context<Visit>, power?: Power) {
    const school_id = c.req.query('school_id') ?? '';
    const { person } = c.var;
    if (!schools.get(school_id)) notFound(c);
    if (maySchool(platform, person, 'school.member.manage', { school_id }))
      return { school_id, classes: null };
    const held = delegationsOf(platform, person).filter((each) => each.school_id === school_id);
    if (!held.length) refused(c);
    const classes = held
      .filter(({ permissions }) => !power || permissions.includes(power))
      .map(({ class_id }) => class_id);
    return { school_id, classes: classes.includes(null) ? null : classes };
  }
  /** What holds for the classes that the person sees, or for the whole school. */
  function inView<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
  ) {
    const { school_id, classes } = viewOf(c);
    return records
      .all({ school_id } as Partial<T>)
      .filter(({ class_id }) => !classes || !class_id || classes.includes(class_id));
  }
  /** A record of a school, and whether the person may change it. */
  function ownIn<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
    power?: Power,
  ): T {
    const record = records.get(c.req.param('id') ?? '') ?? notFound(c);
    const { school_id, class_id } = record;
    if (power) need(c, power, school_id, class_id ? [class_id] : []);
    else runs(c, school_id);
    return record;
  }

  return { classesOf, need, runs, classIn, viewOf, inView, ownIn };
}
