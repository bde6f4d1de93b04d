import { getAllChats, importChats, type ChatImportRecord } from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { isRecord, type UnknownRecord } from '#base/records.ts';
import {
  convertPortableChatExportToImportRecords,
  savePortableChats,
} from '#conversations/portableChats.ts';

/** All chats of the person as one file. */
export async function exportAllChats() {
  await savePortableChats(await getAllChats(readSessionToken()), `chat-export-${Date.now()}.json`);
}

/** The file read last. Picked again because the answer got lost, it is the same file to the service. */
let last: { text: string; records: ChatImportRecord[] } | undefined;

/** The chats in a file: one of ours, or records as the service keeps them. Fails when it holds none. */
export async function readChatFile(file: File): Promise<ChatImportRecord[]> {
  const text = await file.text();
  if (last?.text === text) return last.records;
  const value: unknown = JSON.parse(text);
  const records = convertPortableChatExportToImportRecords(value) ?? toRecords([value].flat());
  if (!records.length) throw new Error('Invalid file format.');
  last = { text, records };
  return records;
}

/** How many chats have come. */
export async function importAllChats(records: ChatImportRecord[]): Promise<number> {
  const rows = await importChats(readSessionToken(), records);
  return Array.isArray(rows) ? rows.length : 0;
}

const isChat = (item: unknown): item is UnknownRecord =>
  isRecord(item) && [item.chat, item.history, item.messages].some(isRecord);

const toRecords = (items: unknown[]): ChatImportRecord[] =>
  items.filter(isChat).map((item) => {
    const isRow = isRecord(item.chat);
    const { created_at = null, updated_at = null } = item as Partial<ChatImportRecord>;
    return {
      chat: isRow ? (item.chat as object) : item,
      meta: isRow && isRecord(item.meta) ? item.meta : {},
      pinned: false,
      folder_id: isRow && typeof item.folder_id === 'string' ? item.folder_id : null,
      created_at,
      updated_at,
    };
  });
