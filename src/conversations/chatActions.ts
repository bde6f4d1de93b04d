import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { navigating } from '$app/state';
import {
  archiveChatById,
  cloneChatById,
  deleteAllChats,
  deleteChatById,
  getChatById,
  getChatPinnedStatusById,
  toggleChatPinnedStatusById,
  updateChatById,
  updateChatFolderIdById,
} from '#api/conversations.ts';
import { toErrorMessage } from '#api/errorText.ts';
import { isGone } from '#api/failure.ts';
import { generateTitle } from '#api/jobs.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { chatId as openChatId, chatTitle } from '#app/stores.ts';
import { asRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import { collectBranchMessages, messageContentText } from '#chat/record/messageTree.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import { gatherUnsaved } from '#chat/session/unsavedChats.ts';
import { deleteWithUndo } from '#components/common/deleteWithUndo.ts';
import { toast } from '#components/common/toast.ts';
import {
  deletionKey,
  forgetChat,
  placeChat,
  refreshLists,
  refreshTags,
} from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

/**
 * What can be done with a chat from its menu, its row and the toolbars. Each action tells how it went
 * and brings the lists up to date; its answer says whether it worked.
 */

const t = (key: string, values?: Record<string, unknown>) => get(i18n).t(key, values);

/** Tells what went wrong. The answer says whether it worked. */
export async function attempt(action: () => Promise<unknown>, fallback: string): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (failure) {
    toast.error(toErrorMessage(failure, fallback));
    // What another window has deleted goes from the lists here, too.
    if (isGone(failure)) void refreshLists();
    return false;
  }
}

/** Done when the title is stored. A chat is never without one. */
export async function renameChat(chatId: string, title: string): Promise<boolean> {
  const text = title.trim();
  return attempt(async () => {
    if (!text) throw t('Title cannot be an empty string.');
    placeChat(await updateChatById(readSessionToken(), chatId, { title: text }));
    if (get(openChatId) === chatId) chatTitle.set(text);
  }, textKey('Failed to update chat'));
}

/** A title for what the chat is about, by the model that answers in it. */
export async function proposeTitle(chatId: string): Promise<string> {
  const token = readSessionToken();
  const { chat } = await getChatById(token, chatId);
  const { history, models } = asRecord(chat);
  const messages = collectBranchMessages(history, asRecord(history).currentId);
  const said = messages.map(({ role, content }) => ({
    role,
    content: messageContentText(content),
  }));
  const model = Array.isArray(models) ? String(models[0] ?? '') : '';
  return (await generateTitle(token, model, said)) ?? Promise.reject(t('Failed to generate title'));
}

/** Without its title, which the caller may not know, the service names the copy. */
export function cloneChat(chatId: string, title?: string): Promise<boolean> {
  return attempt(async () => {
    const copyTitle = title && t('Clone of {{TITLE}}', { TITLE: title });
    const copy = await cloneChatById(readSessionToken(), chatId, copyTitle);
    placeChat(copy);
    await goto(`/dialogue/${copy.id}`);
  }, textKey('Failed to clone chat'));
}

/** null: out of its folder. */
export async function moveChat(chatId: string, folderId: string | null): Promise<boolean> {
  const moved = await attempt(async () => {
    placeChat(await updateChatFolderIdById(readSessionToken(), chatId, folderId));
  }, 'Failed to move chat');
  if (moved) toast.success(t('Chat moved successfully'));
  return moved;
}

const switches = {
  pinned: toggleChatPinnedStatusById,
  archived: archiveChatById,
};
/** The last switch of each chat. */
const switching = new Map<string, Promise<unknown>>();

/**
 * Services may switch a state over, whatever it was and whatever is asked for. So there is one call at a
 * time for a chat, and where another window has been first, a second one brings about what was wanted.
 */
export async function switchChat(chatId: string, state: keyof typeof switches, on: boolean) {
  const toggle = () => switches[state](readSessionToken(), chatId, on);
  const settle = async () => {
    const row = await toggle();
    placeChat(Boolean(row[state]) === on ? row : await toggle());
  };
  const turn = Promise.resolve(switching.get(chatId)).then(settle, settle);
  switching.set(chatId, turn);
  await turn.finally(() => switching.get(chatId) === turn && switching.delete(chatId));
}

export const pinChat = (chatId: string, on: boolean): Promise<boolean> =>
  attempt(() => switchChat(chatId, 'pinned', on), textKey('Failed to update chat'));

/**
 * Leaves a chat that is no longer there, unless the person is on the way elsewhere. What comes
 * instead is up to the page that shows it.
 */
export async function leaveChat(chatId: string) {
  await navigating.complete?.catch(() => {});
  if (get(openChatId) === chatId) openChatId.set('');
}

/** An answer on its way would bring its chat back, and so would what this device kept to be saved later. */
export async function deleteEveryChat() {
  const chats = [...liveChats.values()];
  const forgetKept = gatherUnsaved();
  await deleteAllChats(readSessionToken());
  for (const chat of chats) chat.discard();
  forgetKept();
}

/** After many chats have gone at once: the open one may be among them. */
export async function leaveGoneChat() {
  const id = get(openChatId);
  const failure = id && (await getChatPinnedStatusById(readSessionToken(), id).catch((e) => e));
  if (!isGone(failure)) return;
  liveChats.get(id)?.discard();
  await leaveChat(id);
}

export function archiveChatWithUndo(chatId: string): Promise<boolean> {
  const wasOpen = get(openChatId) === chatId;
  const undo = () =>
    attempt(async () => {
      await switchChat(chatId, 'archived', false);
      if (wasOpen) await goto(`/dialogue/${chatId}`);
    }, textKey('The chat is still archived. Try again.'));

  return attempt(async () => {
    await switchChat(chatId, 'archived', true);
    await leaveChat(chatId);
    toast.success(t('The chat has been archived'), {
      duration: 6000,
      action: { label: t('Undo'), onClick: undo },
    });
  }, textKey('Failed to archive chat'));
}

export const unarchiveChat = (chatId: string): Promise<boolean> =>
  attempt(async () => {
    await switchChat(chatId, 'archived', false);
    toast.success(t('The chat is in your list again'));
  }, textKey('The chat is still archived. Try again.'));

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
      gatherUnsaved(chatId)();
      forgetChat(chatId);
      void refreshTags();
      onCommit?.();
      void leaveChat(chatId);
    },
  });
}
