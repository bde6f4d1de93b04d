import { isRecord, type Json, recordOf, textOf } from '../base/http.ts';
import { mayUse } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Person, StoredModel } from '../records.ts';
import { houseModels, isHouseModel } from './houseModels.ts';
import { providerModels } from './providers.ts';

export interface CatalogModel extends Json {
  id: string;
  name: string;
  is_active: boolean;
  info?: StoredModel | Json;
}

export interface ResolvedModel {
  base: string;
  params: Json;
  instructions: string[];
  /** Knowledge bases and files, and those who may have given them to the model. */
  knowledge: { item: Json; lenders: string[] }[];
  /** Whether it gets the text of files that people send along. */
  readsFiles: boolean;
}

interface Wishes {
  /** Only models that others can be built on. */
  base?: boolean;
  /** Ask the providers again. */
  refresh?: boolean;
  /** Switched-off models too, for those who switch them on. */
  inactive?: boolean;
}

/** The models that the person may use, in the administrators' order. */
export async function catalogueFor(
  platform: Platform,
  person: Person,
  { base, refresh, inactive }: Wishes = {},
): Promise<CatalogModel[]> {
  const offered = await providerModels(platform, refresh);
  const stored = platform.models.all();
  // Where several offer one id, the first one answers to it.
  const byId = new Map([...houseModels, ...offered].toReversed().map((model) => [model.id, model]));
  const known = [...houseModels, ...offered].filter((model) => byId.get(model.id) === model);
  const bases = known.map((model) => {
    const record = stored.find(({ id }) => id === model.id);
    return record ? overlay(model, record) : { ...model, is_active: true };
  });
  const isBase = ({ id }: StoredModel) => bases.some((model) => model.id === id);
  const built = base
    ? []
    : stored.filter((model) => model.base_model_id && !isBase(model)).map(presetOf);

  const order = platform.settings.read('models').MODEL_ORDER_LIST;
  const placeOf = ({ id }: CatalogModel) => (order.includes(id) ? order.indexOf(id) : order.length);
  return [...bases, ...built]
    .filter((model) => model.is_active || inactive)
    .filter((model) => mayUse(person, model.info))
    .map((model) => ({ ...model, access_control: recordOf(model.info).access_control ?? null }))
    .toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** A model of the house or of a provider, as the administrators changed it. */
const overlay = (model: Json, record: StoredModel): CatalogModel => ({
  ...model,
  id: record.id,
  name: record.name,
  is_active: record.is_active,
  info: {
    ...record,
    meta: {
      ...(isRecord(model.info) && isRecord(model.info.meta) ? model.info.meta : {}),
      // What an administrator left on its default is still the model's own.
      ...Object.fromEntries(Object.entries(record.meta).filter(([, value]) => value !== null)),
    },
  },
});

const presetOf = (record: StoredModel): CatalogModel => ({
  id: record.id,
  name: record.name,
  object: 'model',
  owned_by: 'tarnis',
  connection_type: 'local',
  preset: true,
  is_active: record.is_active,
  base_model_id: record.base_model_id,
  tags: record.meta.tags ?? [],
  info: record,
});

/** The knowledge bases and files of a model. Older ones name their knowledge bases in two other ways. */
export function knowledgeOf({ meta }: StoredModel): Json[] {
  const items = Array.isArray(meta.knowledge) ? meta.knowledge.filter(isRecord) : [];
  return items.flatMap((item) => {
    const { type, id, collection_name, collection_names } = item;
    if (Array.isArray(collection_names))
      return collection_names.map((name) => ({ type: 'collection', id: name }));
    if (type === 'file') return [item];
    return [{ type: 'collection', id: id ?? collection_name }];
  });
}

/** The model that really answers, with the instructions, parameters and knowledge of those built on it. */
export function resolveModel(platform: Platform, person: Person, id: string): ResolvedModel | null {
  const params: Json = {};
  const instructions: string[] = [];
  const knowledge: ResolvedModel['knowledge'] = [];
  let readsFiles = true;
  const seen = new Set<string>();
  let base = id;
  for (let model = platform.models.get(id); model; model = platform.models.get(base)) {
    if (seen.has(model.id) || !model.is_active || !mayUse(person, model)) return null;
    seen.add(model.id);
    const { system, ...rest } = model.params;
    if (textOf(system)) instructions.unshift(textOf(system));
    const lenders = [model.owner, ...(model.left_by ?? [])];
    knowledge.push(...knowledgeOf(model).map((item) => ({ item, lenders })));
    readsFiles &&= recordOf(model.meta.capabilities).file_context !== false;
    for (const [name, value] of Object.entries(rest)) params[name] ??= value;
    if (!model.base_model_id || model.base_model_id === model.id) break;
    base = model.base_model_id;
  }
  return { base, params, instructions, knowledge, readsFiles };
}

/** Whether the demo model stands behind this one, which can chat but do no other job. */
export const answersAtHome = (platform: Platform, person: Person, id: string) =>
  isHouseModel(resolveModel(platform, person, id)?.base ?? '');
