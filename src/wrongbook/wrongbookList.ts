import type { Wrongbook } from '#api/wrongbook.ts';
import { readPageCache, writePageCache } from '#api/pageCache.ts';

const KEY = 'wrongbook-list';

/** The list as this tab knew it last. */
export const knownWrongbooks = (): Wrongbook[] => {
  const known = readPageCache(KEY);
  return Array.isArray(known) ? known : [];
};

/** For the next visit. */
export const keepWrongbooks = (list: Wrongbook[]) => writePageCache(KEY, list);

/** Keeps a list that the person has changed, and has the sidebar read its own again. */
export function wrongbooksChanged(list: Wrongbook[]) {
  keepWrongbooks(list);
  window.dispatchEvent(new Event('wrongbooks:changed'));
}

export const wrongbookChanged = (changed: Wrongbook) =>
  wrongbooksChanged(
    knownWrongbooks().map((book) => (book.id === changed.id ? { ...book, ...changed } : book)),
  );

export const wrongbookDeleted = (id: string) =>
  wrongbooksChanged(knownWrongbooks().filter((book) => book.id !== id));
