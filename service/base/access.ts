import type { Platform } from '../platform.ts';
import type { Person, Resource } from '../records.ts';
import { isRecord } from './http.ts';

interface Guarded {
  owner?: unknown;
  access_control?: unknown;
}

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
