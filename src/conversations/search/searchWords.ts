import type { ChatFolder } from '#api/chatFolders.ts';
import type { ChatTag } from '#api/conversations.ts';
import { textKey } from '#base/textKey.ts';

/** The words by which a search is narrowed, such as "tag:maths". The service reads them. */
const FILTERS: Record<string, string> = {
  tag: textKey('search for tags'),
  folder: textKey('search for folders'),
  pinned: textKey('search for pinned chats'),
  shared: textKey('search for shared chats'),
  archived: textKey('search for archived chats'),
};

export interface WordSuggestion {
  /** What takes the place of the last word. */
  word: string;
  name: string;
  detail: string;
}
export interface WordSuggestions {
  heading: string;
  rows: WordSuggestion[];
}

/** Names become one word: "My Notes" is found by "my_notes". */
const asWord = (name: string) => name.replaceAll(' ', '_').toLowerCase();

function valuesOf(filter: string, tags: ChatTag[], folders: ChatFolder[]) {
  if (filter === 'tag') return [...tags, { id: 'none', name: textKey('Untagged') }];
  if (filter === 'folder') return folders.map(({ name }) => ({ id: asWord(name), name }));
  return ['true', 'false'].map((id) => ({ id, name: textKey(id === 'true' ? 'Yes' : 'No') }));
}

/** How the last word may go on. What is typed out completely is suggested no more. */
export function suggestWords(
  query: string,
  tags: ChatTag[],
  folders: ChatFolder[],
): WordSuggestions {
  const last = query.split(' ').at(-1)!.replace('：', ':');
  const [filter, typed] = last.split(/:(.*)/s);
  if (typed === undefined || !Object.hasOwn(FILTERS, filter)) {
    const rows = Object.entries(FILTERS).map(([name, detail]) => {
      return { word: `${name}:`, name: `${name}:`, detail };
    });
    const heading = textKey('Search options');
    return { heading, rows: rows.filter(({ word }) => word.startsWith(last)) };
  }
  const begun = asWord(typed);
  const rows = valuesOf(filter, tags, folders)
    .filter(({ id }) => id.startsWith(begun) && id !== begun)
    .map(({ id, name }) => ({ word: `${filter}:${id} `, name, detail: id }));
  return { heading: FILTERS[filter], rows };
}

export const takeWord = (query: string, { word }: WordSuggestion) =>
  query.slice(0, query.lastIndexOf(' ') + 1) + word;
