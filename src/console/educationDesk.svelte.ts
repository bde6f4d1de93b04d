/*
 * Keeps the state of the console for one chosen school: the tree of schools, the lists, the page
 * and the search, and the question or student in hand. `load` reads the tree, settles on a school
 * and then fills the lists; changing the school or page, or finishing an action, goes through
 * `loadLists` again. All lists are read together and replaced as a whole, and the paged ones share
 * a single offset.
 */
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
  type EducationProfile,
  type EducationState,
} from '#api/education.ts';
import type { SchoolOrgTree } from '#api/learning/schools.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';
import { educationClassOptions } from '#console/consoleRules.ts';
import type { InitialCredential } from '#school/members.svelte.ts';

export type DeskId = 'org' | 'accounts' | 'safety' | 'schedule' | 'people';
/**
 * Rows per page. The requests, `turnPage` and `isLastPage` must all use the same number.
 */
const PAGE = 50;

export interface Question {
  title: string;
  message: string;
  confirmLabel: string;
  variant?: 'default' | 'danger';
  run: () => Promise<unknown>;
}

/**
 * Turns a failed read into `null`, so that one refused list does not make `Promise.all` reject and
 * lose the others.
 */
const none = () => null;

/**
 * The names on the left must stand in the order of the calls. Only the profiles are searched;
 * rules, exceptions, stats and delegations are read without a page.
 */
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
/**
 * Derived from `readLists`, so a list added there is known here too.
 */
type Lists = Awaited<ReturnType<typeof readLists>>;

/** What the school console knows of the chosen school, and how each action on it went. */
export class EducationDesk {
  active = $state<DeskId>('accounts');
  tree = $state.raw<SchoolOrgTree | null>(null);
  schoolId = $state('');
  lists = $state.raw<Partial<Lists>>({});
  offset = $state(0);
  query = $state('');
  isLoading = $state(true);
  failure = $state('');
  /** The student whom the people desk is about. */
  student = $state.raw<EducationProfile>();
  /** The password of an account that was just opened or reset. */
  credential = $state.raw<InitialCredential>();
  question = $state.raw<Question>();
  readonly actions = new PageActions();
  /**
   * A function rather than a value, so each use sees the account as it is then.
   */
  #own: () => EducationState | null;
  #read = latest(readLists);

  constructor(own: () => EducationState | null) {
    this.#own = own;
  }

  /**
   * The tree comes first; while it is missing or empty, the schools in the account's permissions
   * stand in. A school without a name shows its id.
   */
  get schools() {
    const found = (this.tree?.groups ?? []).map(({ school }) => school);
    const known = this.#own()?.permission_snapshot?.schools ?? [];
    const all = found.length ? found : known.map(({ school }) => school);
    return all.map(({ id, name }) => ({ id, name: name || id }));
  }
  get classes() {
    return educationClassOptions(this.tree, this.schoolId);
  }
  /**
   * Falls back to the id when the class is not in the chosen school, and to an empty text without
   * an id.
   */
  className = (id: string | null | undefined) =>
    this.classes.find((known) => known.id === id)?.label ?? id ?? '';

  load = async () => {
    this.failure = '';
    try {
      this.tree = await getTarnisEducationOrganizationTree();
    } catch {
      // Loading goes on without the tree, since a school may still be found in the account.
      this.failure = textKey('Failed to load');
    }
    const delegated = this.#own()?.permission_snapshot?.delegations as
      { school_id?: string }[] | undefined;
    // A school already chosen is kept when `load` runs again. `schools` depends on the tree, so
    // this has to follow the request above.
    this.schoolId ||=
      this.#own()?.profiles?.at(0)?.school_id ||
      this.schools.at(0)?.id ||
      delegated?.at(0)?.school_id ||
      '';
    await this.loadLists();
    this.isLoading = false;
  };

  loadLists = async () => {
    if (!this.schoolId) return;
    const lists = await this.#read(this.schoolId, this.offset, this.query.trim());
    // Without an answer the lists on screen stay as they are.
    if (lists) this.lists = lists;
  };

  /** Nothing of the last school stays on screen, or in hand. */
  selectSchool = (id: string) => {
    this.schoolId = id;
    this.offset = 0;
    // Emptied at once, so that rows of the old school are not seen while the new ones are read.
    this.lists = {};
    this.student = this.question = undefined;
    this.actions.clear();
    void this.loadLists();
  };
  open = (desk: DeskId) => {
    this.active = desk;
    // On the first page nothing is read, because the lists in hand already serve all desks.
    if (this.offset) this.turnTo(0);
  };
  turnTo = (offset: number) => {
    // Going back from the first page would give -50, which becomes 0.
    this.offset = Math.max(0, offset);
    void this.loadLists();
  };
  turnPage = (pages: number) => this.turnTo(this.offset + pages * PAGE);
  /**
   * With 100 rows, offset 50 is the last page (50 + 50 >= 100); with 101 it is not. A list that
   * failed to load counts as 0 rows, so it has no next page.
   */
  isLastPage = (list: EducationListPage<unknown> | null | undefined) =>
    this.offset + PAGE >= totalOf(list);

  selectProfile = (profile: EducationProfile) => {
    this.student = profile;
    this.open('people');
  };

  /** Tells how an action went, and reads the lists again. Answers whether it succeeded. */
  runConsoleAction = async (action: () => Promise<unknown>, success: string) => {
    const isDone = await this.actions.run(
      'console',
      async () => {
        // Awaited, so that a failure is thrown before the success text is returned.
        await action();
        return success;
      },
      textKey('Education operation failed'),
    );
    // After a failure the lists are not read again.
    if (isDone) await this.loadLists();
    return isDone;
  };
}

/**
 * A total of 0 is kept as it is; only a missing total falls back to the number of rows in hand.
 */
export const totalOf = (list: EducationListPage<unknown> | null | undefined) =>
  list?.pagination?.total ?? list?.items?.length ?? 0;
