import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Folder } from '../records.ts';
import { removeChats } from './chats.ts';

export function newFolder({ folders }: Platform, owner: string, name: string, fields = {}): Folder {
  const created_at = now();
  return folders.put({
    id: randomUUID(),
    owner,
    name,
    parent_id: null,
    is_expanded: false,
    meta: {},
    data: {},
    created_at,
    updated_at: created_at,
    ...fields,
  });
}

/** The folder's id with those of all folders inside it. */
export function familyOf({ folders }: Platform, { id, owner }: Folder) {
  const family = new Set([id]);
  const all = folders.all({ owner });
  for (const member of family) {
    for (const folder of all) if (folder.parent_id === member) family.add(folder.id);
  }
  return family;
}

/** Removes a folder with all folders inside it. Their chats stay, outside any folder, unless they go too. */
export function removeFolder(platform: Platform, folder: Folder, withChats = false) {
  const { chats, folders, store } = platform;
  store.together(() => {
    for (const folder_id of withChats ? familyOf(platform, folder) : []) {
      removeChats(platform, chats.all({ folder_id }));
    }
    folders.delete(folder.id);
  });
}
