/*
 * Finds the messages of a stored chat, puts them in reading order and takes texts and file names
 * from them. `getConversationHistory` settles where the messages lie, `getConversationMessages`
 * orders them, and `chatHasContent` asks whether any of those has a text or a file.
 */
import { asRecord, isRecord, parseJson, type UnknownRecord } from '#base/records.ts';

// Archived chats come from several releases: their messages lie in several places.

interface History {
  messages: unknown;
  currentId: unknown;
}

/**
 * The places are tried in a fixed order and the first with truthy `messages` wins. An empty object
 * is truthy, so it ends the search as well. The payload may itself be JSON text.
 */
export function getConversationHistory(chat: unknown): History {
  const record = asRecord(chat);
  const stored = record.chat ?? record.data;
  const payload = asRecord(typeof stored === 'string' ? parseJson(stored, {}) : stored);
  const history = asRecord(payload.history);
  const nested = asRecord(asRecord(payload.chat).history);
  const own = asRecord(record.history);
  if (history.messages) return history as unknown as History;
  if (nested.messages) return nested as unknown as History;
  // The current id may have stayed in `history` although the messages lie beside it.
  if (payload.messages)
    return {
      messages: payload.messages,
      currentId: payload.currentId ?? history.currentId ?? null,
    };
  if (own.messages) return own as unknown as History;
  return { messages: record.messages ?? {}, currentId: record.currentId ?? null };
}

/** The messages on screen, from the first to the current one; all of them by time where that is unknown. */
export function getConversationMessages(chat: unknown): UnknownRecord[] {
  const { messages, currentId } = getConversationHistory(chat);
  if (isRecord(messages)) {
    const branch: UnknownRecord[] = [];
    let message = messages[String(currentId)];
    // Walks from the current message back to its first ancestor: with c under b under a, the
    // result is a, b, c, and other branches are left out. The `includes` check ends the walk if
    // the parents form a circle.
    while (isRecord(message) && message.id && !branch.includes(message)) {
      branch.unshift(message);
      message = message.parentId == null ? null : messages[String(message.parentId)];
    }
    // An unknown current id gives an empty branch, and sorting by time takes over.
    if (branch.length) return branch;
  }
  // Messages without any time count as 0 and come first.
  const timeOf = ({ timestamp, created_at, updated_at }: UnknownRecord) =>
    Number(timestamp ?? created_at ?? updated_at ?? 0);
  return Object.values(asRecord(messages))
    .concat(Array.isArray(messages) ? messages : [])
    .filter(isRecord)
    .sort((one, other) => timeOf(one) - timeOf(other));
}

export function getMessageFiles({ files, attachments }: UnknownRecord): string[] {
  // A `files` list wins even when empty; `attachments` counts only if `files` is no list.
  const list = Array.isArray(files) ? files : Array.isArray(attachments) ? attachments : [];
  return list
    .filter(isRecord)
    .map((file) =>
      String(
        file.name ?? file.filename ?? asRecord(file.file).filename ?? file.url ?? file.id ?? '',
      ),
    )
    .filter(Boolean);
}

export function getMessageText({ content, text }: UnknownRecord): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return String(text ?? '');
  // Parts are joined by line breaks: `['a', { text: 'b' }]` gives a and b on two lines.
  return content
    .map((part) => (isRecord(part) ? (part.text ?? part.content ?? '') : part))
    .map(String)
    .join('\n');
}

/** Whether there is anything in it to read mistakes from. */
export const chatHasContent = (chat: unknown) =>
  getConversationMessages(chat).some(
    (message) => getMessageText(message).trim() || getMessageFiles(message).length,
  );
