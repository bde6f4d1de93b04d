import { path, sessionClient, withFilter } from '#api/request.ts';

const learning = sessionClient();

interface Named {
  id: string;
  name: string;
}
/** What a user may do in one school, as a list of actions such as "school.member.manage". */
export interface SchoolGrant {
  school: Named;
  membership: { role: string };
  permissions: string[];
}
export interface ClassGrant {
  school: Named;
  class: Named & { grade?: string; campus_id?: string | null };
  campus?: Named | null;
  membership: { role: string };
  permissions: string[];
}
/** What a school has handed to a teacher. */
export interface DelegationGrant {
  school_id: string;
  /** Missing for the whole school. */
  class_id?: string | null;
  permissions: string[];
}
/** A user's rights in the schools. */
export interface PermissionSnapshot {
  /** "admin" marks an administrator of the whole site. */
  global_role?: string;
  is_super_admin?: boolean;
  schools?: SchoolGrant[];
  classes?: ClassGrant[];
  delegations?: DelegationGrant[];
}
/** Some answers wrap the snapshot and add what the service itself has worked out. */
export interface PermissionAnswer {
  permission_snapshot?: PermissionSnapshot;
  console_access?: { can_use_console?: boolean; can_manage_accounts?: boolean };
}
export interface PermissionTemplate {
  id: string;
  scope: string;
  control_level: string;
  permissions: string[];
  count: number;
}
export interface EffectivePermissionProfile {
  target_user?: { id: string; name?: string; email?: string; phone_masked?: string; role?: string };
  summary?: { source_count?: number };
  selected_scope?: { school_role?: string; class_role?: string };
  sources?: { template_id: string; count: number }[];
}
/** One user is named by `email`, `phone` or `user_id`. */
export interface PermissionQuestion {
  email?: string;
  phone?: string;
  user_id?: string;
  action: string;
  school_id?: string;
  class_id?: string;
  student_user_id?: string;
  subject_user_id?: string;
}
export interface PermissionSimulationResult {
  allowed: boolean;
  explanations?: {
    key: string;
    status: string;
    detail?: { school_role?: string; class_role?: string };
    message?: string;
  }[];
}
export interface PermissionAuditLog {
  id: string;
  action: string;
  actor_name?: string;
  actor_email?: string;
  actor_user_id?: string;
  resource_type?: string;
  resource_id?: string;
  /** What the resource is called, where that is known. */
  resource_name?: string;
  /** Unix seconds. */
  created_at: number;
}
export interface PermissionResourceSummary {
  summary?: { teaching_total?: number; recent_total?: number; exam_total?: number };
  sections?: {
    id: string;
    total: number;
    items: { key: string; total: number; recent: number }[];
  }[];
}

export const getMyTarnisPermissions = () =>
  learning.get<PermissionSnapshot & PermissionAnswer>(path`/learning/permissions/me`);

export const getTarnisPermissionTemplates = () =>
  learning.get<{ templates?: PermissionTemplate[] }>(path`/learning/permissions/templates`);

export const getTarnisEffectiveUserPermissions = (filter?: object) =>
  learning.get<EffectivePermissionProfile>(
    withFilter(path`/learning/permissions/effective-user`, filter),
  );

/** Whether somebody might do something, and why. */
export const simulateTarnisPermission = (request: PermissionQuestion) =>
  learning.post<PermissionSimulationResult>(path`/learning/permissions/simulate`, request);

export const listTarnisPermissionAuditLogs = (filter?: object) =>
  learning.get<{ items?: PermissionAuditLog[] }>(
    withFilter(path`/learning/permissions/audit-logs`, filter),
  );

export const listTarnisPermissionResourceSummary = (filter?: object) =>
  learning.get<PermissionResourceSummary>(
    withFilter(path`/learning/permissions/resource-summary`, filter),
  );
