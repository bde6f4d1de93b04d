/*
 * Gathers what those who run schools see of them: structure, staff, members and totals.
 * `organisationFor` picks the schools by right, reads the parts of each once, loads the facts
 * about all their people together, and then searches and pages in memory. `consoleTreeFor` adds
 * the schools a person reaches only through delegations. `membersIn` lists a single school or
 * class, including those invited. People in both kinds of list are reduced by `contactOf`, so
 * phone numbers go out masked.
 */
import { maskedContact, maskPhone } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import {
  type Membership,
  type Person,
  PERSON_FACTS,
  type PersonFacts,
  type School,
} from '../records.ts';
import { delegationsOf } from './delegations.ts';
import { homeroomTeachersIn } from './members.ts';
import { maySchool } from './rights.ts';

/** Who leads comes first. */
const ORDER = ['principal', 'campus_director', 'homeroom_teacher', 'assistant_teacher', 'staff'];
/**
 * `indexOf` gives -1 for a role that isn't listed; adding 1 makes that 0, and `||` turns it into
 * 6, behind "staff" at 5.
 */
const rankOf = ({ role }: Membership) => ORDER.indexOf(role) + 1 || ORDER.length + 1;

/** The schools that a person runs, each with its structure and its staff. */
export function organisationFor(
  platform: Platform,
  person: Person,
  { query = '', from = 0, count = 50 },
) {
  const { campuses, people, schoolClasses, schools } = platform;
  // The right is checked before anything else, so search, groups and counts work only on schools
  // that the person runs.
  const run = schools
    .all()
    .filter(({ id }) => maySchool(platform, person, 'school.class.manage', { school_id: id }))
    .map((school) => ({ school, ...partsOf(platform, school) }));
  // Needed before the search, which also looks at names and email addresses. Somebody with places
  // in two schools is asked for once.
  const facts = factsOf(platform, run);
  const wanted = query.trim().toLowerCase();
  const groups = run
    .filter((parts) => !wanted || searchTextOf(parts, facts).includes(wanted))
    .slice(from, from + count)
    .map((parts) => groupOf(parts, facts));

  // Totals cover every school the person runs, whatever the search or page: with 60 schools and a
  // `count` of 50, the summary still says 60.
  const sum = (records: typeof campuses | typeof schoolClasses) =>
    run.reduce((total, { school }) => total + records.count({ school_id: school.id }), 0);
  // `facts` has one entry per person, so a user with places in two schools is subtracted only once
  // from the number of users.
  const isOrdinary = ({ role }: PersonFacts) => role === 'user';
  const summary = {
    school_count: run.length,
    campus_count: sum(campuses),
    class_count: sum(schoolClasses),
    // Who belongs to no school is no business of a school.
    personal_user_count:
      person.role === 'admin'
        ? people.count({ role: 'user' }) - [...facts.values()].filter(isOrdinary).length
        : 0,
  };
  return { groups, summary };
}

/**
 * What the school console works on: the schools that a person runs, and the places where a school has
 * handed something to them, without those who belong there.
 */
export function consoleTreeFor(platform: Platform, person: Person) {
  const { campuses, schoolClasses, schools } = platform;
  // No page limit here: `isRun` looks through these groups, and a school cut off by paging could
  // turn up again among `others`.
  const run = organisationFor(platform, person, { count: Infinity });
  const isRun = (school_id: string) => run.groups.some(({ school }) => school.id === school_id);
  const handed = Map.groupBy(delegationsOf(platform, person), ({ school_id }) => school_id);
  // A school that is both run and delegated appears once, with its full group. A delegation whose
  // school is no longer found adds nothing.
  const others = [...handed].flatMap(([school_id, held]) => {
    const school = schools.get(school_id);
    if (!school || isRun(school_id)) return [];
    // A delegation for one class shows that class alone; one without a class, or one that permits
    // moving students, opens all classes of the school.
    const classes = schoolClasses.all({ school_id }).filter(({ id }) =>
      held.some(
        ({ class_id, permissions }) =>
          // Who moves students chooses where they go.
          !class_id || class_id === id || permissions.includes('transfer_student'),
      ),
    );
    return [{ school, campuses: campuses.all({ school_id }), classes }];
  });
  // Takes out the three totals that delegated schools add to; what remains in `summary` is passed
  // on unchanged.
  const { school_count, campus_count, class_count, ...summary } = run.summary;
  const sum = (count: (group: (typeof others)[number]) => number) =>
    others.reduce((total, group) => total + count(group), 0);
  // The groups from `others` have no `members`, `grade_departments` or `summary`, so whoever reads
  // the tree must allow for their absence.
  return {
    groups: [...run.groups, ...others],
    summary: {
      ...summary,
      school_count: school_count + others.length,
      campus_count: campus_count + sum((group) => group.campuses.length),
      class_count: class_count + sum((group) => group.classes.length),
    },
  };
}

/** A school with thousands of members is read once. */
function partsOf(platform: Platform, { id: school_id }: School) {
  const { campuses, gradeDepartments, memberships, schoolClasses } = platform;
  return {
    campuses: campuses.all({ school_id }),
    departments: gradeDepartments.all({ school_id }),
    classes: schoolClasses.all({ school_id }),
    places: memberships.all({ school_id }),
  };
}
type Parts = ReturnType<typeof partsOf> & { school: School };
type Facts = Map<string, PersonFacts>;

function factsOf({ people }: Platform, schools: Parts[]): Facts {
  const ids = new Set(schools.flatMap(({ places }) => places.map(({ user_id }) => user_id)));
  return new Map(people.brief([...ids], PERSON_FACTS).map((member) => [member.id, member]));
}

/** All that a school is found by. */
function searchTextOf({ school, places, campuses, departments, classes }: Parts, facts: Facts) {
  const names = [...campuses, ...departments, ...classes].map(({ name }) => name);
  const contacts = places.map(({ user_id }) => {
    const { name = '', email = '' } = facts.get(user_id) ?? {};
    return `${name}\n${email}`;
  });
  // Line breaks keep neighbouring names apart: "ab" followed by "cd" is not found by "bc". Lower
  // case matches the query, which was lowered by the caller.
  return [school.name, school.code, ...names, ...contacts].join('\n').toLowerCase();
}

function groupOf({ school, places, campuses, departments, classes }: Parts, facts: Facts) {
  // Places without a class stand for the school itself, so a teacher with three classes is counted
  // once. Students are in `member_count` although the list of members leaves them out.
  const own = places.filter(({ class_id }) => !class_id);
  const leading = homeroomTeachersIn(places);
  return {
    school: { id: school.id, name: school.name, code: school.code },
    summary: {
      campus_count: campuses.length,
      grade_department_count: departments.length,
      class_count: classes.length,
      member_count: own.length,
    },
    campuses,
    grade_departments: departments,
    classes: classes.map((schoolClass) => ({
      ...schoolClass,
      homeroom_teacher_id: leading.get(schoolClass.id) ?? null,
    })),
    // Students come by the thousand; `membersIn` has them.
    members: shown(
      own.filter(({ role }) => role !== 'student'),
      (id) => facts.get(id),
    ),
  };
}

/**
 * Everybody in a school, or in a class of it, and who has been asked to come: they are "waiting", and somebody who is
 * to have another role there has it as `asked_role`.
 */
export function membersIn(platform: Platform, circle: Circle) {
  const { invitations, memberships, people } = platform;
  const places = memberships.all(circle);
  // Holds one invitation per person; if there are several in the circle, the last one read wins.
  const asked = new Map(
    invitations.all(circle).map((invitation) => [invitation.user_id, invitation]),
  );
  const ids = new Set([...places, ...asked.values()].map(({ user_id }) => user_id));
  const known = new Map(people.brief([...ids], PERSON_FACTS).map((member) => [member.id, member]));
  const members = shown(places, (id) => known.get(id)).map((member) => {
    const role = asked.get(member.user_id)?.role;
    return role ? { ...member, asked_role: role } : member;
  });
  // Somebody who already has a place here is not listed a second time as waiting; their invitation
  // shows only as `asked_role`.
  const here = new Set(places.map(({ user_id }) => user_id));
  // Until they have a place here, the masked contact stands where the email would be, and
  // `login_enabled` is true whatever the account says. Invitations to people without facts are
  // skipped.
  const waiting = [...asked.values()].flatMap(({ id, user_id, role }) => {
    const facts = known.get(user_id);
    if (!facts || here.has(user_id)) return [];
    const user = { ...contactOf(facts), email: maskedContact(facts), login_enabled: true };
    return [{ id, user_id, role, status: 'waiting', user }];
  });
  return [...waiting, ...members];
}
export type Circle = Pick<Membership, 'school_id' | 'class_id'> & { user_id?: string };

/**
 * `toSorted` leaves the given list untouched and keeps people of equal rank in the order they came
 * in.
 */
const shown = (places: Membership[], factsOf: (id: string) => PersonFacts | undefined) =>
  places
    .toSorted((one, other) => rankOf(one) - rankOf(other))
    .map((place) => memberOf(place, factsOf(place.user_id)));

/**
 * Without facts the place is still listed, with `user` undefined, so readers must be ready for
 * that.
 */
const memberOf = ({ id, user_id, role, status }: Membership, facts: PersonFacts | undefined) => ({
  id,
  user_id,
  role,
  status,
  user: facts && contactOf(facts),
});

export const contactOf = ({ id, name, email, phone, login_enabled }: PersonFacts) => ({
  id,
  name,
  email,
  phone_masked: maskPhone(phone),
  // From an index it comes as a number.
  login_enabled: Boolean(login_enabled),
});
