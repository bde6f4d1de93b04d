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
import { changesIn, isSame } from '#base/records.ts';
import { banners as shownBanners, config } from '#app/stores.ts';

/** A model that can do small jobs in the background. */
export interface TaskModel extends Omit<CatalogModel, 'info'> {
  /** null: everybody may use it. */
  access_control?: unknown;
}

/** A copy, so that nobody sees what is still being edited. */
const suggestionsIn = ({ default_prompt_suggestions: list }: AppConfig): PromptSuggestion[] =>
  Array.isArray(list) ? structuredClone(list) : [];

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

  /** What is edited and not stored. */
  readonly changes = $derived({
    lists: changesIn({ banners: this.banners, suggestions: this.suggestions }, this.#loaded),
    tasks: changesIn(this.tasks, this.#loaded.tasks),
  });

  restore = ({ lists, tasks }: InterfaceSettings['changes']) => {
    Object.assign(this, lists);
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

    // A list that nobody touches here may have changed elsewhere.
    const others = suggestionsIn(await getBootstrapConfig());
    if (isSame(this.suggestions, this.#loaded.suggestions)) this.suggestions = others;
    const { suggestions } = this;
    const written = suggestions.filter(({ content }) => content !== '');
    await setDefaultPromptSuggestions(token, written);
    this.#loaded = { ...this.#loaded, suggestions: written };
    if (this.suggestions === suggestions) this.suggestions = written;

    const stored = await getBanners(token);
    if (isSame(this.banners, this.#loaded.banners)) this.banners = stored;
    const { banners } = this;
    shownBanners.set(await setBanners(token, banners));
    this.#loaded = { ...this.#loaded, banners };
    // All of it is stored, whether or not the page hears of it.
    await getBootstrapConfig().then(config.set, () => {});
  }
}
