import type { TeacherFeedback } from '#api/corrections.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { refusal } from '#api/failure.ts';
import type { ReviewState } from '#api/learning/wrongbookReview.ts';
import { ACCEPT_JSON, JSON_BOTH_WAYS, path, sessionClient, withQuery } from '#api/request.ts';
import type { ResourceRecord } from '#api/resources.ts';
import { parseJson, type UnknownRecord } from '#base/records.ts';

const corrections = sessionClient({
  headers: (hasBody) => (hasBody ? JSON_BOTH_WAYS : ACCEPT_JSON),
  read: readAnswer,
});

/** Some answers are no JSON: a text stands for itself, and a page of a gateway for its words. */
async function readAnswer(response: Response): Promise<unknown> {
  const text = await response.text();
  const answer = text ? parseJson(text, text) : null;
  if (response.ok) return answer;
  const failure = typeof answer === 'string' ? visibleText(answer) : answer;
  const fallback = `请求失败：${response.status} ${response.statusText}`.trim();
  throw refusal(failure, response.status, () => toErrorMessage(failure, fallback));
}

const visibleText = (html: string) =>
  html
    .replace(/<(script|style)\b[\s\S]*?<\/\1>/gi, ' ')
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 300);

export interface Wrongbook {
  id: string;
  name: string;
  description?: string | null;
  /** Marks the one that collects mistakes by itself, and the one that takes archived chats. */
  description_code?: 'auto_collect' | 'archive';
  is_default?: boolean;
  /** The chat folder of its archived chats; absent until the service has made one. */
  folder_id?: string | null;
  item_count?: number;
  /** Unix seconds. */
  updated_at?: number;
}
/**
 * One mistake. Its data come from many sources under many names: read them through the readers of
 * `#wrongbook`.
 */
export interface WrongbookItem {
  id: string;
  source_file_id?: string;
  schema?: object;
  data: UnknownRecord;
  meta?: {
    review_state?: ReviewState;
    teacher_feedback?: TeacherFeedback[];
    edited_manually?: boolean;
    [field: string]: unknown;
  };
  created_at?: number;
  /** Unix seconds; a value above 1e11 is in milliseconds. */
  updated_at?: number;
}
export type WrongbookItemForm = Partial<
  Pick<WrongbookItem, 'source_file_id' | 'schema' | 'data' | 'meta'>
>;
export interface WrongbookSettings {
  auto_collect?: boolean;
  /** False when the service collects nothing at all. */
  master_enabled?: boolean;
}
/** What a model has found in a text, a file or chats. */
export interface WrongbookExtraction {
  items?: UnknownRecord[];
  count?: number;
  duplicate_count?: number;
  duplicates?: unknown[];
  /** More than were asked for: whoever asks again gets them. */
  left_count?: number;
  /** Questions without the right answer, which are no mistakes yet. */
  unanswered?: UnknownRecord[];
  /** How much of a very long text nobody has read, from 0 to 1. */
  unread_share?: number;
  token_usage?: unknown;
}
export interface WrongbookExtractionJob {
  job_id?: string;
  status?: string;
  error?: unknown;
  result?: WrongbookExtraction | null;
}

// Wrongbooks

export const DEFAULT_WRONGBOOK_NAME = '错题本';
export const DEFAULT_WRONGBOOK_DESCRIPTION = '一键加入错题本的对话会归档到这里。';

const DEFAULT_NAMES = [DEFAULT_WRONGBOOK_NAME, 'Wrongbook'];
const ARCHIVE_TEXT = 'Chats added with one click are archived here.';
const COLLECTED_TEXT = 'Mistakes collected automatically are kept here.';
/** Descriptions that the service has stored in Chinese or English, and the text to show for them. */
const KNOWN_DESCRIPTIONS = new Map([
  ['自动收集的错题与复习记录', COLLECTED_TEXT],
  [DEFAULT_WRONGBOOK_DESCRIPTION, ARCHIVE_TEXT],
  [ARCHIVE_TEXT, ARCHIVE_TEXT],
]);

type Translate = (key: string) => string;
const trimmed = (text: unknown) => String(text ?? '').trim();

export const isDefaultWrongbookName = (name: unknown): boolean =>
  DEFAULT_NAMES.includes(trimmed(name));

export function wrongbookDisplayName(
  name: string | null | undefined,
  translate: Translate,
  wrongbook?: Partial<Wrongbook> | null,
): string {
  const isDefault = wrongbook?.is_default || isDefaultWrongbookName(name);
  return isDefault ? translate('Wrongbook') : trimmed(name);
}

export function wrongbookDisplayDescription(
  description: string | null | undefined,
  translate: Translate,
  wrongbook?: Partial<Wrongbook> | null,
): string {
  const code = wrongbook?.description_code;
  if (code === 'auto_collect') return translate(COLLECTED_TEXT);
  if (code === 'archive') return translate(ARCHIVE_TEXT);
  const text = trimmed(description);
  const known = KNOWN_DESCRIPTIONS.get(text);
  return known ? translate(known) : text;
}

export const getWrongbookRoute = (wrongbook?: Partial<Wrongbook> | null): string =>
  wrongbook?.id ? `/wrongbook/${encodeURIComponent(wrongbook.id)}` : '/wrongbook';

/** Older clients made a default wrongbook again and again: the empty copies are left out. */
function withoutEmptyCopies(answer: unknown): Wrongbook[] {
  const list: Wrongbook[] = Array.isArray(answer) ? answer : [];
  const looksDefault = ({ name, description }: Wrongbook) =>
    isDefaultWrongbookName(name) && (!description || description === DEFAULT_WRONGBOOK_DESCRIPTION);
  const first = list.find(looksDefault);
  return list.filter((book) => book === first || book.item_count || !looksDefault(book));
}

export const listWrongbooks = (query = '') =>
  corrections
    .get(query ? withQuery(path`/corrections/`, { query }) : path`/corrections/`)
    .then(withoutEmptyCopies);

export type WrongbookForm = Partial<Pick<Wrongbook, 'name' | 'description'>>;

export const createWrongbook = (wrongbook: WrongbookForm) =>
  corrections.postOnce<Wrongbook>(path`/corrections/`, wrongbook);

export const getWrongbook = (wrongbookId: string) =>
  corrections.get<Wrongbook>(path`/corrections/${wrongbookId}`);

export const updateWrongbook = (wrongbookId: string, changes: WrongbookForm) =>
  corrections.put<Wrongbook>(path`/corrections/${wrongbookId}`, changes);

export const deleteWrongbook = (wrongbookId: string) =>
  corrections.remove(path`/corrections/${wrongbookId}`);

/** Gives the wrongbook its chat folder, where there is none any more. */
export const ensureWrongbookFolder = (wrongbookId: string) =>
  corrections.post<Wrongbook>(path`/corrections/${wrongbookId}/ensure-folder`);

/** The first wrongbook, or a new one, with its chat folder. */
export async function getOrCreateDefaultWrongbook(
  defaults: WrongbookForm = {
    name: DEFAULT_WRONGBOOK_NAME,
    description: DEFAULT_WRONGBOOK_DESCRIPTION,
  },
): Promise<Wrongbook | null> {
  let [wrongbook] = await listWrongbooks();
  if (!wrongbook?.id) wrongbook = await createWrongbook(defaults);
  // The one that it names may have been deleted since.
  return wrongbook?.id ? ensureWrongbookFolder(wrongbook.id) : null;
}

// Mistakes

export const listWrongbookItems = (wrongbookId: string, skip = 0, limit = 30) =>
  corrections.get<{ items?: WrongbookItem[]; total?: number }>(
    withQuery(path`/corrections/${wrongbookId}/items`, { skip, limit }),
  );

export const createWrongbookItem = (
  wrongbookId: string,
  { source_file_id, schema = {}, data, meta }: WrongbookItemForm,
) =>
  corrections.postOnce<WrongbookItem>(path`/corrections/${wrongbookId}/items`, {
    source_file_id,
    schema,
    data,
    meta,
  });

export const updateWrongbookItem = (itemId: string, changes: WrongbookItemForm) =>
  corrections.put<WrongbookItem>(path`/corrections/item/${itemId}`, changes);

export const deleteWrongbookItem = (itemId: string) =>
  corrections.remove(path`/corrections/item/${itemId}`);

// Files and extraction

export const listWrongbookFiles = (wrongbookId: string) =>
  corrections.get<ResourceRecord[]>(path`/corrections/${wrongbookId}/files`);

/** The file itself and its mistakes stay. */
export const unbindWrongbookFile = (wrongbookId: string, fileId: string) =>
  corrections.remove(path`/corrections/${wrongbookId}/files/${fileId}`);

export const ingestWrongbookFromFile = (
  wrongbookId: string,
  fileId: string,
  request: { model_id: string; strict_validation?: boolean },
) =>
  corrections.postAgain<WrongbookExtraction>(
    path`/corrections/${wrongbookId}/ingest/file/${fileId}`,
    request,
  );

export const extractWrongbookFromImage = (
  wrongbookId: string,
  fileId: string,
  { modelId, count = 10 }: { modelId?: string; count?: number },
) =>
  corrections.post<WrongbookExtraction>(path`/corrections/${wrongbookId}/extract/image/${fileId}`, {
    model_id: modelId,
    count,
  });

export const startWrongbookChatExtraction = (
  wrongbookId: string,
  request: {
    model_id: string;
    chat_ids: string[];
    save?: boolean;
    dedupe?: boolean;
    strict_validation?: boolean;
  },
) =>
  corrections.postAgain<WrongbookExtractionJob>(
    path`/corrections/${wrongbookId}/extract/chats/jobs`,
    request,
  );

export const getWrongbookChatExtractionJob = (wrongbookId: string, jobId: string) =>
  corrections.get<WrongbookExtractionJob>(
    path`/corrections/${wrongbookId}/extract/chats/jobs/${jobId}`,
  );

export const saveWrongbookExtractedItems = (
  wrongbookId: string,
  request: { items: object[]; model_id?: string; dedupe?: boolean },
) =>
  corrections.postAgain<WrongbookExtraction>(
    path`/corrections/${wrongbookId}/extract/save`,
    request,
  );

export const parseWrongbookManualText = (
  wrongbookId: string,
  request: { model_id: string; text: string; strict_validation?: boolean },
) =>
  corrections.post<{ item?: UnknownRecord; left_count?: number; token_usage?: unknown }>(
    path`/corrections/${wrongbookId}/extract/manual`,
    request,
  );

// Settings

export const getWrongbookSettings = () =>
  corrections.get<WrongbookSettings>(path`/corrections/settings`);

export const updateWrongbookSettings = (autoCollect: boolean) =>
  corrections.put<WrongbookSettings>(path`/corrections/settings`, { auto_collect: autoCollect });
