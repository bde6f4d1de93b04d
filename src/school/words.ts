/*
 * Turns the keys that the permission service uses for roles, actions, steps and the like into
 * texts for the workspace. `labelOf` looks a key up within one kind, because the same key can mean
 * different things: `school` is 'School-level scope' as a scope and 'This school' as a control.
 * `reasonOf` explains a step by its key and status. Both fall back to what the service sent. The
 * steps in `REASONS` are the ones labelled under `step`, and `SIMULATED` takes its entries from
 * `action`; no type ties them together, so a new key has to be added to each.
 */
import { textKeys } from '#base/textKey.ts';

/** How the workspace calls what the service names by a key. */
const LABELS = {
  role: textKeys({
    principal: 'Principal',
    campus_director: 'Campus director',
    staff: 'Staff',
    student: 'Student',
    homeroom_teacher: 'Homeroom Teacher',
    assistant_teacher: 'Assistant Teacher',
    alumni: 'Alumni',
  }),
  account: textKeys({
    admin: 'School - Administrator',
    user: 'School - User',
    pending: 'Not active yet',
  }),
  status: textKeys({ active: 'School - Active', disabled: 'Disabled', archived: 'Archived' }),
  template: textKeys({
    system_super_admin: 'System Super Admin',
    school_principal: 'School Principal',
    school_campus_director: 'Campus Director',
    school_staff: 'School Staff',
    homeroom_teacher: 'Homeroom Teacher',
    school_student: 'School Student',
    assistant_teacher: 'Assistant Teacher',
    school_alumni: 'Alumni',
    education_delegation: 'Delegated access',
    ordinary_user: 'Ordinary User',
    personal_features: 'Personal Learning Features',
  }),
  scope: textKeys({
    system: 'System scope',
    school: 'School-level scope',
    class: 'Class-level scope',
    student: 'Student resource scope',
    personal: 'Personal scope',
  }),
  control: textKeys({
    global: 'Site-wide control',
    school: 'This school',
    campus: 'This campus',
    class: 'This class',
    class_assist: 'Class assistance',
    student_self: 'Self',
    student_history: 'Past learning records',
    delegated: 'Delegated access',
    self: 'Personal',
  }),
  action: textKeys({
    'system.manage': 'Manage system',
    'system.audit.view': 'View system audit',
    'system.model.manage': 'Manage models',
    'school.view': 'View school',
    'school.manage': 'Manage school',
    'school.member.manage': 'Manage school members',
    'school.class.manage': 'Manage school classes',
    'school.analytics.view': 'View school analytics',
    'school.notice.send': 'Send school notices',
    'school.audit.view': 'View school audit',
    'class.view': 'View class',
    'class.manage': 'Manage class',
    'class.member.manage': 'Manage class members',
    'class.task.publish': 'Publish class tasks',
    'class.assignment.grade': 'Grade class assignments',
    'class.exam.manage': 'Manage class exams',
    'class.analytics.view': 'View class analytics',
    'class.notice.send': 'Send class notices',
    'class.audit.view': 'View class audit',
    'student.self.view': 'View own learning resources',
    'student.self.submit': 'Submit own tasks',
    'student.report.view': 'View student report',
    'student.report.export': 'Export student report',
    'personal.chat.use': 'Use personal chat',
    'personal.wrongbook.use': 'Use personal wrongbook',
    'personal.knowledge.use': 'Use personal knowledge base',
    'personal.quiz.use': 'Use personal quiz generation',
    'personal.homework.use': 'Use personal homework grading',
  }),
  section: textKeys({ teaching: 'Teaching Resources', exam: 'Exams and Proctoring' }),
  resource: textKeys({
    classrooms: 'Live classrooms',
    classroom_tasks: 'Live classroom tasks',
    assignments: 'Assignments',
    assignment_submissions: 'Assignment Submissions',
    notifications: 'Teaching Notices',
    exams: 'Exams',
    exam_attempts: 'Exam answer sheets',
    exam_proctor_events: 'Proctor Events',
    exam_report_snapshots: 'Exam Reports',
    mastery_evidence: 'Mastery Evidence',
  }),
  step: textKeys({
    system_admin: 'System admin override',
    personal_owner: 'Personal resource ownership',
    school_role: 'School role',
    school_scope: 'School-level scope',
    class_role: 'Class role',
    class_scope: 'Class-level scope',
    student_self: 'Student self scope',
    parent_binding: 'Parent binding',
    account: 'School - Account',
    final_decision: 'Final decision',
  }),
  verdict: textKeys({ pass: 'Pass', fail: 'Fail', info: 'Informational note' }),
  binding: textKeys({ active: 'Bound', pending: 'Waiting for the parent' }),
  imported: textKeys({
    created: 'Import - New',
    updated: 'Import - Known',
    pending: 'Import - Pending',
    error: 'Import - Mistake',
  }),
};

/** What the service adds to its names later shows as it comes. */
export const labelOf = (kind: keyof typeof LABELS, key = ''): string => {
  // Widened to plain string keys, since `key` comes from the service and needn't be one that the
  // literal type of this kind knows.
  const labels: Record<string, string> = LABELS[kind];
  // `Object.hasOwn` keeps out names that objects inherit: with `labels[key] ?? key`, a key such as
  // 'constructor' would give a function instead of a text. So ('role', 'staff') gives 'Staff',
  // ('role', 'tutor') gives 'tutor', and a left-out key gives the empty string.
  return Object.hasOwn(labels, key) ? labels[key] : key;
};

/** What can be tried out for somebody, in the order of the list. */
export const SIMULATED = [
  'school.view',
  'school.manage',
  'school.member.manage',
  'school.class.manage',
  'school.analytics.view',
  'school.audit.view',
  'class.view',
  'class.manage',
  'class.member.manage',
  'class.task.publish',
  'class.analytics.view',
  'class.audit.view',
  'student.report.view',
  'student.report.export',
  'personal.chat.use',
];

/** Why a step speaks for an action, and why it doesn't; one text where that makes no difference. */
const REASONS: Record<string, string | [string, string]> = textKeys({
  system_admin: 'The system admin has full control over every school and personal scope.',
  personal_owner: [
    "The personal feature action targets this user's own resource.",
    "The personal feature action targets another user's resource.",
  ],
  school_role: [
    "This user's school role is {{role}}, and the action is included in that role.",
    'This user has no role in the current school, or that role does not include this action.',
  ],
  school_scope: 'This action needs a school scope, but no school was provided.',
  class_role: [
    "This user's class role is {{role}}, and the action is included in that role.",
    'This user has no role in the current class, or that role does not include this action.',
  ],
  class_scope: 'This action needs a class scope, but no class was selected.',
  student_self: [
    'The checked user is the subject student.',
    'The checked user is not the subject student, so teacher or principal scope is required.',
  ],
  parent_binding: 'This user is bound to the student as a parent.',
  account: 'This account is disabled or not active yet, so it can do nothing.',
  final_decision: [
    'The unified permission layer allowed the action.',
    'The unified permission layer denied the action.',
  ],
});

/**
 * Picks the text for one step of a permission check. The text comes back as it stands in
 * `REASONS`, with `{{role}}` still in it for the role steps, so whoever shows it has to supply the
 * role.
 */
export function reasonOf({
  key,
  status,
  message = '',
}: {
  key: string;
  /**
   * Only 'pass' is told apart; 'fail', 'info' and whatever else may come count as not passed.
   */
  status: string;
  /**
   * Matters only for a key without an entry in `REASONS`; for a known key it is dropped, even if
   * it says more.
   */
  message?: string;
}) {
  // An unknown step without a message ends up as the empty string, not as undefined.
  const reason = Object.hasOwn(REASONS, key) ? REASONS[key] : message;
  // A pair holds the reason for the action first and the one against it second. For
  // 'student_self', 'pass' takes index 0, 'The checked user is the subject student.', and 'info'
  // takes index 1. A single text, or the service's message, is the same for each status.
  return typeof reason === 'string' ? reason : reason[status === 'pass' ? 0 : 1];
}
