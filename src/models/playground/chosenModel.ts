import type { CatalogModel } from '#api/assistants.ts';
import type { AppConfig } from '#api/session.ts';
import type { UserSettings } from '#app/settingsRecord.ts';

/** The chosen model while it exists, else the person's default, the service's, or the first there is. */
export function modelToRun(
  chosen: string,
  models: CatalogModel[],
  settings: UserSettings,
  config?: AppConfig,
): string {
  const defaults = (config?.default_models ?? '').split(',').map((id) => id.trim());
  const exists = (id: string) => models.some((model) => model.id === id);
  return [chosen, ...(settings.models ?? []), ...defaults].find(exists) ?? models[0]?.id ?? '';
}
