import { get } from 'svelte/store';
import { importChats, updateChatFolderIdById, type ChatImportRecord } from '#api/conversations.ts';
import { isGone } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { isRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { attempt, switchChat } from '#conversations/chatActions.ts';
import { placeChat } from '#conversations/chatLists.ts';
import type { FolderDragPayload } from '#conversations/drag/dragPayload.ts';
import type { Dropped } from '#conversations/drag/dropTarget.ts';
import { i18n } from '#locales/i18n.ts';

/** Where chats are put when they are dropped or imported. */
export interface ChatPlace {
  /** null: in none. */
  folderId: string | null;
  /** Left out: as they are. */
  pinned?: boolean;
}

/** Files what was dropped on one of the sidebar's places. */
export async function fileDropped({ row, files }: Dropped, place: ChatPlace) {
  if (row?.type === 'chat') await fileChat(row, place);
  if (row?.type === 'folder' && !place.pinned) {
    const { moveFolder } = await import('#conversations/folders/folderActions.ts');
    await moveFolder(row.id, place.folderId);
  }
  for (const file of files) await importFile(file, place);
}

function fileChat({ id, item }: FolderDragPayload, place: ChatPlace) {
  return attempt(async () => {
    const { folderId, pinned } = place;
    try {
      const chat = await updateChatFolderIdById(readSessionToken(), id, folderId);
      placeChat(chat);
      if (pinned !== undefined && Boolean(chat.pinned) !== pinned)
        await switchChat(id, 'pinned', pinned);
    } catch (failure) {
      // It may come from elsewhere and bring its contents along.
      if (!isGone(failure) || !isRecord(item?.chat)) throw failure;
      await importRecords([item as unknown as ChatImportRecord], place);
    }
  }, textKey('Failed to move chat'));
}

async function importFile(file: File, place: ChatPlace) {
  const value = await file
    .text()
    .then(JSON.parse)
    .catch(() => undefined);
  await importChatsFromData(value, place);
}

/** Takes a file of ours, a bare chat, or records as the service keeps them. */
export async function importChatsFromData(value: unknown, place: ChatPlace): Promise<boolean> {
  const file = JSON.stringify([value, place]);
  const chats = unfinished.get(file) ?? (await chatsIn(value));
  if (!chats.length) {
    toast.error(get(i18n).t('Invalid file format.'));
    return false;
  }
  unfinished.delete(file);
  return attempt(async () => {
    try {
      await importRecords(chats, place);
    } catch (failure) {
      unfinished.set(file, chats);
      throw failure;
    }
  }, textKey('The chats were not imported. Try again.'));
}

/** What is missing of files that came in part. Dropped again at the same place, they bring nothing twice. */
const unfinished = new Map<string, ChatImportRecord[]>();
onSessionEnd(() => unfinished.clear());

async function chatsIn(value: unknown): Promise<ChatImportRecord[]> {
  const { convertPortableChatExportToImportRecords } =
    await import('#conversations/portableChats.ts');
  let records: unknown[] = [];
  try {
    records = convertPortableChatExportToImportRecords(value) ?? [value].flat();
  } catch {
    // Of another version, or damaged.
  }
  const isChat = (record: unknown) => isRecord(record) && isRecord(record.chat);
  return records.filter(isChat) as ChatImportRecord[];
}

/** One after another: a file may hold years of chats, and what has arrived is there. It leaves the list. */
async function importRecords(records: ChatImportRecord[], { folderId, pinned = false }: ChatPlace) {
  while (records.length) {
    const [{ chat, meta = {}, created_at = null, updated_at = null }] = records;
    const record = { chat, meta, pinned, folder_id: folderId, created_at, updated_at };
    const [row] = await importChats(readSessionToken(), [record]);
    records.shift();
    placeChat(row);
  }
}
