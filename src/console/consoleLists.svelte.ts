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
import type { SchoolOrgTree } from '#api/learning/schools.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import type { DeskId } from '#console/desks.ts';
import {
  educationClassOptions,
  educationSchoolOptions,
  pickEducationSchoolId,
} from '#console/schoolChoice.ts';
import type { InitialCredential } from '#school/members.svelte.ts';

const PAGE = 50;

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

const none = () => null;

async function readLists(school_id: string, offset: number, query: string) {
  const page = { school_id, limit: PAGE, offset };
  const [profiles, rules, exceptions, words, alerts, stats, logs, delegations, deliveries] =
    await Promise.all([
      listTarnisEducationProfiles({ ...page, query }).catch(none),
      listTarnisEducationTimeRules({ school_id }).catch(none),
      listTarnisEducationTimeExceptions({ school_id }).catch(none),
      listTarnisEducationSensitiveWords(page).catch(none),
      listTarnisEducationAlerts({ ...page, status: 'open' }).catch(none),
      getTarnisEducationAlertStats({ school_id }).catch(none),
      listTarnisEducationChatAuditLogs({ ...page, risk_level: 1 }).catch(none),
      listTarnisEducationDelegations({ school_id, status: 'active' }).catch(none),
      listTarnisEducationAccountDeliveries(page).catch(none),
    ]);
  return { profiles, rules, exceptions, words, alerts, stats, logs, delegations, deliveries };
}
type Lists = Awaited<ReturnType<typeof readLists>>;

/** What the console knows of the chosen school, and the one way in which something is done to it. */
export class ConsoleLists {
  activeDesk = $state<DeskId>('accounts');
  organizationTree = $state.raw<SchoolOrgTree | null>(null);
  organizationError = $state('');
  selectedSchoolId = $state('');
  /** A list that is null could not be loaded; one that is not there yet is on its way. */
  lists = $state.raw<Partial<Lists>>({});
  /** Where the pages of all long lists begin. */
  opsOffset = $state(0);
  opsQuery = $state('');
  isLoading = $state(true);
  question = $state.raw<Question>();
  /** The password of an account that was just opened or reset. It shows once. */
  lastCreatedCredential = $state.raw<InitialCredential>();
  readonly actions = new PageActions();
  readonly #educationState: () => EducationState | null;
  readonly #read = latest(readLists);

  constructor(educationState: () => EducationState | null) {
    this.#educationState = educationState;
  }

  get schoolOptions() {
    return educationSchoolOptions(this.#educationState(), this.organizationTree);
  }
  get classOptions() {
    return educationClassOptions(this.organizationTree, this.selectedSchoolId);
  }
  get openAlerts() {
    return Number(this.lists.stats?.summary?.open) || 0;
  }
  /** What a record is about: one class, or the school. */
  classLabel = (id: string | null | undefined) =>
    this.classOptions.find((known) => known.id === id)?.label ?? id ?? '';

  loadConsole = async () => {
    this.isLoading = true;
    this.organizationError = '';
    try {
      this.organizationTree = await getTarnisEducationOrganizationTree();
    } catch {
      this.organizationError = textKey('Failed to load');
    }
    this.selectedSchoolId ||= pickEducationSchoolId(this.#educationState(), this.organizationTree);
    await this.loadConsoleLists();
    this.isLoading = false;
  };

  loadConsoleLists = async () => {
    if (!this.selectedSchoolId) return;
    const lists = await this.#read(this.selectedSchoolId, this.opsOffset, this.opsQuery.trim());
    if (lists) this.lists = lists;
  };

  /** Each desk begins with the first page: what is open there must not read as nothing. */
  onSelectDesk = (desk: DeskId) => {
    this.activeDesk = desk;
    if (this.opsOffset) this.#turnTo(0);
  };
  nextOpsPage = () => this.#turnTo(this.opsOffset + PAGE);
  prevOpsPage = () => this.#turnTo(Math.max(0, this.opsOffset - PAGE));
  applyOpsQuery = () => this.#turnTo(0);
  #turnTo(offset: number) {
    this.opsOffset = offset;
    void this.loadConsoleLists();
  }
  isLastPage = (list: EducationListPage<unknown>) => this.opsOffset + PAGE >= totalOf(list);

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
export const totalOf = (list: EducationListPage<unknown> | null | undefined) =>
  list?.pagination?.total ?? list?.items?.length ?? 0;
