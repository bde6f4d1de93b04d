/*
 * Stores the schools with their places, classes and memberships, the profiles and the ties between
 * parents and children, and in a second step the word lists with their alerts and audit entries.
 * The nested JSON is taken apart into flat records that point to each other by id. The principal's
 * account must exist before, since pending ties are sent out as invitations in that name.
 */
import { newPerson } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type {
  AuditEntry,
  Campus,
  GradeDepartment,
  Membership,
  ParentBinding,
  Person,
  SafetyAlert,
  School,
  SchoolClass,
  SchoolProfile,
  SensitiveWord,
} from '../records.ts';
import { invite } from '../school/invitations.ts';
import { world } from './world.ts';

/**
 * The two ids are left out because the place where a member is listed supplies them.
 */
type Member = Omit<Membership, 'school_id' | 'class_id'>;
interface SchoolWorld {
  people: (Pick<Person, 'id' | 'name' | 'email' | 'created_at'> & {
    login_enabled?: boolean;
  })[];
  schools: (School & {
    campuses: Campus[];
    grade_departments: GradeDepartment[];
    classes: (SchoolClass & { members: Member[] })[];
    members: Member[];
  })[];
  profiles: (SchoolProfile & { user?: { id: string } })[];
  parent_bindings: (ParentBinding & { binding_id: string })[];
}

/** Two schools with everybody who belongs to them. Who has no password yet sets one by a code. */
export function seedSchools(platform: Platform) {
  const { people, schools, campuses, gradeDepartments, schoolClasses, memberships } = platform;
  const { schoolProfiles, parentBindings } = platform;
  const {
    people: others,
    schools: stored,
    profiles,
    parent_bindings,
  } = world<SchoolWorld>('school');

  for (const { id, name, email, created_at, login_enabled = true } of others) {
    // An account may log in unless the data says otherwise.
    people.put(newPerson({ id, name, email, created_at, login_enabled, password: null }));
  }
  // The nested lists are split off, so the school's own record holds none of them.
  for (const { campuses: places, grade_departments, classes, members, ...school } of stored) {
    const school_id = school.id;
    schools.put({ ...school, created_at: school.created_at ?? 0 });
    for (const campus of places) campuses.put({ ...campus, school_id });
    for (const department of grade_departments) gradeDepartments.put({ ...department, school_id });
    // Without a class, the membership is one in the school itself. Those listed in a class get
    // both ids below, so one person can have several memberships.
    for (const member of members) memberships.put({ ...member, school_id, class_id: null });
    for (const { members: inClass, ...schoolClass } of classes) {
      schoolClasses.put({ ...schoolClass, school_id });
      for (const member of inClass)
        memberships.put({ ...member, school_id, class_id: schoolClass.id });
    }
  }
  // Role, class and login stand with the places and the account.
  for (const {
    user,
    role: _,
    school_class_id: _class,
    login_enabled: _login,
    ...profile
  } of profiles) {
    // Some profiles carry the id themselves, others only inside the nested user.
    const user_id = profile.user_id ?? user?.id;
    schoolProfiles.put({ ...profile, user_id, is_issuer: true });
  }
  for (const {
    binding_id,
    parent_user_id,
    student_user_id,
    relation,
    status,
    created_at,
  } of parent_bindings) {
    // The fields are named one by one, so anything else in the data stays out, and binding_id
    // becomes the id.
    parentBindings.put({
      id: binding_id,
      parent_user_id,
      student_user_id,
      relation,
      status,
      created_at,
    });
    const offer = { user_id: parent_user_id, role: 'parent', parent_binding_id: binding_id };
    // Only a tie that is still pending needs an invitation. It carries the id of the tie stored
    // just above, so the order of the two matters.
    if (status === 'pending') invite(platform, people.get('principal')!, offer);
  }
}

/** What the schools' words have found among the questions of their students. */
export function seedSafety({ auditEntries, safetyAlerts, sensitiveWords }: Platform) {
  const found = world<{ words: SensitiveWord[]; alerts: SafetyAlert[]; entries: AuditEntry[] }>(
    'safety',
  );
  for (const word of found.words) sensitiveWords.put(word);
  for (const alert of found.alerts) safetyAlerts.put(alert);
  for (const entry of found.entries) auditEntries.put(entry);
}
