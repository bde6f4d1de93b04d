/*
 * Turns message values of unknown shape into records with fields of known types. Both kinds of
 * message take the same path: a bare text or list is wrapped as content, the known fields are
 * overwritten with normalized values, and whatever came out undefined is removed. Lists of an
 * assistant message pass through caches keyed by the array itself, so an unchanged array is read
 * once. Errors are searched through nested records for their first text.
 */
import { ownWordsOf } from '#api/errorText.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';
import { messageContentText, textOf } from '#chat/record/messageText.ts';
import { MAX_ENTRIES, safeJsonStringify, toSafeJson } from '#chat/record/safeJson.ts';
import { normalizeFollowUps } from '#chat/record/textPreparation.ts';
import type {
  ChatMessage,
  CodeExecution,
  ComposerFile,
  MessageError,
  SourceEntry,
  StatusEntry,
} from '#chat/types.ts';

/**
 * Copies of messages that views can draw without a check of their own, whatever an older client,
 * an import or the service has left in them. None of these functions fails.
 */
export function normalizeUserMessage(value: unknown, fallbackId = ''): ChatMessage {
  const source = messageRecord(value);
  // The copy of the whole source comes first so that the normalized fields below win over it.
  // Fields not named here survive only as toSafeJson left them.
  const message: UnknownRecord = {
    ...asRecord(toSafeJson(source)),
    id: textOf(source.id, fallbackId),
    role: textOf(source.role, 'user'),
    user: textOf(source.user),
    content: messageContentText(source.content),
    timestamp: finite(source.timestamp),
    parentId: source.parentId == null ? source.parentId : textOf(source.parentId),
    files: normalizeMessageFiles(source.files),
  };
  return withoutAbsent(message);
}

/** Lists are replaced when they change: while an answer grows, the others are read only once. */
function once<Entry>(read: (list: unknown) => Entry[] | undefined) {
  // The array's identity is the key, so pushing into an array that was already read would go on
  // giving the old result. The weak keys let a result go together with its array.
  const known = new WeakMap<object, Entry[] | undefined>();
  return (value: unknown) => {
    if (!Array.isArray(value)) return undefined;
    if (!known.has(value)) known.set(value, read(value));
    return known.get(value);
  };
}

/**
 * These readers have to live at module level: made anew in each call, they would remember nothing.
 * A list given as sources or as citations goes through the same cache.
 */
const listsOf = {
  files: once(normalizeMessageFiles),
  embeds: once((list) => firstEntries(list)?.filter((embed) => typeof embed === 'string' && embed)),
  sources: once(normalizeSources),
  runs: once((list) => recordsOf(list)?.map((run) => ({ ...run }) as CodeExecution)),
  steps: once(normalizeStatusHistory),
  followUps: once(normalizeFollowUps),
};

/**
 * Fields not named here are passed on by reference, unlike in normalizeUserMessage. Of the lists,
 * only followUps is replaced by an empty one when missing; the others are left out.
 */
export function normalizeAssistantMessage(value: unknown, fallbackId = ''): ChatMessage {
  const source = messageRecord(value);
  return withoutAbsent({
    ...source,
    id: textOf(source.id, fallbackId),
    model: textOf(source.model),
    role: textOf(source.role, 'assistant'),
    content: messageContentText(source.content),
    done: Boolean(source.done),
    timestamp: finite(source.timestamp),
    files: listsOf.files(source.files),
    embeds: listsOf.embeds(source.embeds),
    sources: listsOf.sources(source.sources),
    citations: listsOf.sources(source.citations),
    code_executions: listsOf.runs(source.code_executions),
    statusHistory: listsOf.steps(source.statusHistory),
    status: normalizeStatusEntry(source.status),
    error: normalizeMessageError(source.error),
    usage: toSafeJson(source.usage),
    followUps: listsOf.followUps(source.followUps) ?? [],
  });
}

function messageRecord(value: unknown): UnknownRecord {
  if (typeof value === 'string' || Array.isArray(value)) return { content: value };
  return asRecord(value);
}

/**
 * Deletes in place, which leaves the caller's value alone because both callers pass a newly built
 * object. Null is kept, since a parentId of null means a root.
 */
function withoutAbsent(message: UnknownRecord): ChatMessage {
  for (const field of Object.keys(message)) if (message[field] === undefined) delete message[field];
  return message as ChatMessage;
}

const finite = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

/**
 * The cut comes before any filter of the caller, so unusable entries count towards the limit. In
 * recordsOf they don't, as it filters first.
 */
const firstEntries = (value: unknown): unknown[] | undefined =>
  Array.isArray(value) ? value.slice(0, MAX_ENTRIES) : undefined;

const recordsOf = (value: unknown): UnknownRecord[] | undefined =>
  Array.isArray(value) ? value.filter(isRecord).slice(0, MAX_ENTRIES) : undefined;

/** Turns those of the fields that are present into texts. */
function asTexts(record: UnknownRecord, fields: string[]) {
  // Writes into the record it is given, so callers pass the result of toSafeJson, not the source's
  // own record. An absent field stays absent, but one that holds null becomes an empty text.
  for (const field of fields) if (field in record) record[field] = textOf(record[field]);
  return record;
}

export function normalizeMessageFiles(value: unknown): ComposerFile[] | undefined {
  return recordsOf(value)?.map((file) => {
    const copy = asRecord(toSafeJson(file));
    return asTexts(copy, ['url', 'name', 'type', 'content_type']) as ComposerFile;
  });
}

export function normalizeSources(value: unknown): SourceEntry[] | undefined {
  return recordsOf(value)?.map((entry) => {
    const document = documentTexts(entry.document);
    const source = sourceRecord(entry.source);
    const sourceId = textOf(source?.id, 'N/A');
    const given = Array.isArray(entry.metadata) ? entry.metadata : [];
    // Walking the documents, not the given metadata, keeps both lists equally long. With source id
    // 's1', three documents and one metadata record, the second and third get { source: 's1' };
    // surplus metadata is dropped.
    const metadata = document.map((_, index) => {
      const record = asRecord(toSafeJson(asRecord(given[index])));
      return { ...asTexts(record, ['name']), source: textOf(record.source, sourceId) };
    });
    const distances = Array.isArray(entry.distances) ? toSafeJson(entry.distances) : [];
    const complete = { ...entry, document, metadata, distances };
    return (source ? { ...complete, source } : complete) as SourceEntry;
  });
}

/**
 * A single text counts as one document. Anything else that is no list gives none, and so no
 * metadata either.
 */
function documentTexts(value: unknown): unknown[] {
  if (typeof value === 'string') return [value];
  const entries = firstEntries(value) ?? [];
  return entries.map((entry) => (typeof entry === 'string' ? entry : toSafeJson(entry)));
}

/**
 * A bare value becomes the name, so 3 gives { name: '3' }. An id is set only where the source has
 * that field.
 */
function sourceRecord(value: unknown): UnknownRecord | undefined {
  if (value == null) return undefined;
  if (!isRecord(value)) return { name: textOf(value) };
  const source = asTexts(asRecord(toSafeJson(value)), ['name']);
  return 'id' in source ? { ...source, id: textOf(source.id, 'N/A') } : source;
}

export function normalizeStatusEntry(value: unknown): StatusEntry | undefined {
  if (!isRecord(value)) return undefined;
  const status = asTexts(asRecord(toSafeJson(value)), ['action', 'description', 'query']);
  for (const field of ['items', 'queries', 'urls'])
    if (!Array.isArray(status[field])) delete status[field];
  // Entries without a text form turn into empty texts and fall out: ['a', 5, null] becomes ['a',
  // '5'].
  if (Array.isArray(status.queries))
    status.queries = status.queries.map((query) => textOf(query)).filter(Boolean);
  return status;
}

export function normalizeStatusHistory(value: unknown): StatusEntry[] | undefined {
  const entries = firstEntries(value)?.map(normalizeStatusEntry);
  return entries?.filter((entry) => entry !== undefined);
}

/**
 * True stays true, an error without words. Any other value except null, undefined and false
 * becomes a record, even an empty text.
 */
export function normalizeMessageError(value: unknown): MessageError | true | undefined {
  if (value == null || value === false) return undefined;
  if (value === true) return true;
  const display_text = ownWordsOf(value);
  return { content: errorContentText(value), ...(display_text && { display_text }) };
}

/** The text of an error in any of the shapes that services send. */
export function errorContentText(value: unknown, depth = 0, met = new Set<object>()): string {
  if (!isRecord(value)) return textOf(value);
  // An empty text makes the caller try its next field. For a record whose detail is itself, the
  // search ends here and the record is then written as JSON.
  if (met.has(value) || depth >= 6) return '';
  met.add(value);
  // The order decides: the first field with a text wins. A nested record without such a text gives
  // its JSON, which counts as text, so { detail: { code: 5 }, message: 'm' } yields the JSON of
  // detail.
  for (const field of ['content', 'detail', 'message', 'error']) {
    const text = errorContentText(value[field], depth + 1, met);
    if (text) return text;
  }
  return safeJsonStringify(value, 2);
}
