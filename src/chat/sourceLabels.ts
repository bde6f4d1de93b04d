import type { CatalogModel, ModelCapabilities } from '#api/assistants.ts';
import type { SourceEntry } from '#chat/types.ts';

/** Whether a model may do something; what its record does not mention it may. */
export const isCapable = (
  model: CatalogModel | null | undefined,
  capability: keyof ModelCapabilities,
) => model?.info?.meta?.capabilities?.[capability] !== false;

/** What the citation numbers of an answer stand for, as its list of sources counts them. */
export function sourceLabels(sources: SourceEntry[] = []): string[] {
  const labels = new Map<string, string>();
  for (const { source, metadata } of sources)
    for (const { source: id, name } of metadata) {
      const label = name || (/^https?:\/\//.test(id) ? id : source?.name || id);
      if (!labels.has(id)) labels.set(id, label);
    }
  return [...labels.values()];
}
