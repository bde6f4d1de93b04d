import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { ParentBinding, Person } from '../records.ts';
import { notify } from './classwork.ts';
import { log } from './logs.ts';

const RELATIONS = ['father', 'mother', 'guardian', 'other'];

/** Makes somebody the parent of a student, and tells them once. */
export function linkParent(
  platform: Platform,
  actor: Person,
  { student, parent, ...place }: { student: Person; parent: Person; school_id: string },
  relation?: unknown,
): ParentBinding {
  const { parentBindings, store } = platform;
  const pair = { parent_user_id: parent.id, student_user_id: student.id };
  const known = parentBindings.find(pair);
  return store.together(() => {
    if (known?.status !== 'active') {
      log(platform, actor, 'parent.bind', { ...place, subject: { id: student.id } });
      notify(platform, [parent.id], {
        // Whoever reads it gets a sentence in their own language.
        category: 'child',
        title: '',
        text: '',
        link: '/family',
        from_user_id: student.id,
      });
    }
    return parentBindings.put({
      id: known?.id ?? randomUUID(),
      ...pair,
      relation: RELATIONS.find((name) => name === relation) ?? known?.relation ?? 'guardian',
      status: 'active',
      created_at: known?.created_at ?? now(),
    });
  });
}
