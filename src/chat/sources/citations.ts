import { isRecord, type UnknownRecord } from '#base/records.ts';
import { safeWebUrl, sanitizeMarkdownLinkUrl } from '#base/webUrl.ts';
import type { CitedSource } from '#chat/sources/citedSource.ts';

/** One source of an answer, with all that was taken from it. */
export interface CitationGroup extends CitedSource {
  id: string;
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The sources of an answer in the order of their first appearance, which is that of their numbers. */
export function groupCitations(sources: unknown): CitationGroup[] {
  const groups = new Map<string, CitationGroup>();
  for (const entry of listOf(sources).filter(isRecord)) {
    const source = isRecord(entry.source) ? entry.source : {};
    const [metadata, distances] = [listOf(entry.metadata), listOf(entry.distances)];
    listOf(entry.document).forEach((document, index) => {
      const about = isRecord(metadata[index]) ? metadata[index] : undefined;
      const id = String(about?.source ?? source.id ?? 'N/A');
      const group = groups.get(id) ?? newGroup(id, source, about);
      groups.set(id, group);
      group.document.push(document);
      group.metadata.push(about);
      group.distances.push(distances[index]);
    });
  }
  return [...groups.values()];
}

function newGroup(id: string, source: UnknownRecord, about?: UnknownRecord): CitationGroup {
  const name = about?.name ? { name: String(about.name) } : {};
  const address = /^https?:\/\//.test(id) ? { name: id, url: id } : {};
  const record = { ...source, ...name, ...address };
  return { id, source: record, document: [], metadata: [], distances: [] };
}

/** How the scores of an answer can be told: as percentages, as bare values, or not at all. */
export function relevanceOf(groups: CitationGroup[]) {
  const scores = groups.flatMap(({ distances }) => distances).filter((score) => score != null);
  const within = scores.filter((score) => Number(score) >= -1 && Number(score) <= 1).length;
  const outside = scores.length - within;
  return {
    showPercentage: outside === 0,
    // One score of another kind than all others says that they cannot be compared.
    showRelevance: scores.length > 0 && within !== 1 && outside !== 1,
  };
}

/** The group that a mark in the text means: "2", or "2#" and the place within the source. */
export function citedGroup(groups: CitationGroup[], mark: string | number) {
  const number = Number.parseInt(String(mark), 10);
  return number > 0 ? groups[number - 1] : undefined;
}

/** An address of this site or of the web that may be opened for a source. */
export function safeEmbedUrl(url: unknown): string | null {
  const link = sanitizeMarkdownLinkUrl(url);
  return link?.startsWith('/') ? link : safeWebUrl(link);
}
