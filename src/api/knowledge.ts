/*
 * Reads, searches and changes knowledge bases and the files in them, through one client and with
 * the token passed in. Searches turn empty filters into null before `withQuery` takes them and
 * give back a `Page`. Files are added and taken out by their id, so their content does not pass
 * through here. The export stands apart: it replaces the JSON headers and reads a Blob.
 */
import { JSON_BOTH_WAYS, path, readBlob, tokenClient, withQuery } from '#api/request.ts';
import type { ResourceRecord } from '#api/resources.ts';

const library = tokenClient({ headers: JSON_BOTH_WAYS, alwaysAuthorize: true });

/** Who may read and who may write; null is open to everybody. */
export type AccessControlRule = {
  read?: { user_ids: string[] };
  write?: { user_ids: string[] };
} | null;

export interface KnowledgeBase {
  id: string;
  name: string;
  description: string;
  data?: { file_ids?: string[]; [field: string]: unknown } | null;
  /** `document`: the entry is a single document and has no page of its own. */
  meta?: { file_count?: number; document?: boolean; [field: string]: unknown } | null;
  access_control?: AccessControlRule;
  /** Whether the caller may change it. */
  write_access?: boolean;
  user?: { name?: string; email?: string } | null;
  files?: ResourceRecord[];
  /** Unix seconds. */
  updated_at: number;
}
/** A file as the search over all knowledge bases finds it. */
export type LibraryFile = ResourceRecord & {
  collection?: { id: string; name: string };
  legacy?: boolean;
};

export interface Page<Item> {
  items: Item[];
  total: number;
}
type Text = string | null;

export const createNewLibrary = (
  token: string,
  name: string,
  description: string,
  accessControl: AccessControlRule,
) =>
  library.postOnce<KnowledgeBase>(token, path`/library/create`, {
    name,
    description,
    access_control: accessControl,
  });

/**
 * The answer may be a plain array or a `Page`, so callers have to tell them apart, for instance
 * with `Array.isArray`. Page 0 becomes null, the same as no page.
 */
export const getLibraries = (token = '', page: number | null = null) =>
  library.get<KnowledgeBase[] | Page<KnowledgeBase>>(
    token,
    withQuery(path`/library/`, { page: page || null }),
  );

export const searchLibraries = (
  token = '',
  query: Text = null,
  viewOption: Text = null,
  page: number | null = null,
) =>
  library.get<Page<KnowledgeBase>>(
    token,
    withQuery(path`/library/search`, {
      query: query || null,
      view_option: viewOption || null,
      page: page || null,
    }),
  );

/**
 * Keeps the parameters of both file searches alike. Empty filters become null but `page` is passed
 * on as it is: `fileQuery('algebra')` gives that query, page 1 and null for the other three.
 */
const fileQuery = (
  query: Text = null,
  viewOption: Text = null,
  orderBy: Text = null,
  direction: Text = null,
  page = 1,
) => ({
  query: query || null,
  view_option: viewOption || null,
  order_by: orderBy || null,
  direction: direction || null,
  page,
});
/**
 * Derived from the function, so a new parameter reaches both searches by itself. They go by
 * position: add it at the end, or existing calls shift.
 */
type FileQuery = Parameters<typeof fileQuery>;

export const searchLibraryFiles = (token: string, ...query: FileQuery) =>
  library.get<Page<LibraryFile>>(
    token,
    withQuery(path`/library/search/files`, fileQuery(...query)),
  );

export const getLibraryById = (token: string, libraryId: string) =>
  library.get<KnowledgeBase>(token, path`/library/${libraryId}`);

export const getLibraryFilesById = (token: string, libraryId: string, ...query: FileQuery) =>
  library.get<Page<ResourceRecord>>(
    token,
    withQuery(path`/library/${libraryId}/files`, fileQuery(...query)),
  );

/**
 * Empty fields become undefined and drop out of the JSON, so a description cannot be emptied this
 * way. `access_control` has no such fallback because null is a value there: `null || undefined`
 * would lose the wish to open the base to everybody.
 */
export const updateLibraryById = (
  token: string,
  libraryId: string,
  form: Partial<Pick<KnowledgeBase, 'name' | 'description' | 'data' | 'access_control'>>,
) =>
  library.post<KnowledgeBase>(token, path`/library/${libraryId}/update`, {
    name: form.name || undefined,
    description: form.description || undefined,
    data: form.data || undefined,
    access_control: form.access_control,
  });

export const addFileToLibraryById = (token: string, libraryId: string, fileId: string) =>
  library.post<KnowledgeBase>(token, path`/library/${libraryId}/file/add`, { file_id: fileId });

export const removeFileFromLibraryById = (token: string, libraryId: string, fileId: string) =>
  library.post<KnowledgeBase>(token, path`/library/${libraryId}/file/remove`, { file_id: fileId });

/** Takes all files out. */
export const resetLibraryById = (token: string, libraryId: string) =>
  library.post<KnowledgeBase>(token, path`/library/${libraryId}/reset`);

/**
 * Ends the knowledge base itself, where `resetLibraryById` only empties it.
 */
export const deleteLibraryById = (token: string, libraryId: string) =>
  library.remove(token, path`/library/${libraryId}/delete`);

/**
 * Names no knowledge base, so it is not a way to reindex a single one.
 */
export const reindexLibraries = (token: string) => library.post(token, path`/library/reindex`);

/** A ZIP archive. */
export const exportLibraryById = (token: string, libraryId: string) =>
  library.get<Blob>(token, path`/library/${libraryId}/export`, undefined, {
    headers: {},
    read: readBlob,
  });
