import { randomUUID } from 'node:crypto';
import { isRecord, type Json, now, recordOf, textOf } from '../base/http.ts';
import { FILE_ID } from '../base/links.ts';
import type { Platform } from '../platform.ts';
import type { Chat, SharedChat } from '../records.ts';
import { documentContentId } from './liveDocuments.ts';

/** A row of the chat lists. */
export const rowOf = ({
  owner,
  meta: _meta,
  tags: _tags,
  key: _key,
  named: _named,
  ...row
}: Chat) => ({
  ...row,
  version: row.version ?? 0,
  user_id: owner,
});

/** A chat with its messages, as pages open it. */
export function conversationOf(platform: Platform, chat: Chat) {
  platform.answers.writeDown(chat.id);
  const content = platform.chatContents.get(chat.id)?.chat;
  return {
    ...rowOf(chat),
    meta: { ...chat.meta, tags: chat.tags },
    chat: { ...content, id: chat.id, title: chat.title },
  };
}

interface Turn {
  id: string;
  asked: string;
  pictures: string[];
  reply: string;
}

const picturesOf = ({ files }: Json) =>
  (Array.isArray(files) ? files.filter(isRecord) : [])
    .filter(({ type }) => type === 'image')
    .map(({ url }) => textOf(url));

/** What is on screen of a chat: each question with the answer that follows it. */
export function turnsOf({ chatContents }: Platform, chatId: string): Turn[] {
  const history = recordOf(chatContents.get(chatId)?.chat.history);
  const messages = recordOf(history.messages);
  const branch: Json[] = [];
  for (
    let message = messages[textOf(history.currentId)];
    isRecord(message) && !branch.includes(message);
  ) {
    branch.unshift(message);
    message = messages[textOf(message.parentId)];
  }
  return branch.flatMap((message, place) =>
    message.role === 'user'
      ? [
          {
            id: textOf(message.id),
            asked: textOf(message.content),
            pictures: picturesOf(message),
            reply: textOf(branch[place + 1]?.content),
          },
        ]
      : [],
  );
}

export const tagOf = (name: string) => ({ id: name.toLowerCase().replaceAll(' ', '_'), name });

export function createChat(
  platform: Platform,
  owner: string,
  content: Json,
  fields: Partial<Chat> = {},
) {
  const id = randomUUID();
  const created_at = now();
  platform.chatContents.put({ id, chat: content });
  return platform.chats.put({
    id,
    owner,
    title: textOf(content.title) || 'New Chat',
    folder_id: null,
    pinned: false,
    archived: false,
    share_id: null,
    tags: [],
    meta: {},
    version: 1,
    created_at,
    updated_at: created_at,
    ...fields,
  });
}

/** Takes over the fields sent and keeps the others. */
export function saveChat(platform: Platform, { id, version }: Chat, fields: Json) {
  const content = platform.chatContents.get(id)?.chat ?? {};
  const asksOn = hasNewQuestion(content.history, fields.history);
  keepAnswers(content.history, fields.history);
  platform.chatContents.put({ id, chat: { ...content, ...fields } });
  return platform.chats.change(id, {
    // Another title or tag is no reason to come first.
    ...(holdsMessages(fields) && { updated_at: now(), version: (version ?? 0) + 1 }),
    // Nobody looks for a chat that goes on among those that were put aside.
    ...(asksOn && { archived: false }),
    ...(textOf(fields.title) && { title: textOf(fields.title), named: true }),
  });
}

export const holdsMessages = (fields: Json) => 'history' in fields || 'messages' in fields;

/**
 * The service writes answers into the chat itself. A page that has seen only the beginning of one, or
 * none of what was added once it was done, takes nothing away.
 */
function keepAnswers(stored: unknown, sent: unknown) {
  const [before, after] = [stored, sent].map(messagesOf);
  for (const [id, message] of Object.entries(after)) {
    const known = before[id];
    if (!isRecord(message) || !isRecord(known)) continue;
    message.followUps ??= known.followUps;
    const isPart = !message.done || message.interrupted || message.error;
    if (known.done && isPart && textOf(known.content).length > textOf(message.content).length) {
      Object.assign(message, known, { childrenIds: message.childrenIds });
    }
  }
}

const messagesOf = (history: unknown): Json =>
  isRecord(history) && isRecord(history.messages) ? history.messages : {};

function hasNewQuestion(stored: unknown, sent: unknown) {
  const before = messagesOf(stored);
  return Object.entries(messagesOf(sent)).some(
    ([id, message]) => !before[id] && isRecord(message) && message.role === 'user',
  );
}

/**
 * A knowledge base that was asked about names all its files, its owner and its readers. Who shares or takes over
 * the chat means none of them.
 */
const withoutOthers = (name: string, value: unknown) =>
  ['file_ids', 'access_control'].includes(name) || (name === 'user' && isRecord(value))
    ? undefined
    : value;

/** Keeps the chat as it is now under an address that everybody may open. */
export function shareChat(platform: Platform, chat: Chat) {
  const id = chat.share_id ?? randomUUID();
  const { owner, title } = chat;
  const content = JSON.parse(JSON.stringify(conversationOf(platform, chat).chat, withoutOthers));
  platform.sharedChats.put({ id, owner, title, chat: content, updated_at: now() });
  platform.chats.change(chat.id, { share_id: id });
  return id;
}

/** In earlier releases a shared chat told all that. */
export function cleanSharedChats({ sharedChats, store }: Platform) {
  store.together(() => {
    for (const shared of sharedChats.mentioning('access_control'))
      sharedChats.put(JSON.parse(JSON.stringify(shared, withoutOthers)));
  });
}

const withoutSources = (name: string, value: unknown) =>
  ['sources', 'citations', 'file_ids'].includes(name) ? undefined : value;

/** The ids in a chat, such as those of its files. What answers only quote is not among them: it stays where it is. */
export const idsIn = (chat: Json) => new Set(JSON.stringify(chat, withoutSources).match(FILE_ID));

/** Whoever takes over a shared chat gets its files as their own: they outlast the link, and models may read them. */
export function takeOverChat(platform: Platform, owner: string, shared: Omit<SharedChat, 'id'>) {
  const { contents, resources, store } = platform;
  return store.together(() => {
    let text = JSON.stringify({ ...shared.chat, title: shared.title }, withoutOthers);
    for (const id of idsIn(shared.chat)) {
      const file = resources.get(id);
      const bytes = contents.get(id);
      if (!file || !bytes || file.owner !== shared.owner || file.owner === owner) continue;
      const { name, size, content_type } = file.meta;
      const copy = randomUUID();
      contents.put(copy, bytes);
      resources.put({ ...file, id: copy, owner, meta: { name, size, content_type } });
      text = text.replaceAll(id, copy);
    }
    return createChat(platform, owner, JSON.parse(text));
  });
}

/** Removes chats, thousands of them at once: one by one they would keep everybody waiting. */
export function removeChats(platform: Platform, list: Chat[]) {
  const { answers, chats, contents, sharedChats, store } = platform;
  store.together(() => {
    chats.delete(list.map(({ id }) => id));
    for (const { id } of list) contents.delete(documentContentId(id));
    sharedChats.delete(list.flatMap(({ share_id }) => share_id ?? []));
  });
  for (const { id, owner } of list) answers.stopAll(owner, id);
}
