import type { Context } from 'hono';
import type { Platform } from '../platform.ts';
import type { Person, Resource } from '../records.ts';
import { isRecord, notFound, type Visit } from './http.ts';
import type { Collection, Identified } from './store.ts';

interface Guarded {
  owner?: unknown;
  access_control?: unknown;
}

/**
 * The record that the address names, or another one, for whoever has the right to it. Everybody else is
 * told that it does not exist.
 */
export function permitted<T extends Identified>(
  c: Context<Visit>,
  records: Collection<T>,
  may: (person: Person, record: T) => boolean,
  id = c.req.param('id') ?? '',
): T {
  const record = records.get(id);
  return record && may(c.var.person, record) ? record : notFound(c);
}

/** The same for what belongs to one person alone. */
export const mine = <T extends Identified & { owner: string }>(
  c: Context<Visit>,
  records: Collection<T>,
  id?: string,
) => permitted(c, records, (person, { owner }) => owner === person.id, id);

/** Without a rule a model or knowledge base is everybody's; an empty rule leaves it to its owner. */
export function mayUse(person: Person, thing: Guarded | undefined, right = 'read') {
  if (person.role === 'admin' || !thing || thing.owner === person.id) return true;
  const rule = thing.access_control;
  if (rule == null) return right === 'read';
  const grant = isRecord(rule) ? rule[right] : null;
  return isRecord(grant) && Array.isArray(grant.user_ids) && grant.user_ids.includes(person.id);
}

/** Whoever may read a knowledge base may read its files. */
export const mayReadFile = ({ knowledgeBases }: Platform, person: Person, file: Resource) =>
  file.owner === person.id ||
  person.role === 'admin' ||
  knowledgeBases.all().some((base) => base.file_ids.includes(file.id) && mayUse(person, base));
