/*
 * Turns chats into a JSON file of titles, roles and text, and turns such a file, or chats written
 * by hand, into records for the import. On the way out each chat is cut down to one branch of its
 * message tree; on the way in the flat list of messages is built up into a tree again. Both ways
 * meet in PortableChat, so what that shape has no room for, such as other branches, folder or pin,
 * doesn't come back.
 */
import { get } from 'svelte/store';
import type { ChatImportRecord } from '#api/conversations.ts';
import { saveAs } from '#app/native/files.ts';
import { asRecord, isRecord, type UnknownRecord } from '#base/records.ts';
import { buildHistoryFromMessages, collectBranchMessages } from '#chat/record/messageTree.ts';
import {
  getReadableMessagesForExport,
  prettyJsonExport,
  type ExportLabels,
  type ReadableMessage,
} from '#content/chatExport.ts';
import { safeExportText } from '#content/exportText.ts';
import { i18n } from '#locales/i18n.ts';

/** The file in which people take chats out of Tarnis and bring them back. */

export const PORTABLE_CHAT_EXPORT_FORMAT = 'tarnis-chat-export';
export const PORTABLE_CHAT_EXPORT_VERSION = 1;

interface PortableChat {
  title: string;
  messages: ReadableMessage[];
}
export interface PortableChatExport {
  format: typeof PORTABLE_CHAT_EXPORT_FORMAT;
  version: typeof PORTABLE_CHAT_EXPORT_VERSION;
  chats: PortableChat[];
}

const isTitle = (title: unknown) => typeof title === 'string' || typeof title === 'number';

/** Takes conversation rows or bare chats. Of each only the branch on screen goes along. */
export function createPortableChatExport(
  chats: unknown[],
  labels: ExportLabels = {},
): PortableChatExport {
  return {
    format: PORTABLE_CHAT_EXPORT_FORMAT,
    version: PORTABLE_CHAT_EXPORT_VERSION,
    chats: chats.filter(isRecord).map((row) => {
      const chat = isRecord(row.chat) ? row.chat : row;
      // The chat's own title goes before the row's. Only null or undefined gives way, so an empty
      // title on the chat stays empty.
      const title = chat.title ?? row.title;
      return {
        title: isTitle(title) ? safeExportText(title).trim() : '',
        messages: getReadableMessagesForExport(branchOf(chat), labels),
      };
    }),
  };
}

/** Gives the person a file with these chats. */
export async function savePortableChats(chats: unknown[], fileName: string) {
  const file = createPortableChatExport(chats, { image: get(i18n).t('Image') });
  await saveAs(new Blob([prettyJsonExport(file)], { type: 'application/json' }), fileName);
}

function branchOf({ history, messages }: UnknownRecord): unknown {
  const { currentId, messages: tree } = asRecord(history);
  // A currentId of null still counts as a tree. Without a usable tree the flat list is taken,
  // which is how bare chats get in.
  const isTree = isRecord(tree) && (typeof currentId === 'string' || currentId === null);
  return isTree ? collectBranchMessages(history, currentId) : messages;
}

/**
 * What the import call takes, from a file of ours or from a bare chat by hand or of another tool.
 * null: neither of them, so it may be such records already. A file of another version is refused.
 */
export function convertPortableChatExportToImportRecords(
  value: unknown,
): ChatImportRecord[] | null {
  const isOurs = isRecord(value) && value.format === PORTABLE_CHAT_EXPORT_FORMAT;
  if (isOurs) {
    const { chats, version } = value;
    if (version !== PORTABLE_CHAT_EXPORT_VERSION)
      throw new Error(`Unsupported Tarnis chat export version: ${String(version)}`);
    if (!Array.isArray(chats)) throw new Error('Invalid Tarnis chat export.');
    // Damaged entries drop out one by one here, since the format mark has already told what the
    // file is. Unmarked values further down are taken all together or not at all.
    return chats
      .map(readBareChat)
      .filter((chat) => chat !== null)
      .map(toImportRecord);
  }
  const list = Array.isArray(value) ? value : [value];
  // Either key marks a fuller record than a bare chat. A single such entry makes the answer null
  // for the whole list.
  const isBare = (chat: unknown) => isRecord(chat) && !('chat' in chat) && !('history' in chat);
  const read = list.every(isBare) ? list.map(readBareChat) : [];
  // The length has to be asked for because every() is true of an empty list: [] gives null, not an
  // import of nothing.
  return read.length && read.every((chat) => chat !== null) ? read.map(toImportRecord) : null;
}

/**
 * The names are looked up trimmed and in lower case. A message with a role that isn't here, such
 * as "system", is left out.
 */
const ROLES: Record<string, ReadableMessage['role']> = {
  user: 'user',
  用户: 'user',
  assistant: 'assistant',
  助手: 'assistant',
};

/**
 * The first step spares tabs, line feeds and carriage returns, and the second makes line feeds of
 * the latter: "a\r\nb\r\n" ends as "a\nb".
 */
const cleaned = (text: unknown) =>
  String(text)
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u0008\v\f\u000e-\u001f]/g, '')
    .replace(/\r\n?/g, '\n')
    .trim();

function readBareChat(chat: unknown): PortableChat | null {
  if (!isRecord(chat) || !Array.isArray(chat.messages)) return null;
  const messages = chat.messages.filter(isRecord).flatMap(({ role, content }) => {
    const name = String(role).trim().toLowerCase();
    const text = typeof content === 'string' ? cleaned(content) : '';
    // Asks for own keys only, or a role such as "constructor" would find what every plain object
    // inherits.
    return text && Object.hasOwn(ROLES, name) ? [{ role: ROLES[name], content: text }] : [];
  });
  return { title: isTitle(chat.title) ? cleaned(chat.title) : '', messages };
}

function toImportRecord({ title, messages }: PortableChat): ChatImportRecord {
  const history = buildHistoryFromMessages(messages.map((message) => ({ ...message, done: true })));
  // The flat messages are read back from the new tree, so both hold the same messages under the
  // same ids. A chat without messages keeps an empty list and a currentId of null.
  return {
    chat: {
      title: title || 'New Chat',
      history,
      messages: collectBranchMessages(history, history.currentId),
      timestamp: Date.now(),
    },
    meta: {},
    pinned: false,
    folder_id: null,
    created_at: null,
    updated_at: null,
  };
}
