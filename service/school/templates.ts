/*
 * Turns the role of a membership into the actions it permits. The lists are spread into one
 * another, so an action added to a class list also reaches the campus, school and system
 * templates. templateOf picks the role table by whether the place has a class and then looks up
 * the template, and permissionsOf cuts down what that template grants.
 */
import type { Membership } from '../records.ts';

const CLASS = ['class.view', 'class.manage', 'class.member.manage', 'class.task.publish'];
const WORK = ['class.assignment.grade', 'class.notice.send'];
const INSIGHT = ['class.analytics.view', 'class.audit.view'];
const REPORTS = ['student.report.view', 'student.report.export'];
const OWN = ['student.self.view', 'student.self.submit'];
const PERSONAL = [
  'personal.chat.use',
  'personal.wrongbook.use',
  'personal.knowledge.use',
  'personal.quiz.use',
  'personal.homework.use',
];
const CAMPUS = [
  'school.view',
  'school.class.manage',
  'school.analytics.view',
  ...CLASS,
  ...WORK,
  ...INSIGHT,
  ...REPORTS,
];
const SCHOOL = ['school.manage', 'school.member.manage', 'school.audit.view', ...CAMPUS];

export interface Template {
  id: string;
  scope: 'system' | 'school' | 'class' | 'student' | 'personal';
  control_level: string;
  permissions: string[];
}

/** What each kind of person may do: in a whole school, in a class, or with what is their own. */
const TEMPLATES = {
  system_super_admin: {
    scope: 'system',
    control_level: 'global',
    permissions: ['system.manage', 'system.audit.view', 'system.model.manage', ...SCHOOL],
  },
  school_principal: { scope: 'school', control_level: 'school', permissions: SCHOOL },
  school_campus_director: { scope: 'school', control_level: 'school', permissions: CAMPUS },
  school_staff: { scope: 'school', control_level: 'school', permissions: ['school.view'] },
  homeroom_teacher: {
    scope: 'class',
    control_level: 'class',
    permissions: [...CLASS, ...WORK, ...INSIGHT, ...REPORTS],
  },
  assistant_teacher: {
    scope: 'class',
    control_level: 'class_assist',
    permissions: ['class.view', 'class.task.publish', 'class.analytics.view', ...WORK],
  },
  school_student: {
    scope: 'student',
    control_level: 'student_self',
    permissions: ['class.view', ...OWN],
  },
  school_alumni: {
    scope: 'student',
    control_level: 'student_history',
    permissions: ['student.self.view'],
  },
  ordinary_user: {
    scope: 'personal',
    control_level: 'self',
    permissions: ['student.self.view'],
  },
  personal_features: { scope: 'personal', control_level: 'self', permissions: PERSONAL },
} satisfies Record<string, Omit<Template, 'id'>>;

/**
 * The key of each entry becomes its id, so the id is written once and can't differ from the key.
 */
export const templates: Template[] = Object.entries(TEMPLATES).map(([id, template]) => ({
  id,
  ...template,
}));

/** The roles of a school and of its classes, each with its template. */
const SCHOOL_ROLES: Record<string, keyof typeof TEMPLATES> = {
  principal: 'school_principal',
  campus_director: 'school_campus_director',
  staff: 'school_staff',
  student: 'school_student',
  alumni: 'school_alumni',
};
/**
 * A student stands in both tables, a homeroom teacher in this one alone: without a class that role
 * has no template.
 */
const CLASS_ROLES: Record<string, keyof typeof TEMPLATES> = {
  homeroom_teacher: 'homeroom_teacher',
  assistant_teacher: 'assistant_teacher',
  student: 'school_student',
};

/**
 * hasOwn keeps out inherited names such as 'toString', which a plain lookup or the in operator
 * would accept as a role.
 */
export const isSchoolRole = (role: unknown): role is string =>
  typeof role === 'string' && Object.hasOwn(SCHOOL_ROLES, role);

export const isClassRole = (role: unknown): role is string =>
  typeof role === 'string' && Object.hasOwn(CLASS_ROLES, role);

type Place = Pick<Membership, 'role' | 'class_id'>;

export function templateOf({ role, class_id }: Place): Template | undefined {
  const roles = class_id ? CLASS_ROLES : SCHOOL_ROLES;
  return Object.hasOwn(roles, role) ? { id: roles[role], ...TEMPLATES[roles[role]] } : undefined;
}

/** Who belongs to a school without leading it has rights in the own classes alone. */
export function permissionsOf(place: Place): string[] {
  // A role without a template falls back to school scope and an empty list, so it permits nothing.
  const { scope = 'school', permissions = [] } = templateOf(place) ?? {};
  // A student with a class_id keeps 'class.view'; with a null class_id just the two 'student.self'
  // actions remain. The unfiltered list is the template's own array, so a caller that changed it
  // would change the rights of everyone with that template.
  return place.class_id || scope === 'school'
    ? permissions
    : permissions.filter((action) => !action.startsWith('class.'));
}
