import type { CatalogModel, ModelMeta, ModelRecord } from '#api/assistants.ts';
import { asRecord } from '#base/records.ts';

/** A model of the catalogue, with what is stored about it laid over it. */
export type AdminModelEntry = CatalogModel & ModelRecord;

export function mergeModels(
  catalogue: CatalogModel[],
  stored: ReadonlyMap<string, ModelRecord>,
): AdminModelEntry[] {
  return catalogue.map((model) => {
    const record = stored.get(model.id);
    return {
      // Nobody has described it yet, so everybody may use it, and still may after the first change.
      access_control: null,
      params: {},
      ...model,
      base_model_id: model.base_model_id ?? model.info?.base_model_id ?? null,
      is_active: true,
      ...record,
      id: model.id,
      name: model.name,
      meta: { ...(asRecord(model.meta) as ModelMeta), ...record?.meta },
    };
  });
}

export const nameOf = ({ id, name }: Pick<CatalogModel, 'id' | 'name'>) => name || id;

/** Those whose name holds the text, by name. */
export function findModels(entries: AdminModelEntry[], text: string, language: string) {
  const wanted = text.toLowerCase();
  const { compare } = new Intl.Collator(language);
  return entries
    .filter((entry) => (entry.name ?? '').toLowerCase().includes(wanted))
    .toSorted((one, other) => compare(nameOf(one), nameOf(other)));
}

/** What the service has for whoever has not described the model: its own words. */
export const aboutOf = ({ id, meta, info }: AdminModelEntry) =>
  meta.description || info?.meta?.description || id;
