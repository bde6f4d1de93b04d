/*
 * Wraps the education service's calls: the user's own state, profiles and accounts, chat hours,
 * delegations, watched words with their logs and alerts, and the bindings of parents. Nothing is
 * kept here between calls; they share one session client and differ in path, method and answer
 * type. Many lists take an optional filter, which `withFilter` joins to the path, and answer with
 * a page. Ids from the answers then go into the paths of the calls that act on a single record.
 * The types describe answers without checking them at run time, so optional fields need a guard.
 */
import type { PermissionAnswer } from '#api/learning/permissions.ts';
import type { SchoolOrgTree } from '#api/learning/schools.ts';
import { path, sessionClient, withFilter } from '#api/request.ts';

const education = sessionClient();

/** The user's place in the schools. */
export interface EducationState extends PermissionAnswer {
  profiles?: EducationProfile[];
  /** The school has set a new password, and the person has just come by a code instead. */
  knows_no_password?: boolean;
  /**
   * The same shape that `getMyEducationAiAccess` fetches alone, so a caller can renew this part
   * without loading the whole state.
   */
  ai_access?: EducationAiAccess;
}
/** Whether the user may chat with AI now. */
export interface EducationAiAccess {
  /**
   * The one field that is sure to be there. Decide by it, and treat `reason` and `message` as
   * extras that may be missing.
   */
  allowed: boolean;
  reason?: string;
  message?: string;
  profile?: EducationProfile | null;
}
/**
 * Even the ids are optional. Check `id` before passing it on as the `profileId` of a call, since
 * it becomes part of the path.
 */
export interface EducationProfile {
  id?: string;
  user_id?: string;
  user?: { id?: string; name?: string };
  login_account?: string | null;
  /** Absent counts as true. */
  login_enabled?: boolean;
  /**
   * Open text, not a fixed set: the compiler won't point out a misspelt or new value, so a reader
   * needs a default case.
   */
  status?: string;
  /** What was written when it was set. */
  status_reason?: string | null;
  school_id?: string;
  school_class_id?: string | null;
  class_name?: string;
  student_no?: string | null;
  force_password_change?: boolean;
}
/**
 * Shared by the filtered lists. Read it as `page.items ?? []`, and take the total from
 * `pagination`, since the length of `items` counts just the rows in this answer. Pending users and
 * parent bindings don't use it: they answer with shapes of their own, without `pagination`.
 */
export interface EducationListPage<Item> {
  items?: Item[];
  pagination?: { total?: number };
}
/** The password shows once, in the answer that sets it. */
export interface EducationAccount {
  user?: { id: string; email?: string; name?: string };
  /**
   * Creating an account and resetting its password answer with the same type. A password may stand
   * here or in `password`, so a caller that shows it has to look at both.
   */
  initial_password?: string;
  password?: string;
}
/**
 * The preview and the commit answer alike, so one view can show either. Of a row only `row` is
 * certain; the counts and `errors` may be absent, which is not the same as zero or an empty list.
 */
export interface EducationAccountImportResult {
  summary?: {
    row_count?: number;
    ready_count?: number;
    created_count?: number;
    attached_count?: number;
    pending_count?: number;
    error_count?: number;
  };
  items?: {
    row: number;
    email?: string;
    name?: string;
    status?: string;
    student_no?: string;
    school_class_id?: string;
    errors?: string[];
  }[];
}
export interface PendingEducationUser {
  user_id: string;
  name?: string;
  email_masked?: string;
}
export interface AccountDelivery {
  id: string;
  delivery_type?: string;
  status?: string;
  user_id?: string;
  name?: string;
  target?: string;
  masked_target?: string;
}
/** When students may chat with AI. Without a class it holds for the whole school. */
export interface EducationTimeRule {
  id: string;
  school_id?: string;
  class_id?: string | null;
  name: string;
  type: 'weekly';
  /**
   * The times in `schedule` are bare texts without an offset, so they mean a moment only together
   * with this zone.
   */
  timezone?: string;
  /**
   * Each entry joins some days with their hours. `{ days: [1, 3], time_ranges: [{ start: "08:00",
   * end: "12:00" }] }` covers Monday and Wednesday from eight to noon; days with other hours go
   * into a second entry.
   */
  schedule: {
    /** Days from 1 for Monday, times as "08:00". */
    weekly: { days: number[]; time_ranges: { start: string; end: string }[] }[];
  };
}
/**
 * Holds for one date, where a time rule repeats by weekday. The calls below create and delete
 * exceptions but don't change them, so another date or type takes a deletion and a new one.
 */
export interface EducationTimeException {
  id: string;
  school_id?: string;
  class_id?: string | null;
  /** "2026-10-01" */
  exception_date: string;
  type: 'closed' | 'open';
  reason?: string;
}
export interface EducationDelegation {
  id: string;
  school_id?: string;
  class_id?: string | null;
  delegatee_email?: string;
  delegatee_user_id?: string;
  permissions: string[];
  max_users_monthly?: number | null;
  /**
   * Comes as a number or as text, or is null. Tell these apart before comparing it with the
   * present time: a date text compared with a number gives false either way.
   */
  expires_at?: number | string | null;
}
export interface EducationSensitiveWord {
  id: string;
  school_id?: string;
  class_id?: string | null;
  word: string;
  category?: string;
  /** 1 to 5 */
  level?: number | string;
  match_type?: 'contains' | 'exact' | 'prefix' | 'suffix' | 'regex';
  action?: 'block' | 'alert' | 'mask';
  replacement?: string;
  /** Absent counts as true. */
  is_active?: boolean;
}
export interface ChatAuditLogEntry {
  id: string;
  action?: string;
  risk_level?: number;
  student_user_id?: string;
  student_name?: string;
  redacted_text?: string;
}
export interface EducationAlert {
  id: string;
  title?: string;
  /**
   * May be a number or text. `"3" === 3` is false, so convert it before comparing or sorting; a
   * text that is no number turns into NaN.
   */
  level?: number | string;
  type?: string;
  student_user_id?: string;
  student_name?: string;
  status?: string;
}
/**
 * The parent's address comes back masked only. The full one travels the other way, as
 * `parent_email` in the invitation.
 */
export interface ParentBinding {
  binding_id: string;
  parent_user_id: string;
  parent_email_masked?: string;
  relation: 'father' | 'mother' | 'guardian' | 'other';
  status?: string;
}

// State and access

export const getTarnisEducationState = () =>
  education.get<EducationState>(path`/learning/education/me`);

export const getMyEducationAiAccess = () =>
  education.get<EducationAiAccess>(path`/learning/education/ai-access`);

/**
 * Takes a filter like the lists, but answers with the tree itself, not with a page.
 */
export const getTarnisEducationOrganizationTree = (filter?: object) =>
  education.get<SchoolOrgTree>(withFilter(path`/learning/education/organization/tree`, filter));

// Profiles and accounts

export const listTarnisEducationProfiles = (filter?: object) =>
  education.get<EducationListPage<EducationProfile>>(
    withFilter(path`/learning/education/profiles`, filter),
  );

/**
 * Posts to the collection's path whether or not the profile exists. An id is not part of the path,
 * so it has to be in `profile` to reach the service.
 */
export const upsertTarnisEducationProfile = (profile: Partial<EducationProfile> = {}) =>
  education.post<EducationProfile>(path`/learning/education/profiles`, profile);

export const graduateTarnisEducationProfile = (profileId: string, request: object = {}) =>
  education.post(path`/learning/education/profiles/${profileId}/graduate`, request);

/**
 * Its counterpart is `unfreezeTarnisEducationAiChat`; both take the profile's id, not the user's.
 */
export const freezeTarnisEducationAiChat = (profileId: string, request: object = {}) =>
  education.post(path`/learning/education/profiles/${profileId}/freeze`, request);

export const unfreezeTarnisEducationAiChat = (profileId: string, request: object = {}) =>
  education.post(path`/learning/education/profiles/${profileId}/unfreeze`, request);

export const createTarnisEducationAccount = (account: object = {}) =>
  education.post<EducationAccount>(path`/learning/education/accounts`, account);

/** Reads the rows and changes nothing. */
export const previewTarnisEducationAccountImport = (request: object = {}) =>
  education.post<EducationAccountImportResult>(
    path`/learning/education/accounts/import/preview`,
    request,
  );

/**
 * The preview's answer holds no handle that could be passed on here, so the caller sends the full
 * request again. Keep it the same as the previewed one, or the counts shown before won't fit the
 * result.
 */
export const commitTarnisEducationAccountImport = (request: object = {}) =>
  education.postAgain<EducationAccountImportResult>(
    path`/learning/education/accounts/import/commit`,
    request,
  );

/**
 * Keep the answer until the person has seen it: the listed profiles have no password field to read
 * it from later.
 */
export const resetTarnisEducationAccountPassword = (accountId: string, request: object = {}) =>
  education.post<EducationAccount>(
    path`/learning/education/accounts/${accountId}/reset-password`,
    request,
  );

export const setTarnisEducationAccountLoginStatus = (accountId: string, request: object = {}) =>
  education.post(path`/learning/education/accounts/${accountId}/login-status`, request);

/**
 * The account goes into the path and the school into the body, as `school_id`. Both are plain
 * strings, so the compiler won't notice if they are swapped.
 */
export const activateTarnisEducationPendingUser = (accountId: string, schoolId: string) =>
  education.post(path`/learning/education/accounts/${accountId}/activate`, {
    school_id: schoolId,
  });

export const listTarnisSchoolPendingUsers = (schoolId: string) =>
  education.get<{ items?: PendingEducationUser[] }>(
    path`/learning/education/schools/${schoolId}/pending-users`,
  );

export const listTarnisEducationAccountDeliveries = (filter?: object) =>
  education.get<EducationListPage<AccountDelivery>>(
    withFilter(path`/learning/education/account-deliveries`, filter),
  );

// Schedules and delegations

export const listTarnisEducationTimeRules = (filter?: object) =>
  education.get<EducationListPage<EducationTimeRule>>(
    withFilter(path`/learning/education/time-rules`, filter),
  );

/**
 * `Partial` also lets required fields such as `name` and `schedule` be left out, and a call
 * without an argument sends `{}`. The compiler therefore doesn't prove a rule complete; the caller
 * has to see to it.
 */
export const createTarnisEducationTimeRule = (rule: Partial<EducationTimeRule> = {}) =>
  education.postOnce<EducationTimeRule>(path`/learning/education/time-rules`, rule);

/**
 * `changes` has no default, unlike the argument for creating a rule, so a caller must say what is
 * to change.
 */
export const updateTarnisEducationTimeRule = (
  ruleId: string,
  changes: Partial<EducationTimeRule>,
) => education.patch<EducationTimeRule>(path`/learning/education/time-rules/${ruleId}`, changes);

export const deleteTarnisEducationTimeRule = (ruleId: string) =>
  education.remove(path`/learning/education/time-rules/${ruleId}`);

export const listTarnisEducationTimeExceptions = (filter?: object) =>
  education.get<EducationListPage<EducationTimeException>>(
    withFilter(path`/learning/education/time-exceptions`, filter),
  );

export const createTarnisEducationTimeException = (
  exception: Partial<EducationTimeException> = {},
) =>
  education.postOnce<EducationTimeException>(path`/learning/education/time-exceptions`, exception);

export const deleteTarnisEducationTimeException = (exceptionId: string) =>
  education.remove(path`/learning/education/time-exceptions/${exceptionId}`);

export const listTarnisEducationDelegations = (filter?: object) =>
  education.get<EducationListPage<EducationDelegation>>(
    withFilter(path`/learning/education/delegations`, filter),
  );

export const createTarnisEducationDelegation = (delegation: Partial<EducationDelegation> = {}) =>
  education.postAgain<EducationDelegation>(path`/learning/education/delegations`, delegation);

/**
 * Posts to an address beneath the delegation instead of removing it, and so can send a `request`
 * along.
 */
export const revokeTarnisEducationDelegation = (delegationId: string, request: object = {}) =>
  education.post(path`/learning/education/delegations/${delegationId}/revoke`, request);

// Safety

export const listTarnisEducationSensitiveWords = (filter?: object) =>
  education.get<EducationListPage<EducationSensitiveWord>>(
    withFilter(path`/learning/education/sensitive-words`, filter),
  );

export const createTarnisEducationSensitiveWord = (word: Partial<EducationSensitiveWord> = {}) =>
  education.postOnce<EducationSensitiveWord>(path`/learning/education/sensitive-words`, word);

export const updateTarnisEducationSensitiveWord = (
  wordId: string,
  changes: Partial<EducationSensitiveWord>,
) =>
  education.put<EducationSensitiveWord>(
    path`/learning/education/sensitive-words/${wordId}`,
    changes,
  );

export const deleteTarnisEducationSensitiveWord = (wordId: string) =>
  education.remove(path`/learning/education/sensitive-words/${wordId}`);

/**
 * The default `{}` names no state. To reach a certain one, pass it: `{ is_active: false }`. When
 * working out the opposite of a listed word, use `word.is_active === false`, because a missing
 * value means active.
 */
export const toggleTarnisEducationSensitiveWord = (
  wordId: string,
  request: { is_active?: boolean } = {},
) => education.post(path`/learning/education/sensitive-words/${wordId}/toggle`, request);

/** Tests a text against the school's words, and puts the result on record. */
export const checkTarnisEducationChatAuditContent = (request: object = {}) =>
  education.post(path`/learning/education/chat-audit/check`, request);

export const listTarnisEducationChatAuditLogs = (filter?: object) =>
  education.get<EducationListPage<ChatAuditLogEntry>>(
    withFilter(path`/learning/education/chat-audit/logs`, filter),
  );

export const listTarnisEducationAlerts = (filter?: object) =>
  education.get<EducationListPage<EducationAlert>>(
    withFilter(path`/learning/education/alerts`, filter),
  );

/**
 * Both levels are optional, so the number is read as `answer.summary?.open`.
 */
export const getTarnisEducationAlertStats = (filter?: object) =>
  education.get<{ summary?: { open?: number } }>(
    withFilter(path`/learning/education/alerts/stats`, filter),
  );

/**
 * Settles one alert by its id; `ignoreTarnisEducationAlert` takes the same arguments and differs
 * only in the end of the path.
 */
export const handleTarnisEducationAlert = (alertId: string, request: object = {}) =>
  education.post(path`/learning/education/alerts/${alertId}/handle`, request);

export const ignoreTarnisEducationAlert = (alertId: string, request: object = {}) =>
  education.post(path`/learning/education/alerts/${alertId}/ignore`, request);

// Parents

export const listStudentParents = (studentId: string) =>
  education.get<{ bindings?: ParentBinding[] }>(
    path`/learning/education/students/${studentId}/parent`,
  );

/** The parent needs an account with this address already. */
export const inviteStudentParent = (
  studentId: string,
  invitation: { parent_email?: string; relation?: ParentBinding['relation'] } = {},
) =>
  education.post<Partial<ParentBinding>>(
    path`/learning/education/students/${studentId}/parent/invite`,
    invitation,
  );

/**
 * The path names both the student and the parent, so the call concerns this one pair and not the
 * parent's bindings to other students.
 */
export const revokeStudentParent = (studentId: string, parentId: string) =>
  education.remove(path`/learning/education/students/${studentId}/parent/${parentId}`);
