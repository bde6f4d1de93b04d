import type { CatalogModel } from '#api/assistants.ts';

/** The ids in a text that joins them with commas. */
export const idsIn = (text: string | null | undefined) => (text ?? '').split(',').filter(Boolean);

/** All models in the stored order; those that it doesn't know follow by their id. */
export function orderedIds(models: CatalogModel[], order: string[] = []) {
  const ids = models.map(({ id }) => id);
  const others = ids.filter((id) => !order.includes(id));
  return [
    ...order.filter((id) => ids.includes(id)),
    ...others.toSorted((one, other) => one.localeCompare(other)),
  ];
}
