import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { navigating } from '$app/state';
import {
  archiveChatById,
  cloneChatById,
  deleteChatById,
  updateChatById,
  updateChatFolderIdById,
} from '#api/conversations.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { chatId as openChatId, chatTitle } from '#app/stores.ts';
import { textKey } from '#base/textKey.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import { deleteWithUndo } from '#components/common/deleteWithUndo.ts';
import { toast } from '#components/common/toast.ts';
import {
  deletionKey,
  forgetChat,
  placeChat,
  refreshChats,
  refreshPinnedChats,
  refreshTags,
} from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

/**
 * What can be done with a chat from its menu, its row and the toolbars. Each action tells how it went
 * and brings the lists up to date; its answer says whether it worked.
 */

const t = (key: string, values?: Record<string, unknown>) => get(i18n).t(key, values);

async function attempt(action: () => Promise<unknown>, fallback: string): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (failure) {
    toast.error(toErrorMessage(failure, fallback));
    return false;
  }
}

/** A title made of blanks changes nothing. */
export async function renameChat(chatId: string, title: string): Promise<boolean> {
  const text = title.trim();
  if (!text) return false;
  return attempt(async () => {
    await updateChatById(readSessionToken(), chatId, { title: text });
    if (get(openChatId) === chatId) chatTitle.set(text);
    void refreshChats();
    void refreshPinnedChats();
  }, textKey('Failed to update chat'));
}

export function cloneChat(chatId: string, title?: string): Promise<boolean> {
  return attempt(async () => {
    const copy = await cloneChatById(readSessionToken(), chatId, title);
    void refreshChats();
    await goto(`/dialogue/${copy.id}`);
  }, textKey('Failed to clone chat'));
}

export async function moveChat(chatId: string, folderId: string): Promise<boolean> {
  const moved = await attempt(async () => {
    if (!chatId || !folderId) throw t('Failed to move chat');
    placeChat(await updateChatFolderIdById(readSessionToken(), chatId, folderId));
  }, 'Failed to move chat');
  if (moved) toast.success(t('Chat moved successfully'));
  return moved;
}

/** Leaves the page of a chat that is no longer there, unless the person is on the way elsewhere. */
async function leaveChat(chatId: string) {
  await navigating.complete?.catch(() => {});
  if (get(openChatId) === chatId) await goto('/');
}

export function archiveChatWithUndo(chatId: string): Promise<boolean> {
  const wasOpen = get(openChatId) === chatId;
  // The service's one call archives a chat and brings it back.
  const toggle = async () => placeChat(await archiveChatById(readSessionToken(), chatId));
  const undo = () =>
    attempt(async () => {
      await toggle();
      if (wasOpen) await goto(`/dialogue/${chatId}`);
    }, textKey('Failed to archive chat'));

  return attempt(async () => {
    await toggle();
    await leaveChat(chatId);
    toast.success(t('The chat has been archived'), {
      duration: 6000,
      action: { label: t('Undo'), onClick: undo },
    });
  }, textKey('Failed to archive chat'));
}

interface DeleteOptions {
  onRestore?: () => void;
  onCommit?: () => void;
}

export function deleteChatWithUndo(chatId: string, { onRestore, onCommit }: DeleteOptions = {}) {
  deleteWithUndo({
    key: deletionKey(chatId),
    message: t('Chat deleted'),
    failure: t('Failed to delete chat'),
    onRestore,
    commit: () => deleteChatById(readSessionToken(), chatId),
    onCommit() {
      liveChats.get(chatId)?.discard();
      forgetChat(chatId);
      void refreshTags();
      onCommit?.();
      void leaveChat(chatId);
    },
  });
}
