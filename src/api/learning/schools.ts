import { path, sessionClient, withFilter } from '#api/request.ts';

const learning = sessionClient();

export type SchoolStatus = 'active' | 'disabled' | 'archived';

export interface School {
  id: string;
  name: string;
  code?: string;
}
export interface SchoolCampus {
  id: string;
  name: string;
  status?: SchoolStatus;
}
export interface GradeDepartment {
  id: string;
  name: string;
  campus_id?: string | null;
  type?: string;
  status?: SchoolStatus;
}
export interface SchoolClass {
  id: string;
  name: string;
  grade?: string | null;
  campus_id?: string | null;
  grade_department_id?: string | null;
  campus?: { name?: string } | null;
  homeroom_teacher_id?: string | null;
  status?: SchoolStatus;
}
/** Somebody's place in a school or in a class. */
export interface SchoolMembership {
  id: string;
  user_id: string;
  user?: {
    id: string;
    name?: string;
    email?: string;
    phone_masked?: string;
    login_enabled?: boolean;
  };
  role: string;
  /** "waiting": asked to come, without an answer yet. */
  status?: string;
  /** The other role that they are asked to take. */
  asked_role?: string;
}
export interface SchoolOrgGroup {
  school: School;
  summary?: {
    campus_count?: number;
    grade_department_count?: number;
    class_count?: number;
    member_count?: number;
  };
  campuses?: SchoolCampus[];
  grade_departments?: GradeDepartment[];
  classes?: SchoolClass[];
  members?: SchoolMembership[];
}
export interface SchoolOrgTree {
  groups?: SchoolOrgGroup[];
  summary?: {
    school_count?: number;
    campus_count?: number;
    class_count?: number;
    personal_user_count?: number;
  };
}
/** Names the person by `email`, `phone` or `user_id`. */
export interface MemberForm {
  email?: string;
  phone?: string;
  user_id?: string;
  role: string;
  status?: string;
}
export interface StudentImport {
  csv_text: string;
  default_status?: string;
}
export interface StudentImportResult {
  rows?: {
    row_number: number;
    email?: string;
    name?: string;
    status: string;
    message?: string;
    parent_email?: string;
  }[];
  total_count?: number;
  created_count?: number;
  updated_count?: number;
  pending_count?: number;
  error_count?: number;
}

export const listTarnisPermissionSchools = (filter?: object) =>
  learning.get<SchoolOrgTree>(withFilter(path`/learning/permissions/schools`, filter));

export const createTarnisPermissionSchool = (school: Partial<School>) =>
  learning.postOnce<School>(path`/learning/permissions/schools`, school);

export const updateTarnisPermissionSchool = (schoolId: string, changes: Partial<School>) =>
  learning.patch<School>(path`/learning/permissions/schools/${schoolId}`, changes);

export const deleteTarnisPermissionSchool = (schoolId: string) =>
  learning.remove(path`/learning/permissions/schools/${schoolId}`);

export const createTarnisPermissionCampus = (schoolId: string, campus: Partial<SchoolCampus>) =>
  learning.postOnce<SchoolCampus>(path`/learning/permissions/schools/${schoolId}/campuses`, campus);

export const updateTarnisPermissionCampus = (
  schoolId: string,
  campusId: string,
  changes: Partial<SchoolCampus>,
) =>
  learning.patch<SchoolCampus>(
    path`/learning/permissions/schools/${schoolId}/campuses/${campusId}`,
    changes,
  );

export const deleteTarnisPermissionCampus = (schoolId: string, campusId: string) =>
  learning.remove(path`/learning/permissions/schools/${schoolId}/campuses/${campusId}`);

export const createTarnisPermissionGradeDepartment = (
  schoolId: string,
  department: Partial<GradeDepartment>,
) =>
  learning.postOnce<GradeDepartment>(
    path`/learning/permissions/schools/${schoolId}/grade-departments`,
    department,
  );

export const updateTarnisPermissionGradeDepartment = (
  schoolId: string,
  departmentId: string,
  changes: Partial<GradeDepartment>,
) =>
  learning.patch<GradeDepartment>(
    path`/learning/permissions/schools/${schoolId}/grade-departments/${departmentId}`,
    changes,
  );

export const deleteTarnisPermissionGradeDepartment = (schoolId: string, departmentId: string) =>
  learning.remove(
    path`/learning/permissions/schools/${schoolId}/grade-departments/${departmentId}`,
  );

interface MemberList {
  items?: SchoolMembership[];
}
export const listTarnisPermissionSchoolMembers = (schoolId: string) =>
  learning.get<MemberList>(path`/learning/permissions/schools/${schoolId}/members`);

export const listTarnisPermissionClassMembers = (schoolId: string, classId: string) =>
  learning.get<MemberList>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/members`,
  );

/** Adds the person, or changes the place that the person already has. */
export const upsertTarnisPermissionSchoolMember = (schoolId: string, member: MemberForm) =>
  learning.post<SchoolMembership>(path`/learning/permissions/schools/${schoolId}/members`, member);

export const updateTarnisPermissionSchoolMember = (
  schoolId: string,
  memberId: string,
  changes: Partial<SchoolMembership>,
) =>
  learning.patch<SchoolMembership>(
    path`/learning/permissions/schools/${schoolId}/members/${memberId}`,
    changes,
  );

export const deleteTarnisPermissionSchoolMember = (schoolId: string, memberId: string) =>
  learning.remove(path`/learning/permissions/schools/${schoolId}/members/${memberId}`);

export const createTarnisPermissionClass = (schoolId: string, schoolClass: Partial<SchoolClass>) =>
  learning.postOnce<SchoolClass>(
    path`/learning/permissions/schools/${schoolId}/classes`,
    schoolClass,
  );

export const updateTarnisPermissionClass = (
  schoolId: string,
  classId: string,
  changes: Partial<SchoolClass>,
) =>
  learning.patch<SchoolClass>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}`,
    changes,
  );

export const deleteTarnisPermissionClass = (schoolId: string, classId: string) =>
  learning.remove(path`/learning/permissions/schools/${schoolId}/classes/${classId}`);

export const upsertTarnisPermissionClassMember = (
  schoolId: string,
  classId: string,
  member: MemberForm,
) =>
  learning.post<SchoolMembership>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/members`,
    member,
  );

export const updateTarnisPermissionClassMember = (
  schoolId: string,
  classId: string,
  memberId: string,
  changes: Partial<SchoolMembership>,
) =>
  learning.patch<SchoolMembership>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/members/${memberId}`,
    changes,
  );

export const deleteTarnisPermissionClassMember = (
  schoolId: string,
  classId: string,
  memberId: string,
) =>
  learning.remove(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/members/${memberId}`,
  );

/** Reads the rows and changes nothing. */
export const previewTarnisPermissionStudentImport = (
  schoolId: string,
  classId: string,
  request: StudentImport,
) =>
  learning.post<StudentImportResult>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/students/import/preview`,
    request,
  );

export const commitTarnisPermissionStudentImport = (
  schoolId: string,
  classId: string,
  request: StudentImport,
) =>
  learning.postAgain<StudentImportResult>(
    path`/learning/permissions/schools/${schoolId}/classes/${classId}/students/import/commit`,
    request,
  );
