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

const running = new Set<string>();

/** Files a chat in the person's wrongbook. */
export async function addToWrongbook(chatId: string) {
  if (running.has(chatId)) return;
  running.add(chatId);
  await attempt(async () => {
    const { t } = get(i18n);
    const wrongbook = await getOrCreateDefaultWrongbook();
    if (!wrongbook?.folder_id) throw t('No available wrongbook found');
    const { folder_id } = await getChatById(readSessionToken(), chatId);
    if (folder_id === wrongbook.folder_id)
      return toast.success(t('This chat is already in the wrongbook'));
    placeChat(await updateChatFolderIdById(readSessionToken(), chatId, wrongbook.folder_id));
    window.dispatchEvent(new Event('wrongbooks:changed'));
    incrementWrongbookNoticeCount();
    const name = wrongbookDisplayName(wrongbook.name, t, wrongbook);
    toast.success(t('Added to wrongbook: {{name}}', { name }));
  }, textKey('Failed to move chat'));
  running.delete(chatId);
}
