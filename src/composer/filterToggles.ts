import type { CatalogModel } from '#api/assistants.ts';

/** A function of a model that can be switched on for a question. */
export interface ToggleFilter {
  id: string;
  name: string;
  description?: string;
  /** The address of a picture. */
  icon?: string;
}

/** The filters that all these models share, as the first one lists them. */
export function sharedFilters(modelIds: string[], catalogue: CatalogModel[]): ToggleFilter[] {
  const [first = [], ...others] = modelIds.map((id) => {
    const filters = catalogue.find((model) => model.id === id)?.filters;
    return Array.isArray(filters) ? (filters as ToggleFilter[]) : [];
  });
  return first.filter(({ id }) => others.every((list) => list.some((filter) => filter.id === id)));
}
