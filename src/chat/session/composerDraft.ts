import { isImageEntry } from '#api/fileAddress.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import type { sessionStore } from '#base/browserStorage.ts';
import { isRecord, parseJson } from '#base/records.ts';
import { safeWebUrl } from '#base/webUrl.ts';
import type { ComposerFile } from '#chat/types.ts';

/** The unsent message of a chat, as a tab keeps it. */
export interface ComposerDraft {
  prompt: string;
  files: ComposerFile[];
  selectedFilterIds: string[];
  imageGenerationEnabled: boolean;
}

type Storage = Pick<typeof sessionStore, 'read' | 'write' | 'remove'>;

const LONGEST_PROMPT = 1_000_000;
const MOST_FILES = 50;
const MOST_FILTERS = 100;

/** A new chat's draft has no id of its own. */
export const composerDraftKey = (chatId = '') =>
  chatId ? `${STORAGE_KEYS.draft}-${chatId}` : STORAGE_KEYS.draft;

export function loadComposerDraft(storage: Storage, chatId?: string): ComposerDraft | null {
  const key = composerDraftKey(chatId);
  const stored = storage.read(key);
  if (stored === null) return null;
  const draft = sanitizeComposerDraft(parseJson(stored, null));
  if (!draft) storage.remove(key);
  return draft;
}

/** False when there is nothing worth keeping, or no place to keep it. */
export function saveComposerDraft(storage: Storage, value: unknown, chatId?: string): boolean {
  const key = composerDraftKey(chatId);
  const draft = sanitizeComposerDraft(value);
  if (draft) return storage.write(key, JSON.stringify(draft));
  storage.remove(key);
  return false;
}

export function removeComposerDraft(storage: Storage, chatId?: string) {
  storage.remove(composerDraftKey(chatId));
}

/** Storage is checked like any outside input: wrong shapes are dropped. */
export function sanitizeComposerDraft(value: unknown): ComposerDraft | null {
  if (!isRecord(value)) return null;
  const prompt = typeof value.prompt === 'string' ? value.prompt : '';
  if (prompt.length > LONGEST_PROMPT) return null;
  const files = Array.isArray(value.files) ? value.files.slice(0, MOST_FILES) : [];
  const filters = Array.isArray(value.selectedFilterIds) ? value.selectedFilterIds : [];
  const filterIds = filters.slice(0, MOST_FILTERS).filter((id) => typeof id === 'string' && id);
  return {
    prompt,
    files: files.map(sanitizeDraftFile).filter((file) => file !== null),
    selectedFilterIds: [...new Set(filterIds)],
    imageGenerationEnabled: value.imageGenerationEnabled === true,
  };
}

const textIn = (value: unknown) => (typeof value === 'string' ? value : '');

function sanitizeDraftFile(value: unknown): ComposerFile | null {
  if (!isRecord(value)) return null;
  const entry = { type: textIn(value.type), content_type: textIn(value.content_type) };
  const isImage = isImageEntry(entry);
  const id = safeId(value.id) || (isRecord(value.file) ? safeId(value.file.id) : '');
  const given = safeFileUrl(value.url);
  const url = given === null ? id : given || (isImage ? id : '');
  const unfinished = value.status === 'uploading';
  if (!id && (unfinished || given === null)) return null;
  if (isImage && !url) return null;

  const file: ComposerFile = {
    ...value,
    ...entry,
    id,
    url,
    status: unfinished ? 'uploaded' : textIn(value.status),
    name: textIn(value.name),
  };
  if ('size' in value)
    file.size = Math.max(Number.isFinite(value.size) ? Number(value.size) : 0, 0);
  return file;
}

function safeId(value: unknown): string {
  if (typeof value === 'number' && Number.isFinite(value)) return String(value);
  const id = textIn(value).trim();
  return /^[\w.~-]{1,512}$/.test(id) ? id : '';
}

/** The address when it leads to the web or into Tarnis; null when it leads anywhere else. */
function safeFileUrl(value: unknown): string | null {
  if (value == null) return '';
  if (typeof value !== 'string') return null;
  const url = value.trim();
  // oxlint-disable-next-line no-control-regex
  if (/[\u0000-\u001f\u007f\\]/.test(value) || url.startsWith('//')) return null;
  if (!/^[a-z][a-z\d+.-]*:/i.test(url)) return url;
  return safeWebUrl(url) && url;
}
