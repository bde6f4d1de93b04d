/*
 * Reads and writes service-wide settings under `/runtime-settings`: a whole configuration, the
 * model lists, prompt suggestions and banners. Each function hands the caller's token to one
 * shared client, so no session and no copy of an answer is kept here. The setters for suggestions
 * and banners wrap their array in an object under a key, while the model lists are the request
 * body themselves.
 */
import { path, tokenClient } from '#api/request.ts';

const settings = tokenClient({ alwaysAuthorize: true });

/** A notice that the chat page shows to everybody. */
export interface Banner {
  id: string;
  /** Empty until one is chosen. */
  type: '' | 'info' | 'warning' | 'error' | 'success';
  title?: string;
  /** Markdown. */
  content: string;
  /** Where to learn more. */
  url?: string;
  dismissible: boolean;
  /** Unix seconds. */
  timestamp: number;
}
export interface PromptSuggestion {
  /** Title and subtitle. */
  title: [string, string];
  content: string;
}
export interface ModelsConfig {
  /** Model ids, joined with commas. */
  DEFAULT_MODELS?: string | null;
  DEFAULT_PINNED_MODELS?: string | null;
  /**
   * Unlike the two fields above, this is a real array and must not be joined.
   */
  MODEL_ORDER_LIST?: string[] | null;
}

/**
 * `config` goes out unchecked, so the compiler does not notice a value of the wrong shape.
 */
export const importConfig = (token: string, config: unknown) =>
  settings.post(token, path`/runtime-settings/import`, { config });

export const exportConfig = (token: string) => settings.get(token, path`/runtime-settings/export`);

export const getModelsConfig = (token: string) =>
  settings.get<ModelsConfig>(token, path`/runtime-settings/models`);

export const setModelsConfig = (token: string, config: ModelsConfig) =>
  settings.post<ModelsConfig>(token, path`/runtime-settings/models`, config);

export const setDefaultPromptSuggestions = (token: string, suggestions: PromptSuggestion[]) =>
  settings.post<PromptSuggestion[]>(token, path`/runtime-settings/suggestions`, { suggestions });

export const getBanners = (token: string) =>
  settings.get<Banner[]>(token, path`/runtime-settings/banners`);

export const setBanners = (token: string, banners: Banner[]) =>
  settings.post<Banner[]>(token, path`/runtime-settings/banners`, { banners });
