import { get } from 'svelte/store';
import { getFolders, type ChatFolder } from '#api/chatFolders.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import type { AppConfig, SessionUser } from '#api/session.ts';
import { wrongbookDisplayName } from '#api/wrongbook.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { config, folders, selectedFolder } from '#app/stores.ts';
import { GrowingList } from '#base/growingList.svelte.ts';
import { asRecord } from '#base/records.ts';

/** The folders of chats. This module alone writes the store `folders`, the latest change first. */

class FolderPages extends GrowingList<ChatFolder> {
  override async more() {
    await super.more();
    publish();
  }
  override async reload() {
    await super.reload();
    publish();
  }
}
export const folderPages = new FolderPages(async () => {
  const items = get(config)?.capabilities?.folders ? await getFolders(readSessionToken()) : [];
  return { items: items.map(asShown), hasMore: false };
});

/** Whether a folder is open is known here first, and to the service once the person has settled. */
export function asShown(folder: ChatFolder): ChatFolder {
  const shown = folderPages.rows.find(({ id }) => id === folder.id) ?? folder;
  return { ...folder, is_expanded: shown.is_expanded };
}

function publish() {
  folders.set(folderPages.rows.toSorted((a, b) => b.updated_at - a.updated_at));
}

onSessionEnd(() => {
  folderPages.clear();
  publish();
});

/** Whether the service keeps folders, and the person may have some. */
export function mayKeepFolders(user?: SessionUser | null, config?: AppConfig): boolean {
  const allowed = asRecord(user?.access?.capabilities).folders !== false;
  return config?.capabilities?.folders === true && (user?.role === 'admin' || allowed);
}

/** The folder is new or has changed. */
export function placeFolder(folder: ChatFolder) {
  folderPages.rows = [...folderPages.rows.filter(({ id }) => id !== folder.id), folder];
  publish();
  // The answer on its way doesn't know it yet.
  if (folderPages.loading) void folderPages.reload();
  selectedFolder.update((selected) => (selected?.id === folder.id ? folder : selected));
}

export const folderTitle = (
  { data, meta, name }: ChatFolder,
  translate: (key: string) => string,
) =>
  [meta?.kind, data?.kind].includes('wrongbook') ? wrongbookDisplayName(name, translate) : name;

/** The folders directly inside another one, or at the top level, as people look for names: 9 before 10. */
export function foldersInside(all: ChatFolder[], parentId: string | null, language?: string) {
  const { compare } = new Intl.Collator(language, { numeric: true, sensitivity: 'base' });
  return all
    .filter(({ parent_id }) => (parent_id ?? null) === parentId)
    .toSorted((a, b) => compare(a.name, b.name));
}

/** Whether a folder is the other one or lies in it, however deep. */
export function liesInside(all: ChatFolder[], id: string | null, otherId: string): boolean {
  const parents = new Map(all.map((folder) => [folder.id, folder.parent_id]));
  for (let next = id; next; next = parents.get(next) ?? null) {
    if (next === otherId) return true;
    parents.delete(next);
  }
  return false;
}

/** The name, or the first free one after it: "Notes 1". */
export function freeFolderName(all: ChatFolder[], name: string): string {
  const taken = new Set(foldersInside(all, null).map((folder) => folder.name.toLowerCase()));
  let free = name;
  for (let number = 1; taken.has(free.toLowerCase()); number++) free = `${name} ${number}`;
  return free;
}
