import type { CatalogModel, ModelCapabilities } from '#api/assistants.ts';
import { groupCitations } from '#chat/sources/citations.ts';

/** Whether a model may do something; what its record does not mention it may. */
export const isCapable = (
  model: CatalogModel | null | undefined,
  capability: keyof ModelCapabilities,
) => model?.info?.meta?.capabilities?.[capability] !== false;

/** What the citation numbers of an answer stand for. */
export const sourceLabels = (sources: unknown): string[] =>
  groupCitations(sources).map(({ id, source, metadata }) =>
    String(metadata[0]?.name || source.name || id),
  );
