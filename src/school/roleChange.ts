/*
 * Describes a pending change of role and works out the sentences that tell what it brings and what
 * it takes away. The ranks decide what is lost; the two tables supply the texts for each place.
 */
import { textKeys } from '#base/textKey.ts';

/** Who stands later may do all that those before them may, and more. */
const RANKS = {
  school: ['student', 'staff', 'campus_director', 'principal'],
  class: ['student', 'homeroom_teacher'],
  classroom: ['student', 'observer', 'assistant', 'teacher'],
};
type Place = keyof typeof RANKS;

/** Another role for somebody, before the person at the list has agreed to what it means. */
export interface RoleChange {
  place: Place;
  userId: string;
  name: string;
  from: string;
  to: string;
  run: () => Promise<unknown>;
}

const BEGINS: Record<Place, Record<string, string>> = {
  school: textKeys({
    principal: 'They can run the whole school: its members, classes and classrooms.',
    campus_director: 'They can manage the classrooms of the school.',
    staff: 'They work at this school and can be given classes.',
    student: 'They are a student of this school.',
  }),
  class: textKeys({
    homeroom_teacher:
      'They can manage this class and its classrooms, and see the answers to its exams.',
    student: 'They are a student of this class.',
  }),
  classroom: textKeys({
    teacher: 'They can manage this class, and see the answers to its exams.',
    assistant: 'They can set and mark homework, and see how each student is doing.',
    observer: 'They can look at this class, and have nothing to hand in.',
    student: 'They get the tasks, homework and exams of this class.',
  }),
};
/**
 * Roles without an entry have nothing to tell, and effectsOf leaves them out.
 */
const ENDS: Record<Place, Record<string, string>> = {
  school: textKeys({
    principal: 'They can no longer manage the members of the school.',
    campus_director: 'They can no longer manage the classrooms of the school.',
    staff:
      'They lose their classes and classrooms, and what the school has handed to them. Changing the role back does not bring these back.',
  }),
  class: textKeys({
    homeroom_teacher: 'They can no longer manage this class and its classrooms.',
  }),
  classroom: textKeys({
    teacher: 'They can no longer manage this class.',
    assistant: 'They no longer see how the students are doing.',
    student: 'They no longer get its tasks. What they have handed in is kept.',
  }),
};

/** What begins with a change, and what ends. */
export function effectsOf({
  place,
  from,
  to,
}: Pick<RoleChange, 'place' | 'from' | 'to'>): string[] {
  const ranks = RANKS[place];
  // From principal to staff this cuts out campus_director and principal and turns them round, so
  // the greatest loss comes first. Going up cuts out nothing. A role without a rank here, such as
  // staff in a class, has index -1, so everything up to the old role counts as lost.
  const lost = ranks.slice(ranks.indexOf(to) + 1, ranks.indexOf(from) + 1).toReversed();
  // A student holds the lowest rank, so moving up would show no loss. What ends for them is named
  // directly.
  const ended = from === 'student' ? [from] : lost;
  return [BEGINS[place][to], ...ended.map((role) => ENDS[place][role])].filter(Boolean);
}
