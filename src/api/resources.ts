import { toErrorMessage } from '#api/errorText.ts';
import { Failure } from '#api/failure.ts';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { getResourceContentAuth } from '#api/protectedResources.ts';
import {
  ACCEPT_JSON,
  JSON_BOTH_WAYS,
  path,
  readJson,
  tokenClient,
  withQuery,
} from '#api/request.ts';
import { createLineStreamReader } from '#api/streams.ts';
import { asRecord, isRecord, parseJson, type UnknownRecord } from '#base/records.ts';

const resources = tokenClient({ headers: JSON_BOTH_WAYS, alwaysAuthorize: true });

/** An uploaded file. */
export interface ResourceRecord {
  id: string;
  name?: string;
  filename?: string;
  description?: string;
  meta?: {
    name?: string;
    /** Bytes. */
    size?: number;
    content_type?: string;
    collection_name?: string;
    [field: string]: unknown;
  };
  /** `content` is the text that was found in the file. */
  data?: { content?: string; [field: string]: unknown } | null;
  collection_name?: string;
  error?: unknown;
  /** Absent once the uploader's account is gone. */
  user?: { name?: string; email?: string } | null;
  /** Unix seconds. */
  updated_at?: number;
  [field: string]: unknown;
}

/**
 * What a chat or a model keeps of a file or knowledge base: not its text, which would travel with every save,
 * nor who uploaded it, since others may read the record.
 */
export function withoutContents({
  data: _data,
  user: _user,
  files: _files,
  ...item
}: UnknownRecord) {
  return item;
}

/** What an uploaded file is for; nothing for a chat's attachment. */
export type UploadMetadata =
  | { knowledge_id: string }
  | { kind: 'wrongbook'; wrongbook_id: string }
  | { kind: 'homework'; project_id?: string }
  | { kind: 'moment_image' };

/**
 * Uploads a file and waits until the service has read it. `process` tells whether it shall; without
 * it the service decides. Sent again because the line broke meanwhile, the file is still there once.
 */
export async function uploadFile(
  token: string,
  file: File,
  metadata?: UploadMetadata | null,
  process?: boolean | null,
): Promise<ResourceRecord> {
  const form = new FormData();
  form.append('file', file);
  if (metadata) form.append('metadata', JSON.stringify(metadata));
  const target = withQuery(path`/resources/`, { process });
  return resources.postOnce<ResourceRecord>(token, target, form, {
    headers: ACCEPT_JSON,
    async read(response) {
      const record = await readJson(response);
      if (isRecord(record)) await followProcessing(token, record as ResourceRecord);
      return record;
    },
  });
}

async function followProcessing(token: string, record: ResourceRecord) {
  const lines = createLineStreamReader((await getFileProcessStatus(token, record.id)).body);
  for (let line = await lines.read(); !line.done; line = await lines.read()) {
    console.debug('File processing status', line.value);
    const frame = parseJson(line.value.replace(/^data: /, ''), undefined);
    if (frame === undefined) continue;
    const { error } = asRecord(frame);
    if (error) record.error = error;
    if (record.data) record.data = frame as ResourceRecord['data'];
  }
  const { error } = record;
  if (error) throw new Failure(typeof error === 'string' ? error : toErrorMessage(error), 400);
}

function getFileProcessStatus(token: string, fileId: string): Promise<Response> {
  const target = withQuery(path`/resources/${fileId}/process/status`, { stream: true });
  return resources.get(token, target, undefined, {
    headers: ACCEPT_JSON,
    read: async (response) => response,
    explain: (failure, status) =>
      toErrorMessage(failure, `Failed to get file processing status (${status})`),
  });
}

export const getFileById = (token: string, fileId: string) =>
  resources.get<ResourceRecord>(token, path`/resources/${fileId}`);

/** Replaces the text that was found in the file. */
export const updateFileDataContentById = (token: string, fileId: string, content: string) =>
  resources.post(token, path`/resources/${fileId}/data/content/update`, { content });

export async function getFileContentById(token: string, fileId: string): Promise<ArrayBuffer> {
  // The id as it was given decides: one that leads to another path gets no session.
  const auth = getResourceContentAuth(`${PLATFORM_API_BASE}/resources/${fileId}/content`, token);
  return resources.get<ArrayBuffer>('', path`/resources/${fileId}/content`, undefined, {
    headers: { ...ACCEPT_JSON, ...auth.headers },
    alwaysAuthorize: false,
    credentials: auth.credentials,
    read: (response) => response.arrayBuffer(),
  });
}

export const deleteAllFiles = (token: string) => resources.remove(token, path`/resources/all`);
