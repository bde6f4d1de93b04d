import type { CatalogModel } from '#api/assistants.ts';
import { capableModels } from '#composer/uploadRules.ts';

/** The models that can do the reading: only those that see, where there are pictures to read. */
export function offeredModels(catalogue: CatalogModel[], hasPictures = false): CatalogModel[] {
  const named = catalogue.filter(({ id, name }) => id && name);
  if (!hasPictures) return named;
  const seeing = new Set(
    capableModels(
      named.map(({ id }) => id),
      'vision',
      catalogue,
    ),
  );
  return named.filter(({ id }) => seeing.has(id));
}

/** Said before anybody takes or chooses a picture. While the models are on their way nobody knows. */
export const nobodySees = (catalogue: CatalogModel[]) =>
  catalogue.length > 0 && !offeredModels(catalogue, true).length;
