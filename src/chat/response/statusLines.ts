import type { StatusEntry } from '#chat/types.ts';
import { markdownToPlainText } from '#content/plainText.ts';

/** What the steps on the way to an answer say, and how they went. */

export type StatusKind = 'processing' | 'error' | 'warning' | 'success';
type Translate = (key: string, values?: Record<string, unknown>) => string;

const MOST_QUERIES = 20;
/** Descriptions that the service sends as texts to translate. */
const SEARCH_NOTES = ['No search query generated', 'Generating search query'];

const shortened = (text: string | undefined, maxLength: number) =>
  markdownToPlainText((text ?? '').slice(0, 8192), { maxLength });

export const queryText = (query: string | undefined) => shortened(query, 240);

/** A later step is the sign that an earlier one is over: `done` says so whatever the entry holds. */
export function statusLineKind(status: StatusEntry, done = false): StatusKind {
  if (!done && status.done === false) return 'processing';
  if (/fail/i.test(status.description ?? '')) return 'error';
  if (status.action === 'sources_retrieved' && Number(status.count ?? 0) === 0) return 'warning';
  return 'success';
}

export function hasWebResults({ action, items, urls }: StatusEntry): boolean {
  return action === 'web_search' && Boolean(items ?? urls);
}

/** The queries that a step is about to look up. */
export function statusQueries({ action, queries = [] }: StatusEntry): string[] {
  if (!/^(?:web_search_)?queries_generated$/.test(action ?? '')) return [];
  return queries.filter((query) => query.trim()).slice(0, MOST_QUERIES);
}

export function statusText(status: StatusEntry, t: Translate): string {
  const { action, description = '', count } = status;
  const searchQuery = queryText(status.query);

  if (hasWebResults(status) && description.includes('{{count}}'))
    return t(description, { count: (status.urls ?? status.items)?.length });
  if (action === 'knowledge_search')
    return t('Searching Knowledge for "{{searchQuery}}"', { searchQuery });
  if (statusQueries(status).length)
    return t(action === 'queries_generated' ? 'Querying' : 'Searching');
  if (action === 'sources_retrieved' && count != null) {
    if (count === 0) return t('No sources found');
    return count === 1 ? t('Retrieved 1 source') : t('Retrieved {{count}} sources', { count });
  }
  if (description.includes('{{searchQuery}}')) return t(description, { searchQuery });
  if ([...SEARCH_NOTES, 'Searching the web'].includes(description)) return t(description);
  return shortened(description, 320);
}
