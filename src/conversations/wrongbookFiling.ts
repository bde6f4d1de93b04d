/*
 * Files a chat by moving it into the folder of the default wrongbook, unless it lies there
 * already. `fileInWrongbook` does the work, throws when it can't and returns whether anything
 * moved; `addToWrongbook` runs it through `attempt` and turns the result into a toast.
 */
import { get } from 'svelte/store';
import { getChatById, updateChatFolderIdById } from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { getOrCreateDefaultWrongbook, wrongbookDisplayName } from '#api/wrongbook.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { attempt } from '#conversations/chatActions.ts';
import { placeChat } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';
import { incrementWrongbookNoticeCount } from '#wrongbook/notices.ts';

/** Puts a chat among those of the person's wrongbook. */
export async function fileInWrongbook(chatId: string) {
  const wrongbook = await getOrCreateDefaultWrongbook();
  // Without a folder there is nowhere to move the chat. What is thrown is a translated string, not
  // an `Error`.
  if (!wrongbook?.folder_id) throw get(i18n).t('No available wrongbook found');
  const { folder_id } = await getChatById(readSessionToken(), chatId);
  // A chat in no folder has null here, which differs from the wrongbook's folder and so counts as
  // a move.
  const moved = folder_id !== wrongbook.folder_id;
  if (moved) {
    placeChat(await updateChatFolderIdById(readSessionToken(), chatId, wrongbook.folder_id));
    window.dispatchEvent(new Event('wrongbooks:changed'));
    incrementWrongbookNoticeCount();
  }
  return { wrongbook, moved };
}

/**
 * Chats being filed from the menu, shared by all calls, so that a second click does nothing until
 * the first is through.
 */
const running = new Set<string>();

/** The same from the menu of a chat. */
export async function addToWrongbook(chatId: string) {
  if (running.has(chatId)) return;
  running.add(chatId);
  await attempt(async () => {
    const { t } = get(i18n);
    const { wrongbook, moved } = await fileInWrongbook(chatId);
    const name = wrongbookDisplayName(wrongbook.name, t, wrongbook);
    toast.success(
      moved
        ? t('Added to wrongbook: {{name}}', { name })
        : t('This chat is already in the wrongbook'),
    );
  }, textKey('Failed to move chat'));
  running.delete(chatId);
}
