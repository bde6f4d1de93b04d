import type { CatalogModel, ModelCapabilities, ModelMeta, ModelRecord } from '#api/assistants.ts';
import type { AccessControlRule } from '#api/knowledge.ts';
import type { UnknownRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';

/** How a model answers. A key that is null or missing leaves it to the service. */
export type ModelParams = UnknownRecord;

/** A knowledge base or a file that the model knows. */
export interface ModelKnowledgeItem extends UnknownRecord {
  id?: string | null;
  name?: string;
  type?: string;
  status?: string;
  /** Finds the row of a file that is being uploaded. */
  itemId?: string;
  legacy?: boolean;
}

/** A model as the form holds it, in the form's own words. */
export interface ModelDraft {
  /** All that the form doesn't change goes back as it came. */
  model: Partial<ModelRecord>;
  id: string;
  name: string;
  baseId: string | null;
  picture: string | null;
  hasDescription: boolean;
  description: string;
  tags: { name: string }[];
  suggestions: ModelMeta['suggestion_prompts'];
  system: string;
  /** `stop` is one text here, its parts set off by commas. */
  params: ModelParams;
  knowledge: ModelKnowledgeItem[];
  capabilities: ModelCapabilities;
  voice: string;
  access: AccessControlRule;
}

export const DEFAULT_MODEL_IMAGE_PATH = '/static/tarnis-mark.png';
export const DEFAULT_BASE_MODEL_ID = 'Tarnis-Max-v1';
const FALLBACK_MODEL_SLUG = 'tarnis-model';

const HOUSE_BASE_MODELS: CatalogModel[] = [
  { id: DEFAULT_BASE_MODEL_ID, name: 'Tarnis Max' },
  { id: 'Tarnis-Standard-v1', name: 'Tarnis Standard' },
].map((model) => ({ ...model, owned_by: 'tarnis', connection_type: 'managed' }));

const DEFAULT_CAPABILITIES: ModelCapabilities = {
  vision: true,
  file_upload: true,
  file_context: true,
  citations: true,
  status_updates: true,
  builtin_tools: true,
};

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** A stored model as `ModelEditor.svelte` changes it; `recordOf` is the way back. */
export function draftOf(model: Partial<ModelRecord> | null = null): ModelDraft {
  const copy: Partial<ModelRecord> = structuredClone(model ?? {});
  const { meta = {}, params = {} } = copy;
  return {
    model: copy,
    id: copy.id ?? '',
    name: copy.name ?? '',
    baseId: copy.base_model_id ?? null,
    picture: meta.profile_image_url ?? null,
    hasDescription: meta.description !== null,
    description: meta.description ?? '',
    tags: meta.tags ?? [],
    suggestions: meta.suggestion_prompts ?? null,
    system: textOf(params.system),
    params: {
      ...params,
      stop: Array.isArray(params.stop) ? params.stop.join(',') : (params.stop ?? null),
    },
    knowledge: (meta.knowledge ?? []).map(presentShape),
    capabilities: { ...DEFAULT_CAPABILITIES, ...meta.capabilities },
    voice: textOf(meta.tts?.voice),
    access: copy.access_control === undefined ? {} : copy.access_control,
  };
}

/** Older models name their knowledge bases in two other ways. */
function presentShape(item: UnknownRecord): ModelKnowledgeItem {
  const { name, type, collection_name, collection_names } = item;
  if (collection_name && type !== 'file')
    return { id: String(collection_name), name: textOf(name), legacy: true };
  if (collection_names)
    return { name: textOf(name), type: 'collection', collection_names, legacy: true };
  return item;
}

/** Why the draft can't be saved yet. */
export function refusalOf({ id, name, baseId, knowledge }: ModelDraft, needsBase: boolean) {
  if (!id) return textKey('Model ID is required.');
  if (!name) return textKey('Model Name is required.');
  if (needsBase && !baseId) return textKey('Base Model is required.');
  if (knowledge.some(({ status }) => status === 'uploading'))
    return textKey('Please wait until all files are uploaded.');
  return '';
}

const isSet = (value: unknown) => value !== null && value !== undefined && value !== '';

/** The record to store. What stands on its default is not in it. */
export function recordOf(draft: ModelDraft): ModelRecord {
  const { model, params, description, knowledge, voice } = draft;
  const {
    knowledge: _knowledge,
    tts,
    defaultFeatureIds,
    filterIds: _filters,
    defaultFilterIds: _defaultFilters,
    actionIds: _actions,
    ...meta
  } = model.meta ?? {};
  const spoken = { ...tts, voice: voice || undefined };
  const set = {
    ...params,
    system: draft.system.trim() && draft.system,
    stop: partsOf(params.stop),
  };

  return structuredClone({
    ...model,
    id: draft.id,
    name: draft.name,
    base_model_id: draft.baseId || null,
    access_control: draft.access,
    meta: {
      ...meta,
      profile_image_url: draft.picture,
      description: draft.hasDescription && description.trim() ? description : null,
      suggestion_prompts: draft.suggestions,
      tags: draft.tags,
      capabilities: draft.capabilities,
      ...(knowledge.length && { knowledge }),
      ...(defaultFeatureIds?.length && { defaultFeatureIds }),
      ...(Object.values(spoken).some(isSet) && {
        tts: Object.fromEntries(Object.entries(spoken).filter(([, value]) => value !== undefined)),
      }),
    },
    params: Object.fromEntries(Object.entries(set).filter(([, value]) => isSet(value))),
  });
}

/** A blank after a comma belongs to what follows it. */
function partsOf(stop: unknown) {
  const text = textOf(stop);
  return text ? text.split(',').filter((part) => part.trim()) : null;
}

/** What stands between Chinese words belongs to none of those that are left. */
export const slugifyModelName = (name: string) =>
  name
    .replace(/\s+/g, '-')
    .replace(/[^a-z\d-]/gi, '')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase() || FALLBACK_MODEL_SLUG;

/** An id from the name, with a number where others have it already, in whatever letter case. */
export function deriveUniqueModelId(name: string, taken: Iterable<string>): string {
  const ids = new Set(Array.from(taken, (id) => id.trim().toLowerCase()));
  const slug = slugifyModelName(name);
  for (let number = 1; ; number += 1) {
    const id = number === 1 ? slug : `${slug}-${number}`;
    if (!ids.has(id)) return id;
  }
}

const withoutLatest = (id: string) =>
  id
    .replace(/:latest$/i, '')
    .trim()
    .toLowerCase();

const isBaseModelCandidate = ({ id, preset, base_model_id, info, direct }: CatalogModel) =>
  Boolean(id) && !preset && !base_model_id && !info?.base_model_id && !direct;

/** What a model can be built on, those of the house first. */
export function listBaseModels(catalogue: CatalogModel[], ownId = ''): CatalogModel[] {
  const seen = new Set(['']);
  const others = catalogue.filter((model) => isBaseModelCandidate(model) && model.id !== ownId);
  return [...HOUSE_BASE_MODELS, ...others].filter(({ id }) => {
    const key = withoutLatest(id);
    return !seen.has(key) && seen.add(key);
  });
}

/** The base as the list has it; null when it isn't there. */
export const findBase = (bases: CatalogModel[], id: string | null) =>
  bases.find((base) => id && (base.id === id || base.id === `${id}:latest`))?.id ?? null;

export const isDefaultModelImage = (picture: string, origin: string) =>
  ['', DEFAULT_MODEL_IMAGE_PATH, origin + DEFAULT_MODEL_IMAGE_PATH].includes(picture);
