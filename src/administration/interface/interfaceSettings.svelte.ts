import { storeChanges } from '#administration/form/storeChanges.ts';
import { getBaseModels, getModels, type CatalogModel } from '#api/assistants.ts';
import { getTaskConfig, updateTaskConfig, type TaskConfig } from '#api/jobs.ts';
import {
  getBanners,
  setBanners,
  setDefaultPromptSuggestions,
  type Banner,
  type PromptSuggestion,
} from '#api/runtimeSettings.ts';
import { getBootstrapConfig, type AppConfig } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { changesIn, isSame, withChanges } from '#base/records.ts';
import { banners as shownBanners, config } from '#app/stores.ts';

/** A model that can do small jobs in the background. */
export interface TaskModel extends Omit<CatalogModel, 'info'> {
  /** null: everybody may use it. */
  access_control?: unknown;
}

/** A copy, so that nobody sees what is still being edited. */
const suggestionsIn = ({ default_prompt_suggestions: list }: AppConfig): PromptSuggestion[] =>
  Array.isArray(list) ? structuredClone(list) : [];

/** The banners as they are stored by now, with what was changed in the form since `before`. */
function joinBanners(...[stored, edited, before]: Banner[][]): Banner[] {
  const byId = (list: Banner[]) => ({
    order: list.map(({ id }) => id),
    banners: Object.fromEntries(list.map((banner) => [banner.id, banner])),
  });
  const { order, banners } = withChanges(byId(stored), byId(edited), byId(before));
  return order.map((id) => banners[id]);
}

/** The same for suggestions. They have no ids: a changed one is another one. */
function joinSuggestions(...[stored, edited, before]: PromptSuggestion[][]): PromptSuggestion[] {
  const asTexts = (list: PromptSuggestion[]) => ({ texts: list.map((one) => JSON.stringify(one)) });
  const { texts } = withChanges(asTexts(stored), asTexts(edited), asTexts(before));
  return texts.map((text) => JSON.parse(text));
}

interface Edited {
  tasks: TaskConfig;
  banners: Banner[];
  suggestions: PromptSuggestion[];
}

/** What administrators set for everybody: background jobs, banners, and how a new chat can begin. */
export class InterfaceSettings {
  /** Whatever else the service keeps here goes back to it unchanged. */
  tasks = $state<TaskConfig>({});
  banners = $state.raw<Banner[]>([]);
  suggestions = $state.raw<PromptSuggestion[]>([]);
  models = $state.raw<TaskModel[]>([]);

  /** As they were loaded, or stored last. */
  #loaded = $state.raw<Edited>({ tasks: {}, banners: [], suggestions: [] });

  /** What is edited and not stored, and which lists that was begun with. */
  readonly changes = $derived.by(() => {
    const { tasks, ...known } = this.#loaded;
    const lists = changesIn({ banners: this.banners, suggestions: this.suggestions }, known);
    const before: Partial<typeof known> = Object.keys(lists).length ? known : {};
    return { lists, before, tasks: changesIn(this.tasks, tasks) };
  });

  /** A day may have passed, and others have gone on with the same lists. */
  restore = ({ lists, before = {}, tasks }: InterfaceSettings['changes']) => {
    const { banners, suggestions } = this;
    if (lists.banners)
      this.banners = joinBanners(banners, lists.banners, before.banners ?? banners);
    if (lists.suggestions)
      this.suggestions = joinSuggestions(
        suggestions,
        lists.suggestions,
        before.suggestions ?? suggestions,
      );
    Object.assign(this.tasks, tasks);
  };

  /** Reads everything as it is now: another administrator may have changed it since this page began. */
  async load() {
    const token = readSessionToken();
    const [tasks, banners, bootstrap, records, catalogue] = await Promise.all([
      getTaskConfig(token),
      getBanners(token),
      getBootstrapConfig(),
      getBaseModels(token),
      getModels(token),
    ]);
    const stored = new Map(records.map((record) => [record.id, record]));
    this.models = catalogue.map((model) => ({
      is_active: true,
      ...model,
      ...stored.get(model.id),
    }));
    this.tasks = tasks;
    this.banners = banners;
    this.suggestions = suggestionsIn(bootstrap);
    this.#loaded = { tasks, banners, suggestions: this.suggestions };
    config.set(bootstrap);
  }

  #saved: Promise<void> = Promise.resolve();

  /** Whoever saves again meanwhile has changed something more: that follows. */
  save() {
    this.#saved = this.#saved.catch(() => {}).then(() => this.#save());
    return this.#saved;
  }

  /** One after the other. What was stored before something failed stays stored. */
  async #save() {
    const token = readSessionToken();
    const edited = $state.snapshot(this.tasks);
    const tasks = await storeChanges({
      edited,
      loaded: this.#loaded.tasks,
      read: () => getTaskConfig(token),
      write: (record) => updateTaskConfig(token, record),
    });
    // What somebody goes on writing meanwhile stays.
    if (isSame(this.tasks, edited)) {
      this.#loaded = { ...this.#loaded, tasks };
      this.tasks = tasks;
    }

    // Both lists may have changed elsewhere. What nobody touches here isn't written at all.
    const { suggestions, banners } = this;
    const known = suggestionsIn(await getBootstrapConfig());
    const written = joinSuggestions(known, suggestions, this.#loaded.suggestions).filter(
      ({ content }) => content !== '',
    );
    if (!isSame(written, known)) await setDefaultPromptSuggestions(token, written);
    this.#settle('suggestions', suggestions, written);

    const stored = await getBanners(token);
    const joined = joinBanners(stored, banners, this.#loaded.banners);
    shownBanners.set(isSame(joined, stored) ? stored : await setBanners(token, joined));
    this.#settle('banners', banners, joined);
    // All of it is stored, whether or not the page hears of it.
    await getBootstrapConfig().then(config.set, () => {});
  }

  /** Shows the list that is stored now, unless somebody goes on with the one that was sent. */
  #settle<Name extends 'banners' | 'suggestions'>(
    name: Name,
    sent: Edited[Name],
    stored: Edited[Name],
  ) {
    const isDone = this[name] === sent;
    this.#loaded = { ...this.#loaded, [name]: isDone ? stored : sent };
    if (isDone) Object.assign(this, { [name]: stored });
  }
}
