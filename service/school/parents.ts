import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import { placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { ParentBinding, Person } from '../records.ts';
import { notify } from './classwork.ts';
import { log } from './logs.ts';

const RELATIONS = ['father', 'mother', 'guardian', 'other'];

export interface Family {
  student: Person;
  parent: Person;
}

const bindingOf = ({ parentBindings }: Platform, { student, parent }: Family) =>
  parentBindings.find({ parent_user_id: parent.id, student_user_id: student.id });

/** A link that was ended comes back by hand only, and never by an old list. */
export const hasEnded = (platform: Platform, family: Family) =>
  bindingOf(platform, family)?.status === 'revoked';

/**
 * Names somebody as the parent of a student. Until they agree they see nothing: an address is soon mistyped. Answers
 * the link, and whether they have to be asked now.
 */
export function nameParent(platform: Platform, family: Family, relation?: unknown) {
  const known = bindingOf(platform, family);
  const isBound = known?.status === 'active';
  const binding = platform.parentBindings.put({
    id: known?.id ?? randomUUID(),
    parent_user_id: family.parent.id,
    student_user_id: family.student.id,
    relation: RELATIONS.find((name) => name === relation) ?? known?.relation ?? 'guardian',
    status: isBound ? 'active' : 'pending',
    created_at: known?.created_at ?? now(),
  });
  return { binding, isAsked: !isBound };
}

/** The parent has agreed, and is shown the way to what they see now. */
export function bindParent(platform: Platform, { id, ...binding }: ParentBinding) {
  const { parent_user_id, student_user_id } = binding;
  const parent = platform.people.get(parent_user_id)!;
  platform.parentBindings.change(id, { status: 'active' });
  for (const { school_id, class_id } of placesOf(platform, student_user_id))
    if (!class_id)
      log(platform, parent, 'parent.bind', { school_id, subject: { id: student_user_id } });
  notify(platform, [parent_user_id], {
    // Whoever reads it gets a sentence in their own language.
    category: 'child',
    title: '',
    text: '',
    link: '/family',
    from_user_id: student_user_id,
  });
}
