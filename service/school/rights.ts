import type { Platform } from '../platform.ts';
import type { Membership, Person } from '../records.ts';

const CLASS = ['class.view', 'class.manage', 'class.member.manage', 'class.task.publish'];
const INSIGHT = ['class.analytics.view', 'class.audit.view'];
const REPORTS = ['student.report.view', 'student.report.export'];

/** What each role may do: in its whole school, or in its class. */
export const ROLE_PERMISSIONS: Record<string, string[]> = {
  principal: [
    'school.view',
    'school.manage',
    'school.member.manage',
    'school.class.manage',
    'school.analytics.view',
    'school.audit.view',
    ...CLASS,
    ...INSIGHT,
    ...REPORTS,
  ],
  campus_director: [
    'school.view',
    'school.class.manage',
    'school.analytics.view',
    ...CLASS,
    ...INSIGHT,
    ...REPORTS,
  ],
  staff: ['school.view'],
  alumni: ['school.view'],
  homeroom_teacher: [...CLASS, ...INSIGHT, ...REPORTS],
  assistant_teacher: ['class.view', 'class.task.publish', 'class.analytics.view'],
  student: ['class.view'],
};

const permissionsOf = ({ role }: Membership) => ROLE_PERMISSIONS[role] ?? [];

/** Where a person has a place now; one that was ended counts no more. */
export const placesOf = ({ memberships }: Platform, user_id: string) =>
  memberships.all({ user_id, status: 'active' });

/** Whose school or class it is decides: a right in a school holds in all its classes. */
export function maySchool(
  platform: Platform,
  person: Person,
  action: string,
  { school_id, class_id }: { school_id?: string | null; class_id?: string | null },
) {
  if (person.role === 'admin') return true;
  const school = school_id ?? (class_id && platform.schoolClasses.get(class_id)?.school_id);
  return placesOf(platform, person.id).some(
    (place) =>
      permissionsOf(place).includes(action) &&
      (place.class_id ? place.class_id === class_id : place.school_id === school),
  );
}

/** A person's rights in all schools, as the client asks for them when it starts. */
export function snapshotOf(platform: Platform, { id, role }: Person) {
  const { schools, schoolClasses, campuses } = platform;
  const places = placesOf(platform, id).flatMap((place) => {
    const school = schools.get(place.school_id);
    const grant = { membership: { role: place.role }, permissions: permissionsOf(place) };
    return school
      ? [{ place, grant: { school: { id: school.id, name: school.name }, ...grant } }]
      : [];
  });
  return {
    global_role: role,
    is_super_admin: role === 'admin',
    schools: places.filter(({ place }) => !place.class_id).map(({ grant }) => grant),
    classes: places.flatMap(({ place, grant }) => {
      const found = place.class_id && schoolClasses.get(place.class_id);
      if (!found) return [];
      const { id: classId, name, grade, campus_id } = found;
      const campus = campuses.get(campus_id);
      return [
        {
          ...grant,
          class: { id: classId, name, grade, campus_id },
          campus: campus ? { id: campus.id, name: campus.name } : null,
        },
      ];
    }),
    delegations: [],
  };
}
