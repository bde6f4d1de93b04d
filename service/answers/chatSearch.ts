/*
 * Turns a typed query into a selection on the chat store: free words go to the store as its search
 * words, while words such as "folder:" become a test that each chat must pass. Archived chats stay
 * out unless the query names them.
 */
import type { Selection } from '../base/store.ts';
import type { Platform } from '../platform.ts';
import type { Chat } from '../records.ts';
import { tagOf } from './chats.ts';

/** Chats that hold every free word of the query and pass its filters, such as "tag:algebra"; newest first. */
export function searchChats(
  platform: Platform,
  owner: string,
  query: string,
  part: Selection<Chat> = {},
): Chat[] {
  const words = query
    .toLowerCase()
    // Chinese keyboards write a colon of their own.
    .replace(/(?<!\S)(tag|folder|pinned|shared|archived)：/g, '$1:')
    .split(/\s+/)
    .filter(Boolean);
  const filters = words.filter((word) => /^(tag|folder|pinned|shared|archived):/.test(word));
  const free = words.filter((word) => !filters.includes(word));

  const folders = new Map(platform.folders.all({ owner }).map(({ id, name }) => [id, name]));
  const passes = (chat: Chat) =>
    filters.every((filter) => {
      const [kind, value] = [
        filter.slice(0, filter.indexOf(':')),
        filter.slice(filter.indexOf(':') + 1),
      ];
      // A filter still without a value, such as "tag:", holds no chat back.
      if (!value) return true;
      if (kind === 'tag' && value === 'none') return !chat.tags.length;
      if (kind === 'tag') return chat.tags.some((tag) => tagOf(tag).id === value);
      // The query is split at spaces, so the folder "Year Nine" is found by "folder:year_nine". A
      // chat in no folder yields an empty id, which equals no value.
      if (kind === 'folder') return tagOf(folders.get(chat.folder_id ?? '') ?? '').id === value;
      // Any value but "true" counts as false.
      if (kind === 'shared') return !!chat.share_id === (value === 'true');
      return chat[kind as 'pinned' | 'archived'] === (value === 'true');
    });

  // Even "archived:false" lifts the store's own limit; passes then does the sorting out.
  const archivedToo = filters.some((filter) => filter.startsWith('archived:'));
  return platform.chats.all(archivedToo ? { owner } : { owner, archived: false }, {
    ...part,
    latest: 'updated_at',
    words: free.join(' '),
    where: filters.length ? passes : undefined,
  });
}
