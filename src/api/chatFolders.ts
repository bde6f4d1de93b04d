import { JSON_BOTH_WAYS, path, tokenClient, withQuery } from '#api/request.ts';

const collections = tokenClient({ headers: JSON_BOTH_WAYS, alwaysAuthorize: true });

/** A folder of chats. Every wrongbook and every project owns one. */
export interface ChatFolder {
  id: string;
  name: string;
  /** null at the top level. */
  parent_id: string | null;
  is_expanded?: boolean;
  meta?: {
    /** An emoji's short code. */
    icon?: string;
    background_image_url?: string | null;
    /** "wrongbook" marks a wrongbook's folder. */
    kind?: string;
    [field: string]: unknown;
  } | null;
  data?: {
    system_prompt?: string;
    files?: { status?: string; [field: string]: unknown }[];
    /** The models last chosen for chats in the folder. */
    model_ids?: string[];
    [field: string]: unknown;
  } | null;
  /** Unix seconds. */
  created_at: number;
  updated_at: number;
}
export type ChatFolderFields = Partial<Pick<ChatFolder, 'name' | 'meta' | 'data'>>;

export const createNewFolder = (token: string, folder: ChatFolderFields) =>
  collections.postOnce<ChatFolder>(token, path`/collections/`, folder);

export const getFolders = (token = '') => collections.get<ChatFolder[]>(token, path`/collections/`);

export const getFolderById = (token: string, folderId: string) =>
  collections.get<ChatFolder>(token, path`/collections/${folderId}`);

export const updateFolderById = (token: string, folderId: string, fields: ChatFolderFields) =>
  collections.post<ChatFolder>(token, path`/collections/${folderId}/update`, fields);

export const updateFolderIsExpandedById = (token: string, folderId: string, isExpanded: boolean) =>
  collections.post(token, path`/collections/${folderId}/update/expanded`, {
    is_expanded: isExpanded,
  });

/** null moves the folder to the top level. */
export const updateFolderParentIdById = (
  token: string,
  folderId: string,
  parentId: string | null,
) => collections.post(token, path`/collections/${folderId}/update/parent`, { parent_id: parentId });

export const deleteFolderById = (token: string, folderId: string, deleteContents: boolean) =>
  collections.remove(
    token,
    withQuery(path`/collections/${folderId}`, { delete_contents: Boolean(deleteContents) }),
  );
