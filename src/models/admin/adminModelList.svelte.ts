import {
  createNewModel,
  getBaseModels,
  getModelById,
  getModels,
  toggleModelById,
  updateModelById,
  type ModelRecord,
} from '#api/assistants.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { latest } from '#base/latest.ts';
import { mergeModels, type AdminModelEntry } from '#models/admin/adminModels.ts';
import { refreshModels } from '#models/catalogue.ts';
import { storeModelChanges } from '#models/editor/storeModelChanges.ts';

/** All models, for those who look after them. */
export class AdminModelList {
  /** The last list that arrived. It stays while the next one is on its way, and when that fails. */
  entries = $state.raw<AdminModelEntry[]>();
  isLost = $state(false);

  #stored: ReadonlyMap<string, ModelRecord> = new Map();
  #lastChange: Promise<unknown> = Promise.resolve();

  #read = latest(async () => {
    const token = readSessionToken();
    const records = await getBaseModels(token);
    return { records, catalogue: await getModels(token, false, true) };
  });

  async load() {
    this.isLost = false;
    try {
      const found = await this.#read();
      if (!found) return;
      this.#stored = new Map(found.records.map((record) => [record.id, record]));
      this.entries = mergeModels(found.catalogue, this.#stored);
    } catch (failure) {
      this.isLost = !this.entries;
      throw failure;
    }
  }

  /** This list and the one that everybody chooses from. */
  async reload() {
    await Promise.all([this.load(), refreshModels()]);
  }

  /** `before` is the model as the person found it: what others have changed since stays. */
  async save(model: ModelRecord, before: ModelRecord) {
    await this.#change(model.id, {}, async () => {
      const known = this.entries?.find(({ id }) => id === model.id);
      // Whoever edits here doesn't choose the base; an assistant never loses it.
      const record = { ...model, base_model_id: model.base_model_id ?? known?.base_model_id };
      const saved = this.#stored.has(model.id)
        ? await storeModelChanges(record, before)
        : await createNewModel(readSessionToken(), record);
      this.#stored = new Map(this.#stored).set(model.id, saved);
      this.#show(model.id, { ...saved, name: saved.name });
    });
  }

  async setHidden({ id, meta, ...entry }: AdminModelEntry, hidden: boolean) {
    await this.#change(id, { meta: { ...meta, hidden } }, async () => {
      const token = readSessionToken();
      if (!this.#stored.has(id)) {
        const record = { ...newRecord(id, entry.name), meta: { hidden } };
        this.#stored = new Map(this.#stored).set(id, await createNewModel(token, record));
        return;
      }
      // Somebody else may have edited it since this page was opened.
      const record = await getModelById(token, id);
      await updateModelById(token, id, { ...record, meta: { ...record.meta, hidden } });
    });
  }

  async setActive({ id, name }: AdminModelEntry, is_active: boolean) {
    await this.#change(id, { is_active }, async () => {
      const token = readSessionToken();
      if (!this.#stored.has(id)) {
        const record = await createNewModel(token, { ...newRecord(id, name), is_active });
        this.#stored = new Map(this.#stored).set(id, record);
        return;
      }
      const record = await toggleModelById(token, id);
      // The service only flips, and another window may have been there first.
      if (record.is_active !== is_active) await toggleModelById(token, id);
    });
  }

  #show(id: string, fields: Partial<AdminModelEntry>) {
    this.entries = this.entries?.map((entry) =>
      entry.id === id ? { ...entry, ...fields } : entry,
    );
  }

  /** Shows the change at once, and what was there before when it fails. One after the other. */
  async #change(id: string, fields: Partial<AdminModelEntry>, work: () => Promise<void>) {
    const before = this.entries?.find((entry) => entry.id === id);
    this.#show(id, fields);
    const turn = this.#lastChange.then(work);
    this.#lastChange = turn.catch(() => {});
    try {
      await turn;
    } catch (failure) {
      const keys = Object.keys(fields) as (keyof AdminModelEntry)[];
      if (before) this.#show(id, Object.fromEntries(keys.map((key) => [key, before[key]])));
      throw failure;
    }
  }
}

/** Describes a model for the first time, and leaves it as open as it was. */
const newRecord = (id: string, name: string): ModelRecord => ({
  id,
  name,
  base_model_id: null,
  meta: {},
  params: {},
  access_control: null,
});
