import { maskPhone } from '../areas/accounts.ts';
import type { Platform } from '../platform.ts';
import {
  type Membership,
  type Person,
  PERSON_FACTS,
  type PersonFacts,
  type School,
} from '../records.ts';
import { maySchool } from './rights.ts';

/** Who leads comes first. */
const ORDER = ['principal', 'campus_director', 'homeroom_teacher', 'assistant_teacher', 'staff'];
const rankOf = ({ role }: Membership) => ORDER.indexOf(role) + 1 || ORDER.length + 1;

/** The schools that a person runs, each with its structure and everybody in it. */
export function organisationFor(
  platform: Platform,
  person: Person,
  { query = '', from = 0, count = 50 },
) {
  const { campuses, people, schoolClasses, schools } = platform;
  const run = schools
    .all()
    .filter(({ id }) => maySchool(platform, person, 'school.class.manage', { school_id: id }));
  const wanted = query.trim().toLowerCase();
  const facts = factsOf(platform, run);
  const groups = run
    .filter((school) => !wanted || textOf(platform, school, facts).includes(wanted))
    .slice(from, from + count)
    .map((school) => groupOf(platform, school, facts));

  const sum = (records: typeof campuses | typeof schoolClasses) =>
    run.reduce((total, { id }) => total + records.count({ school_id: id }), 0);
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

/** Everybody with a place in one of these schools, read at once. */
function factsOf({ memberships, people }: Platform, schools: School[]) {
  const ids = schools.flatMap(({ id }) => memberships.all({ school_id: id }));
  const members = people.brief([...new Set(ids.map(({ user_id }) => user_id))], PERSON_FACTS);
  return new Map<string, PersonFacts>(members.map((member) => [member.id, member]));
}

function partsOf(platform: Platform, { id: school_id }: School) {
  const { campuses, gradeDepartments, memberships, schoolClasses } = platform;
  return {
    campuses: campuses.all({ school_id }),
    grade_departments: gradeDepartments.all({ school_id }),
    classes: schoolClasses.all({ school_id }),
    places: memberships.all({ school_id }),
  };
}

/** All that a school is found by. */
function textOf(platform: Platform, school: School, facts: Map<string, PersonFacts>) {
  const { places, ...parts } = partsOf(platform, school);
  const names = Object.values(parts)
    .flat()
    .map(({ name }) => name);
  const members = places.map(({ user_id }) => facts.get(user_id));
  const contacts = members.map((member) => `${member?.name ?? ''}\n${member?.email ?? ''}`);
  return [school.name, school.code, ...names, ...contacts].join('\n').toLowerCase();
}

function groupOf(platform: Platform, school: School, facts: Map<string, PersonFacts>) {
  const { campuses, grade_departments, classes, places } = partsOf(platform, school);
  const within = Map.groupBy(
    places.toSorted((one, other) => rankOf(one) - rankOf(other)),
    ({ class_id }) => class_id,
  );
  const membersIn = (class_id: string | null) =>
    (within.get(class_id) ?? []).map((place) => memberOf(place, facts.get(place.user_id)));
  const members = membersIn(null);
  return {
    school: { id: school.id, name: school.name, code: school.code },
    summary: {
      campus_count: campuses.length,
      grade_department_count: grade_departments.length,
      class_count: classes.length,
      member_count: members.length,
    },
    campuses,
    grade_departments,
    classes: classes.map((schoolClass) => ({ ...schoolClass, members: membersIn(schoolClass.id) })),
    members,
  };
}

export const memberOf = (
  { id, user_id, role, status }: Membership,
  facts: PersonFacts | undefined,
) => ({ id, user_id, role, status, user: facts && contactOf(facts) });

export const contactOf = ({ id, name, email, phone, login_enabled }: PersonFacts) => ({
  id,
  name,
  email,
  phone_masked: maskPhone(phone),
  // From an index it comes as a number.
  login_enabled: Boolean(login_enabled),
});
