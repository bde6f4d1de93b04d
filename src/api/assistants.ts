import type { AccessControlRule } from '#api/knowledge.ts';
import { JSON_BOTH_WAYS, path, SEND_JSON, tokenClient, withQuery } from '#api/request.ts';
import type { PromptSuggestion } from '#api/runtimeSettings.ts';
import type { UnknownRecord } from '#base/records.ts';

const assistants = tokenClient({ headers: JSON_BOTH_WAYS, alwaysAuthorize: true });

/** What a model can do; an absent flag counts as on, except `usage`. */
export interface ModelCapabilities {
  vision?: boolean;
  file_upload?: boolean;
  file_context?: boolean;
  usage?: boolean;
  citations?: boolean;
  status_updates?: boolean;
  builtin_tools?: boolean;
  [flag: string]: boolean | undefined;
}
export interface ModelMeta {
  profile_image_url?: string | null;
  description?: string | null;
  suggestion_prompts?: PromptSuggestion[] | null;
  tags?: { name: string }[];
  capabilities?: ModelCapabilities;
  knowledge?: UnknownRecord[];
  defaultFeatureIds?: string[];
  tts?: { voice?: string };
  hidden?: boolean;
  [field: string]: unknown;
}
/** A model definition as it is stored. Fields that the client does not know travel back unchanged. */
export interface ModelRecord {
  id: string;
  base_model_id?: string | null;
  name: string;
  is_active?: boolean;
  meta: ModelMeta;
  params: UnknownRecord;
  /** null: everybody may use it. */
  access_control?: AccessControlRule;
  [field: string]: unknown;
}
/** A model that the user can choose. */
export interface CatalogModel {
  id: string;
  name: string;
  owned_by?: string;
  /** "local", "external" or another. */
  connection_type?: string;
  direct?: boolean;
  preset?: boolean;
  is_active?: boolean;
  base_model_id?: string | null;
  tags?: { name: string }[];
  /** Only for models with a stored definition. */
  info?: Partial<Pick<ModelRecord, 'base_model_id' | 'meta' | 'params' | 'access_control'>>;
  [field: string]: unknown;
}

/** The catalogue; `base` leaves out what is built on other models, `refresh` asks the providers. */
export const getModels = (token = '', base = false, refresh = false): Promise<CatalogModel[]> =>
  assistants
    .get<{ data?: CatalogModel[] } | null>(
      token,
      withQuery(base ? path`/assistants/catalog/base` : path`/assistants/catalog`, {
        refresh: refresh || null,
      }),
      undefined,
      { alwaysAuthorize: false },
    )
    .then((answer) => answer?.data ?? []);

export const getBaseModels = (token = '') =>
  assistants.get<ModelRecord[]>(token, path`/assistants/base`);

export const getModelById = (token: string, id: string) =>
  assistants.get<ModelRecord & { write_access?: boolean }>(
    token,
    withQuery(path`/assistants/model`, { id }),
  );

/** Switches the model on or off. */
export const toggleModelById = (token: string, id: string) =>
  assistants.post<ModelRecord>(token, withQuery(path`/assistants/model/toggle`, { id }));

export const updateModelById = (token: string, id: string, model: ModelRecord) =>
  assistants.post<ModelRecord>(token, path`/assistants/model/update`, { ...model, id });

export const createNewModel = (token: string, model: ModelRecord) =>
  assistants.postOnce<ModelRecord>(token, path`/assistants/create`, model);

export const importModels = (token: string, models: unknown) =>
  assistants.postAgain(token, path`/assistants/import`, { models }, { headers: SEND_JSON });

export const deleteAllModels = (token: string) =>
  assistants.remove(token, path`/assistants/delete/all`);
