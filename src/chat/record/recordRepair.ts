import { isRecord, type UnknownRecord } from '#base/records.ts';
import type { ChatMessage, ChatRecord, MessageTree } from '#chat/types.ts';

/** Whoever has one of these fields is an answer. */
const ANSWER_FIELDS = [
  'done',
  'embeds',
  'error',
  'followUps',
  'model',
  'modelIdx',
  'modelName',
  'model_id',
  'output',
  'selectedModelId',
  'selected_model_id',
  'sources',
  'usage',
];
/** A nameless text this long at the end of a conversation can only be an answer. */
const LONG_ANSWER = 512;

/**
 * Turns what the service has stored, by whatever client or import, into a chat with a sound tree:
 * every parent exists, no chain runs in a circle, `childrenIds` says the same as `parentId`, and
 * `currentId` names a message. Null when there is no chat in it. The input stays as it is.
 */
export function normalizeChatRecord(stored: unknown): ChatRecord | null {
  if (!isRecord(stored)) return null;
  const { history, title, params, files } = stored;
  const hasTree = isRecord(history) && isRecord(history.messages);
  return {
    ...stored,
    title: typeof title === 'string' ? title : '',
    models: modelIds(stored),
    history: hasTree ? repairTree(history) : chainMessages(stored.messages),
    params: isRecord(params) ? params : {},
    files: Array.isArray(files) ? files.filter(isRecord) : [],
  } as ChatRecord;
}

function modelIds({ models, model }: UnknownRecord): string[] {
  const listed = Array.isArray(models) ? models : [typeof models === 'string' ? models : model];
  const ids = cleanIds(listed);
  return ids.length ? ids : [''];
}

/** The texts of the list, trimmed, each once. */
function cleanIds(list: unknown): string[] {
  if (!Array.isArray(list)) return [];
  const ids = list.filter((id) => typeof id === 'string').map((id) => id.trim());
  return [...new Set(ids)].filter(Boolean);
}

function inferRole(message: UnknownRecord): string | undefined {
  const role = typeof message.role === 'string' ? message.role.trim() : '';
  if (role) return role;
  return ANSWER_FIELDS.some((field) => field in message) ? 'assistant' : undefined;
}

/** The tree with sound links. Its messages are copies. */
export function repairTree(history: UnknownRecord): MessageTree {
  const stored = Object.entries(history.messages as UnknownRecord).filter(
    (entry): entry is [string, UnknownRecord] =>
      entry[0] !== '' && entry[0] !== '__proto__' && isRecord(entry[1]),
  );
  const messages: Record<string, ChatMessage> = {};
  for (const [id, message] of stored) {
    const role =
      inferRole(message) ?? (isNamelessAnswer(id, message, history) ? 'assistant' : undefined);
    const { parentId } = message;
    messages[id] = withRole(message, role, {
      id,
      parentId: typeof parentId === 'string' && parentId ? parentId : null,
      childrenIds: cleanIds(message.childrenIds),
    });
  }
  dropBrokenParents(messages);
  rebuildChildren(messages);

  const { currentId } = history;
  const known = typeof currentId === 'string' && Object.hasOwn(messages, currentId);
  const leaves = Object.keys(messages).filter((id) => !messages[id].childrenIds.length);
  return { ...history, messages, currentId: known ? currentId : (leaves.at(-1) ?? null) };
}

function withRole(
  message: UnknownRecord,
  role: string | undefined,
  links: Pick<ChatMessage, 'id' | 'parentId' | 'childrenIds'>,
): ChatMessage {
  const copy = { ...message, ...links } as Partial<ChatMessage>;
  if (role === undefined) delete copy.role;
  else copy.role = role;
  return copy as ChatMessage;
}

function isNamelessAnswer(id: string, message: UnknownRecord, history: UnknownRecord): boolean {
  const fields = Object.keys(message);
  if (id !== history.currentId || fields.length !== 1 || fields[0] !== 'content') return false;
  const { content } = message;
  if (typeof content !== 'string' || content.trim().length < LONG_ANSWER) return false;
  const others = Object.entries(history.messages as UnknownRecord).filter(([key]) => key !== id);
  const roles = others.map(([, other]) => isRecord(other) && other.role);
  return roles.includes('user') && roles.includes('assistant');
}

/** A parent that is missing, or that leads back to the message, makes it a root. */
function dropBrokenParents(messages: Record<string, ChatMessage>) {
  for (const message of Object.values(messages))
    if (message.parentId !== null && !Object.hasOwn(messages, message.parentId))
      message.parentId = null;

  const settled = new Set<string>();
  for (const start of Object.keys(messages)) {
    const path = new Set<string>();
    let id: string | null = start;
    while (id !== null && !settled.has(id)) {
      if (path.has(id)) {
        messages[id].parentId = null;
        break;
      }
      path.add(id);
      id = messages[id].parentId;
    }
    for (const visited of path) settled.add(visited);
  }
}

function rebuildChildren(messages: Record<string, ChatMessage>) {
  const children = new Map<string, string[]>();
  for (const { id, parentId } of Object.values(messages))
    if (parentId !== null) children.set(parentId, [...(children.get(parentId) ?? []), id]);
  for (const message of Object.values(messages)) {
    const own = children.get(message.id) ?? [];
    const listed = message.childrenIds.filter((id) => own.includes(id));
    message.childrenIds = [...new Set([...listed, ...own])];
  }
}

/** Older chats are a plain list: one branch. */
function chainMessages(list: unknown): MessageTree {
  const messages: Record<string, ChatMessage> = {};
  let previous: ChatMessage | undefined;
  const records = Array.isArray(list) ? list.filter(isRecord) : [];
  for (const [index, record] of records.entries()) {
    const given = typeof record.id === 'string' ? record.id.trim() : '';
    const id = freeId(given || `legacy-message-${index + 1}`, messages);
    const links = { id, parentId: previous?.id ?? null, childrenIds: [] };
    const message = withRole(record, inferRole(record), links);
    if (previous) previous.childrenIds = [id];
    messages[id] = message;
    previous = message;
  }
  return { messages, currentId: previous?.id ?? null };
}

function freeId(base: string, taken: Record<string, unknown>): string {
  let id = base;
  for (let copy = 2; Object.hasOwn(taken, id); copy += 1) id = `${base}-${copy}`;
  return id;
}
