import type { CatalogModel } from '#api/assistants.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';

interface Wishes {
  /** Of the address: "models" or "model", separated by commas. */
  named?: string | null;
  ofFolder?: string[] | null;
  /** Chosen last in this tab. */
  remembered?: string[] | null;
  ofPerson?: string[] | null;
  ofService?: string[] | null;
}

const visibleIds = (catalogue: CatalogModel[]) =>
  catalogue.filter(({ info }) => !info?.meta?.hidden).map(({ id }) => id);

const hasChoice = (ids: string[] | null | undefined): ids is string[] =>
  Boolean(ids?.some(Boolean));

/**
 * The models that a new chat starts with. `searchFor`: the address names a single model that is not
 * there; the person may look for it. An empty catalogue has not been loaded yet, and rules nothing out.
 */
export function modelsForNewChat(wishes: Wishes, catalogue: CatalogModel[]) {
  const named = wishes.named?.split(',') ?? [];
  const known = catalogue.map(({ id }) => id);
  const isMissing = named.length === 1 && known.length > 0 && !known.includes(named[0]);
  const { ofFolder, remembered, ofPerson, ofService } = wishes;

  const wanted = wishes.named
    ? named.filter((id) => !known.length || known.includes(id))
    : ([ofFolder, remembered, ofPerson, ofService].find(hasChoice) ?? []);
  const allowed = wishes.named ? wanted : wanted.filter(isIn(visibleIds(catalogue)));
  const fallback = known.length
    ? visibleIds(catalogue).slice(0, 1)
    : [ofPerson, ofService].find(hasChoice);
  const models = hasChoice(allowed) ? allowed : (fallback ?? []);
  return {
    models: models.length ? models : [''],
    searchFor: isMissing ? named[0] : undefined,
  };
}

const isIn = (ids: string[]) => (id: string) => !ids.length || ids.includes(id);

/** The choice without models that are gone or hidden. Places that wait for a model stay. */
export function keepAvailable(chosen: string[], catalogue: CatalogModel[]): string[] {
  if (!catalogue.length) return chosen;
  const visible = visibleIds(catalogue);
  const kept = chosen.filter((id) => !id || visible.includes(id));
  return hasChoice(kept) ? kept : [visible[0] ?? ''];
}

/** The next new chat of this tab begins with these models. */
export function rememberModels(ids: string[]) {
  if (hasChoice(ids)) sessionStore.write(STORAGE_KEYS.selectedModels, JSON.stringify(ids));
}

/** What was remembered counts once. */
export function recallModels(): string[] | null {
  const stored = parseJson(sessionStore.read(STORAGE_KEYS.selectedModels), null);
  sessionStore.remove(STORAGE_KEYS.selectedModels);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : null;
}
