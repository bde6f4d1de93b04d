/*
 * Carries out changes to folders in the service and keeps the sidebar's list in step. Work runs
 * inside `attempt`, which answers `false` when something throws, so the steps in it throw instead
 * of reporting for themselves. A change to one folder goes into the list through `placeFolder`,
 * while moving and deleting read the list again. Opening a folder also sets `selectedFolder`,
 * which deleting has to clear.
 */
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import {
  createNewFolder,
  deleteFolderById,
  getFolderById,
  updateFolderById,
  updateFolderIsExpandedById,
  updateFolderParentIdById,
  type ChatFolder,
  type ChatFolderFields,
} from '#api/chatFolders.ts';
import { getChatsByFolderId } from '#api/conversations.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { isGone } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { scheduleDeferredCommit } from '#app/deferredCommits.ts';
import { folders, selectedFolder } from '#app/stores.ts';
import { latest } from '#base/latest.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { attempt, leaveGoneChat } from '#conversations/chatActions.ts';
import { initChatList } from '#conversations/chatLists.ts';
import {
  asShown,
  folderPages,
  freeFolderName,
  liesInside,
  placeFolder,
} from '#conversations/folders/folderList.ts';
import { i18n } from '#locales/i18n.ts';

/** What can be done with a folder, in the sidebar and above its chats. Each answer says whether it worked. */

const t = (key: string) => get(i18n).t(key);
const FAILED = 'Operation failed. Please try again later.';

/**
 * Gives the trimmed name. A name of blanks only throws the translated text, which ends the action
 * before a request is sent.
 */
function requireName(name: string): string {
  return name.trim() || throwText(t('Folder name cannot be empty.'));
}
/**
 * A `throw` can't stand after `||`, so it is wrapped here; the type `never` keeps the result of
 * `requireName` a string.
 */
function throwText(text: string): never {
  throw text;
}

export const createFolder = (name: string): Promise<boolean> =>
  attempt(async () => {
    // Names are compared with the top level only and without regard to case: if "notes" is there,
    // "Notes" becomes "Notes 1".
    const free = freeFolderName(get(folders), requireName(name));
    placeFolder(await createNewFolder(readSessionToken(), { name: free }));
  }, FAILED);

/** Shows the change at once, and takes it back when it can't be stored. */
async function changeFolder(folder: ChatFolder, fields: ChatFolderFields) {
  // `fields.meta` may hold the icon alone. Merging keeps the folder's other entries, such as the
  // `kind` that `folderTitle` looks at.
  const meta = { ...folder.meta, ...fields.meta };
  placeFolder({ ...folder, ...fields, meta });
  try {
    // The answer may carry an older open state than the list, because that is saved with a delay;
    // `asShown` keeps the list's.
    placeFolder(asShown(await updateFolderById(readSessionToken(), folder.id, fields)));
  } catch (failure) {
    // Puts the former fields back but leaves the folder open or closed as it is now. The failure
    // is thrown on so that `attempt` can report it.
    placeFolder(asShown(folder));
    throw failure;
  }
  toast.success(t('Folder updated successfully'));
}

/**
 * `requireName` is called inside the function, so that its error reaches `attempt` and not the
 * caller.
 */
export const renameFolder = (folder: ChatFolder, name: string): Promise<boolean> =>
  attempt(() => changeFolder(folder, { name: requireName(name) }), FAILED);

/** An emoji by its short code. */
export const changeFolderIcon = (folder: ChatFolder, icon: string): Promise<boolean> =>
  attempt(() => changeFolder(folder, { meta: { icon } }), FAILED);

/** null: to the top level. */
export const moveFolder = (folderId: string, parentId: string | null): Promise<boolean> =>
  attempt(async () => {
    const folder = get(folders).find(({ id }) => id === folderId);
    // A folder dropped where it already lies needs no request. A missing `parent_id` counts as the
    // top level, like null.
    if (folder && (folder.parent_id ?? null) === parentId) return;
    await updateFolderParentIdById(readSessionToken(), folderId, parentId);
    await folderPages.reload();
  }, FAILED);

/** Opens or closes a folder in the sidebar. The service hears of it when the person has settled. */
export function expandFolder(folder: ChatFolder, isExpanded: boolean) {
  placeFolder({ ...folder, is_expanded: isExpanded });
  // The token is read when the saving starts, not when the folder is clicked.
  const save = () => updateFolderIsExpandedById(readSessionToken(), folder.id, isExpanded);
  scheduleDeferredCommit(`folder-expanded:${folder.id}`, () => attempt(save, FAILED), 500);
}

const readFolder = latest(getFolderById);

/** Shows the folder's chats, and puts the next new one into it. */
export async function openFolder(folder: ChatFolder) {
  selectedFolder.set(folder);
  void goto('/');
  try {
    const current = await readFolder(readSessionToken(), folder.id);
    // `placeFolder` also replaces the selected folder if the id is the same, so the open page gets
    // the fresh fields too.
    if (current) placeFolder(asShown(current));
  } catch (failure) {
    // The others are there as they were.
    if (!isGone(failure)) return;
    // The folder no longer exists, so it is deselected before the list is read again; otherwise
    // the next new chat would be meant for it.
    selectedFolder.set(null);
    toast.error(toErrorMessage(failure, textKey('Failed to load')));
    await folderPages.reload();
  }
}

export const deleteFolder = (folder: ChatFolder, withContents: boolean): Promise<boolean> =>
  attempt(async () => {
    await deleteFolderById(readSessionToken(), folder.id, withContents);
    const selected = get(selectedFolder);
    // This has to come before the reload, as it needs the parent links of the deleted folder. With
    // C in B in A, deleting A also deselects C.
    if (selected && liesInside(get(folders), selected.id, folder.id)) selectedFolder.set(null);
    toast.success(t('Folder deleted successfully'));
    void folderPages.reload();
    void initChatList();
    if (withContents) void leaveGoneChat();
  }, textKey('Failed to delete'));

export const exportFolder = (folder: ChatFolder): Promise<boolean> =>
  attempt(async () => {
    const chats = await getChatsByFolderId(readSessionToken(), folder.id);
    const { savePortableChats } = await import('#conversations/portableChats.ts');
    await savePortableChats(chats, `folder-${folder.name}-export-${Date.now()}.json`);
  }, FAILED);
