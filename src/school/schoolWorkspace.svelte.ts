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
import { Answer } from '#base/answer.svelte.ts';

/** The schools that somebody runs, and the one school and class that the tabs are about. */
export class SchoolWorkspace {
  readonly tree = new Answer<SchoolOrgTree>(() =>
    listTarnisPermissionSchools({ query: this.query, limit: 50, offset: 0 }),
  );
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
    school: new Answer<{ items?: SchoolMembership[] }>(() =>
      listTarnisPermissionSchoolMembers(this.schoolId),
    ),
    class: new Answer<{ items?: SchoolMembership[] }>(() =>
      listTarnisPermissionClassMembers(this.schoolId, this.classId),
    ),
  };
  /** Whose members these are. */
  #listed = { schoolId: '', classId: '' };

  readonly audit = new Answer<{ items?: PermissionAuditLog[] }>(() =>
    listTarnisPermissionAuditLogs({
      ...this.scope,
      action: this.auditAction,
      limit: 30,
      offset: 0,
    }),
  );
  auditAction = $state('');
  readonly resources = new Answer<PermissionResourceSummary>(() =>
    listTarnisPermissionResourceSummary({ ...this.scope, days: this.days }),
  );
  days = $state(30);
  readonly templates = new Answer<{ templates?: PermissionTemplate[] }>(
    getTarnisPermissionTemplates,
  );
  openTemplate = $state('');

  /** What is to be deleted, until the person has said so. */
  question = $state.raw<{ message: string; name: string; remove: () => Promise<unknown> }>();

  start() {
    void this.load();
    void this.templates.load();
  }

  /** Reads the schools again, as after every change. What is gone is no longer chosen. */
  async load() {
    const query = this.query.trim();
    if (!(await this.tree.load())) return;
    this.searched = query;
    if (!this.groups.some(({ school }) => school.id === this.schoolId)) {
      this.schoolId = this.groups.at(0)?.school.id ?? '';
    }
    if (!this.class) this.classId = '';
    await this.loadScoped();
  }

  /** What somebody had found out about the chosen school and class. It says nothing of others. */
  readonly findings: Answer<unknown>[] = [];

  selectSchool = (id: string) => this.#select(id, '');
  selectClass = (id: string) => this.#select(this.schoolId, id);
  async #select(schoolId: string, classId: string) {
    this.schoolId = schoolId;
    this.classId = classId;
    for (const finding of this.findings) finding.clear();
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
    if (schoolId) void members.school.load();
    if (classId) void members.class.load();
  }

  async loadAudit() {
    if (this.schoolId) await this.audit.reset();
    else this.audit.clear();
  }

  async loadResources() {
    if (this.schoolId) await this.resources.reset();
    else this.resources.clear();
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
