/*
 * Types the requests and answers of the classroom endpoints and wraps each endpoint in one
 * function. A function fills its ids into a `path` template and passes it to a client: `csv` for
 * the one answer that is read as a file, `learning` for the others. The interfaces are checked by
 * the compiler alone, and nothing here tests an answer at run time, so the many optional fields
 * have to be handled where they are used. An import takes two calls: the preview answers with a
 * job, and the commit takes that job's id.
 */
import type { Assignment, ClassroomTask } from '#api/learning/classroomTasks.ts';
import { path, readAnswer, sessionClient } from '#api/request.ts';

// Times are Unix seconds, rates lie between 0 and 1.

const learning = sessionClient();

export interface Classroom {
  id: string;
  name: string;
  description?: string;
  invite_code?: string;
  owner_id?: string;
  /** It can be read, and takes no new work. */
  archived?: boolean;
}
/**
 * Also the type of the role in `ClassroomMemberForm` and `updateClassroomMember`, so a value added
 * here can be sent as well as received.
 */
export type ClassroomRole = 'owner' | 'teacher' | 'assistant' | 'observer' | 'student';

/**
 * Carries two ids, both plain strings, so the compiler won't notice when `id` and `user_id` are
 * swapped.
 */
export interface ClassroomMember {
  id: string;
  user_id: string;
  name?: string;
  email?: string;
  phone_masked?: string;
  role: ClassroomRole;
  /** "removed" once removed, "waiting" until they agree. */
  status?: string;
}
/**
 * Shared by the dashboard, the analytics and, through `ClassroomStudentProfile`, the roster: a
 * field changed here changes in all three.
 */
export interface StudentFigures {
  user_id: string;
  name?: string;
  email?: string;
  phone_masked?: string;
  group?: string;
  task_completion_rate?: number;
  assignment_missing?: number;
}
export interface ClassroomDashboard {
  student_count?: number;
  task_count?: number;
  overdue_task_count?: number;
  /**
   * Zero is a real rate, so falling back to `completion_rate` has to test for absence with `??`.
   * With `||`, a 0 here would be passed over.
   */
  task_completion_rate?: number;
  /** Older services send it in place of `task_completion_rate`. */
  completion_rate?: number;
  /**
   * Needs converting before any arithmetic: as a string, "85" + 5 gives "855".
   */
  average_exam_score?: number | string;
  needs_attention?: StudentFigures[];
  top_weak_points?: { name: string; count: number }[];
  task_type_counts?: Record<string, number>;
  task_status_counts?: Record<string, number>;
}
/** What the user may do in a classroom. */
export interface ClassroomPermissions {
  /**
   * Every right is optional, and a missing one is falsy, so a plain truth test treats it as not
   * granted.
   */
  manage_members?: boolean;
  publish_assignment?: boolean;
  publish_task?: boolean;
  send_notification?: boolean;
  remind_task?: boolean;
  view_analytics?: boolean;
  view_audit?: boolean;
  view_submissions?: boolean;
}
export interface ClassroomAuditEntry {
  id: string;
  action: string;
  actor_name?: string;
  actor_email?: string;
  summary?: string;
  /**
   * A JavaScript `Date` wants milliseconds: 1700000000 has to become 1700000000000, or the entry
   * is dated January 1970.
   */
  created_at: number;
}
export interface ClassroomWorkspace {
  classroom?: Classroom;
  members?: ClassroomMember[];
  /** Who was asked to come and hasn't answered, for those who manage members. */
  waiting?: ClassroomMember[];
  assignments?: Assignment[];
  tasks?: ClassroomTask[];
  dashboard?: ClassroomDashboard;
  permissions?: ClassroomPermissions;
  /**
   * Arrives beside `permissions` and `current_user_role`; nothing here derives one of the three
   * from another or keeps them in agreement.
   */
  can_manage?: boolean;
  current_user_role?: ClassroomRole;
  audit_logs?: ClassroomAuditEntry[];
  /** Now, as the service has it. */
  server_time?: number;
}
export interface ClassroomStudentProfile extends StudentFigures {
  student_no?: string;
  parent_email?: string;
  last_activity_at?: number;
  weak_points?: { name: string; count: number }[];
}
export interface ClassroomRoster {
  students?: ClassroomStudentProfile[];
  summary?: { average_task_completion_rate?: number; missing_assignment_count?: number };
  /** "Ungrouped" counts the students without a group. */
  groups?: { name: string; count: number }[];
}
export interface ClassroomAnalytics {
  dashboard?: ClassroomDashboard;
  risk_students?: StudentFigures[];
}
/** Mastery comes as a fraction or as a percentage. */
export interface MasteryPoint {
  name: string;
  /**
   * A value of 1 fits both readings, full mastery and one percent, and no field says which is
   * meant.
   */
  mastery?: number;
  mastery_level?: string;
  weak_student_count?: number;
  negative_evidence_count?: number;
  positive_evidence_count?: number;
  source_breakdown?: Record<string, number>;
  student_examples?: {
    user_id: string;
    name?: string;
    mastery?: number;
    level?: string;
    trend?: 'rising' | 'stable' | 'falling';
  }[];
}
export interface StudentMastery {
  user_id: string;
  name?: string;
  phone_masked?: string;
  email?: string;
  average_mastery?: number;
  weak_point_count?: number;
  lowest_points?: { name: string; mastery: number }[];
}
export interface MasteryPolicy {
  version?: string;
  base_mastery?: number;
  thresholds?: Record<string, number>;
  /**
   * Two levels deep: reading an inner weight under a missing outer key throws, so the first step
   * needs `?.`.
   */
  source_weights?: Record<string, Record<string, number>>;
}
export interface ClassroomMastery {
  summary?: {
    average_mastery?: number;
    tracked_student_count?: number;
    student_count?: number;
    weak_point_count?: number;
    at_risk_student_count?: number;
  };
  points?: MasteryPoint[];
  students?: StudentMastery[];
  policy?: MasteryPolicy;
}
/**
 * The answer to both the preview and the commit. `job.id` links the two calls.
 */
export interface ClassroomImport {
  job: {
    id: string;
    status: string;
    total_count?: number;
    valid_count?: number;
    error_count?: number;
    created_count?: number;
  };
  rows?: {
    name?: string;
    email?: string;
    phone_masked?: string;
    role?: string;
    status: string;
    message?: string;
  }[];
}

export const listClassrooms = () => learning.get<Classroom[]>(path`/learning/classrooms`);

/**
 * `object` lets any fields through, so a misspelled one isn't caught by the compiler. The same
 * goes for `updateClassroom`.
 */
export const createClassroom = (classroom: object) =>
  learning.postOnce<Classroom>(path`/learning/classrooms`, classroom);

/**
 * The code travels in the body, not in the address. The answer is the bare classroom; its members
 * and tasks come from `getClassroom` with the `id` received here.
 */
export const joinClassroom = (inviteCode: string) =>
  learning.post<Classroom>(path`/learning/classrooms/join`, { invite_code: inviteCode });

export const getClassroom = (classroomId: string) =>
  learning.get<ClassroomWorkspace>(path`/learning/classrooms/${classroomId}`);

export const updateClassroom = (classroomId: string, changes: object) =>
  learning.patch(path`/learning/classrooms/${classroomId}`, changes);

export const deleteClassroom = (classroomId: string) =>
  learning.remove(path`/learning/classrooms/${classroomId}`);

/**
 * Sends no member id, so unlike `updateClassroomMember` it can't name whose membership is meant.
 */
export const leaveClassroom = (classroomId: string) =>
  learning.post(path`/learning/classrooms/${classroomId}/leave`);

/** The old code stops working. */
export const rotateClassroomInviteCode = (classroomId: string) =>
  learning.post(path`/learning/classrooms/${classroomId}/invite-code/rotate`);

export const listClassroomStudents = (classroomId: string) =>
  learning.get<ClassroomRoster>(path`/learning/classrooms/${classroomId}/students`);

export const getClassroomAnalytics = (classroomId: string) =>
  learning.get<ClassroomAnalytics>(path`/learning/classrooms/${classroomId}/analytics`);

export const getClassroomMastery = (classroomId: string) =>
  learning.get<ClassroomMastery>(path`/learning/classrooms/${classroomId}/mastery`);

/** Names the person by `email`, `phone` or `user_id`. */
export interface ClassroomMemberForm {
  /**
   * All three are optional to the compiler, which accepts a form that names nobody; the caller has
   * to fill one in.
   */
  email?: string;
  phone?: string;
  user_id?: string;
  role: ClassroomRole;
}

export const addClassroomMember = (classroomId: string, member: ClassroomMemberForm) =>
  learning.post(path`/learning/classrooms/${classroomId}/members`, member);

/**
 * Only `role` and `status` can be passed, one or both. An empty object compiles, too.
 */
export const updateClassroomMember = (
  classroomId: string,
  memberId: string,
  changes: Partial<Pick<ClassroomMember, 'role' | 'status'>>,
) => learning.patch(path`/learning/classrooms/${classroomId}/members/${memberId}`, changes);

/**
 * A client of its own, because its header and its reader apply to whatever is requested through
 * it. A status from 200 to 299 gives a Blob; anything else, such as a 404, goes to `readAnswer`,
 * so that an error isn't handed on as if it were the file.
 */
const csv = sessionClient({
  headers: () => ({ Accept: 'text/csv' }),
  // As a text it would lose the mark by which spreadsheets read its letters right.
  read: (response) => (response.ok ? response.blob() : readAnswer(response)),
});

/** A CSV file with the columns of a roster. */
export const getClassroomImportTemplate = (classroomId: string) =>
  csv.get<Blob>(path`/learning/classrooms/${classroomId}/students/import/template`);

/** Reads the rows and changes nothing. */
export const previewClassroomImport = (
  classroomId: string,
  request: { csv_text: string; filename?: string },
) =>
  learning.post<ClassroomImport>(
    path`/learning/classrooms/${classroomId}/students/import/preview`,
    request,
  );

/**
 * Sends the id alone, without the text or its rows. Text edited after the preview isn't part of
 * this request and needs a new preview, whose `job.id` is then passed here.
 */
export const commitClassroomImport = (classroomId: string, jobId: string) =>
  learning.postAgain<ClassroomImport>(
    path`/learning/classrooms/${classroomId}/students/import/commit`,
    {
      job_id: jobId,
    },
  );
