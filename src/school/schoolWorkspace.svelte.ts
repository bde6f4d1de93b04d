import {
  getTarnisPermissionTemplates,
  listTarnisPermissionAuditLogs,
  listTarnisPermissionResourceSummary,
  type PermissionAuditLog,
  type PermissionResourceSummary,
  type PermissionTemplate,
} from '#api/learning/permissions.ts';
import {
  type GradeDepartment,
  listTarnisPermissionClassMembers,
  listTarnisPermissionSchoolMembers,
  listTarnisPermissionSchools,
  type SchoolClass,
  type SchoolMembership,
  type SchoolOrgTree,
} from '#api/learning/schools.ts';
import { textKey } from '#base/textKey.ts';
import { Answer } from '#school/answer.svelte.ts';

/** The schools that somebody runs, and the one school and class that the tabs are about. */
export class SchoolWorkspace {
  readonly tree = new Answer<SchoolOrgTree>(textKey('Failed to load school permissions'));
  query = $state('');
  /** What the schools on screen were searched for. */
  searched = $state('');
  schoolId = $state('');
  /** Empty for all classes. */
  classId = $state('');

  readonly groups = $derived(this.tree.value?.groups ?? []);
  readonly group = $derived(
    this.groups.find(({ school }) => school.id === this.schoolId) ?? this.groups.at(0),
  );
  readonly classes = $derived(this.group?.classes ?? []);
  readonly class = $derived(this.classes.find(({ id }) => id === this.classId));

  /** Who is in the school and in the class, for the one tab that shows them. */
  readonly members = {
    school: new Answer<{ items?: SchoolMembership[] }>(textKey('Failed to load')),
    class: new Answer<{ items?: SchoolMembership[] }>(textKey('Failed to load')),
  };
  /** Whose members these are. */
  #listed = { schoolId: '', classId: '' };

  readonly audit = new Answer<{ items?: PermissionAuditLog[] }>(
    textKey('Failed to load permission audit logs'),
  );
  auditAction = $state('');
  readonly resources = new Answer<PermissionResourceSummary>(
    textKey('Failed to load school resources'),
  );
  days = $state(30);
  readonly templates = new Answer<{ templates?: PermissionTemplate[] }>(
    textKey('Failed to load permission templates'),
  );
  openTemplate = $state('');

  /** What is to be deleted, until the person has said so. */
  question = $state.raw<{ message: string; name: string; remove: () => Promise<unknown> }>();

  start() {
    void this.load();
    void this.templates.load(getTarnisPermissionTemplates);
  }

  /** Reads the schools again, as after every change. What is gone is no longer chosen. */
  async load() {
    const filter = { query: this.query, limit: 50, offset: 0 };
    if (!(await this.tree.load(() => listTarnisPermissionSchools(filter)))) return;
    this.searched = filter.query.trim();
    if (!this.groups.some(({ school }) => school.id === this.schoolId)) {
      this.schoolId = this.groups.at(0)?.school.id ?? '';
    }
    if (!this.class) this.classId = '';
    await this.loadScoped();
  }

  async selectSchool(id: string) {
    this.schoolId = id;
    this.classId = '';
    await this.loadScoped();
  }

  async selectClass(id: string) {
    this.classId = id;
    await this.loadScoped();
  }

  loadScoped = () => Promise.all([this.loadAudit(), this.loadResources()]);

  /** The members of the chosen school and class, as the tree that is here now knows them. */
  loadMembers() {
    const { schoolId, classId, members } = this;
    // Nobody may take the people of one school for those of another, not even while these are read.
    if (schoolId !== this.#listed.schoolId) members.school.clear();
    if (classId !== this.#listed.classId) members.class.clear();
    this.#listed = { schoolId, classId };
    if (schoolId) void members.school.load(() => listTarnisPermissionSchoolMembers(schoolId));
    if (classId) void members.class.load(() => listTarnisPermissionClassMembers(schoolId, classId));
  }

  async loadAudit() {
    if (!this.schoolId) return this.audit.clear();
    const filter = { ...this.scope, action: this.auditAction, limit: 30, offset: 0 };
    await this.audit.load(() => listTarnisPermissionAuditLogs(filter));
  }

  async loadResources() {
    if (!this.schoolId) return this.resources.clear();
    const filter = { ...this.scope, days: this.days };
    await this.resources.load(() => listTarnisPermissionResourceSummary(filter));
  }

  /** As requests name it. */
  get scope() {
    return { school_id: this.schoolId || undefined, class_id: this.classId || undefined };
  }

  #campusName = (id: string | null | undefined) =>
    this.group?.campuses?.find((campus) => campus.id === id)?.name;

  classLabel = ({ campus_id, grade, name }: SchoolClass) =>
    [this.#campusName(campus_id), grade, name].filter(Boolean).join(' · ') || '-';

  departmentLabel = ({ campus_id, name }: GradeDepartment) =>
    [this.#campusName(campus_id), name].filter(Boolean).join(' · ') || '-';
}
