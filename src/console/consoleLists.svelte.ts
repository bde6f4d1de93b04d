import {
  getTarnisEducationAlertStats,
  getTarnisEducationOrganizationTree,
  listTarnisEducationAccountDeliveries,
  listTarnisEducationAlerts,
  listTarnisEducationChatAuditLogs,
  listTarnisEducationDelegations,
  listTarnisEducationProfiles,
  listTarnisEducationSensitiveWords,
  listTarnisEducationTimeExceptions,
  listTarnisEducationTimeRules,
  type EducationListPage,
  type EducationState,
} from '#api/education.ts';
import { Answer } from '#base/answer.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { classField } from '#console/deskFields.ts';
import type { DeskId } from '#console/desks.ts';
import {
  educationClassOptions,
  educationSchoolOptions,
  pickEducationSchoolId,
} from '#console/schoolChoice.ts';
import type { InitialCredential } from '#school/members.svelte.ts';

const PAGE = 50;

/** What a school can hand to a teacher. */
export type EducationPower =
  | 'create_student'
  | 'reset_student_password'
  | 'freeze_student'
  | 'set_time_rule'
  | 'view_student_statistics'
  | 'transfer_student';

/** What is asked before something that can't be taken back. */
export interface Question {
  title: string;
  message: string;
  confirmLabel: string;
  variant: 'default' | 'danger';
  /** Whom it is about. */
  about?: string;
  run: () => Promise<unknown>;
}

/** What the console knows of the chosen school, and the one way in which something is done to it. */
export class ConsoleLists {
  activeDesk = $state<DeskId>('accounts');
  readonly organization = new Answer(getTarnisEducationOrganizationTree);
  selectedSchoolId = $state('');
  readonly lists = {
    profiles: new Answer(() =>
      listTarnisEducationProfiles({ ...this.#page, query: this.opsQuery.trim() }),
    ),
    rules: new Answer(() => listTarnisEducationTimeRules(this.#school)),
    exceptions: new Answer(() => listTarnisEducationTimeExceptions(this.#school)),
    words: new Answer(() => listTarnisEducationSensitiveWords(this.#page)),
    alerts: new Answer(() => listTarnisEducationAlerts({ ...this.#page, status: 'open' })),
    stats: new Answer(() => getTarnisEducationAlertStats(this.#school)),
    logs: new Answer(() => listTarnisEducationChatAuditLogs({ ...this.#page, risk_level: 1 })),
    delegations: new Answer(() =>
      listTarnisEducationDelegations({ ...this.#school, status: 'active' }),
    ),
    deliveries: new Answer(() => listTarnisEducationAccountDeliveries(this.#page)),
  };
  /** Where the pages of all long lists begin. */
  opsOffset = $state(0);
  opsQuery = $state('');
  isLoading = $state(true);
  question = $state.raw<Question>();
  /** The password of an account that was just opened or reset. It shows once. */
  lastCreatedCredential = $state.raw<InitialCredential>();
  readonly actions = new PageActions();
  readonly #educationState: () => EducationState | null;

  constructor(educationState: () => EducationState | null) {
    this.#educationState = educationState;
    // It may have been a class, too, that somebody had chosen.
    this.actions.onGone = () => Promise.all([this.organization.load(), this.loadConsoleLists()]);
  }

  get #school() {
    return { school_id: this.selectedSchoolId };
  }
  get #page() {
    return { ...this.#school, limit: PAGE, offset: this.opsOffset };
  }
  get organizationTree() {
    return this.organization.value ?? null;
  }
  get schoolOptions() {
    return educationSchoolOptions(this.#educationState(), this.organizationTree);
  }
  get classOptions() {
    return educationClassOptions(this.organizationTree, this.selectedSchoolId);
  }
  /** Unknown to whom what students write is none of their business. */
  get openAlerts() {
    const { value } = this.lists.stats;
    const isKnown = value && this.may('view_student_statistics');
    return isKnown ? Number(value.summary?.open) || 0 : undefined;
  }

  get #rights() {
    return this.#educationState()?.permission_snapshot ?? {};
  }
  /** Who runs the school may do everything here. */
  get runsSchool() {
    const { is_super_admin = false, schools = [] } = this.#rights;
    return (
      is_super_admin ||
      schools.some(
        ({ school, permissions }) =>
          school.id === this.selectedSchoolId && permissions.includes('school.member.manage'),
      )
    );
  }
  /** Others may do what it has handed to them: somewhere, in one class, or in all of the school (`null`). */
  may = (power: EducationPower, classId?: string | null) =>
    this.runsSchool ||
    (this.#rights.delegations ?? []).some(
      ({ school_id, class_id, permissions }) =>
        school_id === this.selectedSchoolId &&
        permissions.includes(power) &&
        (!class_id || classId === undefined || class_id === classId),
    );
  /** A choice among the classes where they may do it; `whole` stands for none of them. */
  classFieldFor = (power: EducationPower, name: string, whole: 'none' | 'all') =>
    classField(
      this.classOptions.filter(({ id }) => this.may(power, id)),
      name,
      this.may(power, null) ? whole : 'choose',
    );
  /** What a record is about: one class, or the school. */
  classLabel = (id: string | null | undefined) =>
    this.classOptions.find((known) => known.id === id)?.label ?? id ?? '';

  loadConsole = async () => {
    this.isLoading = true;
    await this.organization.load();
    this.selectedSchoolId ||= pickEducationSchoolId(this.#educationState(), this.organizationTree);
    await this.loadConsoleLists();
    this.isLoading = false;
  };

  loadConsoleLists = async () => {
    if (!this.selectedSchoolId) return;
    await Promise.all(Object.values(this.lists).map((list) => list.load()));
  };

  /** Each desk begins with the first page: what is open there must not read as nothing. */
  onSelectDesk = (desk: DeskId) => {
    const hasOrganized = this.activeDesk === 'org' && desk !== 'org';
    // What went well or wrong on one desk says nothing on another.
    if (desk !== this.activeDesk) this.actions.clear();
    this.activeDesk = desk;
    // Whoever was removed there, and each new class, shows here at once.
    if (hasOrganized) void this.organization.load();
    if (hasOrganized || this.opsOffset) this.#turnTo(0);
  };
  nextOpsPage = () => this.#turnTo(this.opsOffset + PAGE);
  prevOpsPage = () => this.#turnTo(Math.max(0, this.opsOffset - PAGE));
  applyOpsQuery = () => this.#turnTo(0);
  #turnTo(offset: number) {
    this.opsOffset = offset;
    void this.loadConsoleLists();
  }
  isLastPage = (list: EducationListPage<unknown>) => this.opsOffset + PAGE >= (totalOf(list) ?? 0);

  showCredential(credential: InitialCredential) {
    if (credential.password) this.lastCreatedCredential = credential;
  }

  /** Does something, tells how it went, and reads the lists again. After a failure all stays as it was. */
  runConsoleAction = async (action: () => Promise<unknown>, success: string) => {
    const isDone = await this.actions.run(
      'console',
      async () => {
        await action();
        return success;
      },
      textKey('Education operation failed'),
    );
    if (isDone) await this.loadConsoleLists();
  };
}

/** How many there are on the service, or here when it doesn't say. */
export const totalOf = (list: EducationListPage<unknown> | undefined) =>
  list && (list.pagination?.total ?? list.items?.length ?? 0);
