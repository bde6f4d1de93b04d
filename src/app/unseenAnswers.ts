import { tick } from 'svelte';
import { get } from 'svelte/store';
import { API_ORIGIN } from '#api/origin.ts';
import { debugLog } from '#app/consoleGate.ts';
import { playNotificationSound } from '#app/notificationSound.ts';
import { chatId, isLastActiveTab, settings, temporaryChatEnabled } from '#app/stores.ts';
import type { ConversationEvent } from '#chat/types.ts';

interface FinishedAnswer {
  done?: boolean;
  /** Markdown. */
  content?: string;
  title?: string;
}

/**
 * Tells about what happens in chats that nobody looks at. The chat page itself shows the events of
 * the open chat.
 */
export async function handleConversationEvent(event: ConversationEvent) {
  const { type, data } = event.data ?? {};
  const answer = (data ?? {}) as FinishedAnswer;
  // Each word of an answer is an event, too.
  if (type === 'chat:completion' ? !answer.done : !['chat:title', 'chat:tags'].includes(type ?? ''))
    return;

  const isHidden = document.visibilityState !== 'visible';
  // The event may belong to the chat that is just being opened.
  await tick();
  const isOpen = event.chat_id === get(chatId);
  // A temporary chat lives on one page. No other page or device of the person hears of it.
  if (!isOpen && event.chat_id.startsWith('local:')) return;
  const isElsewhere = !isOpen && !get(temporaryChatEnabled);
  if (!isHidden && !isElsewhere) return;

  try {
    if (type === 'chat:completion' && answer.done) await tellAnswer(event.chat_id, answer);
    if (type === 'chat:title') await (await import('#conversations/chatLists.ts')).refreshChats();
    if (type === 'chat:tags') await (await import('#conversations/chatLists.ts')).refreshTags();
  } catch (error) {
    // Nobody asked for this, so nobody is told that it failed.
    debugLog('Conversation event', type, error);
  }
}

async function tellAnswer(chat: string, answer: FinishedAnswer) {
  const { markdownToPlainText } = await import('#content/plainText.ts');
  const content = markdownToPlainText(answer.content, { maxLength: 320 });
  const title = markdownToPlainText(answer.title, { maxLength: 96 }) || 'Tarnis';
  const { notificationSound, notificationSoundAlways, notificationEnabled } = get(settings);

  if (notificationSound !== false && notificationSoundAlways) await playNotificationSound();
  if (get(isLastActiveTab) && notificationEnabled) await notify(chat, title, content);
  const { showAnswerToast } = await import('#community/answerToast.ts');
  await showAnswerToast(chat, title, content);
}

/** By the phone, else by the browser where the person has allowed it. */
async function notify(chat: string, name: string, body: string) {
  const title = `${name} • Tarnis AI`;
  const extra = { type: 'chat:completion', chatId: chat };
  const notified = await import('#app/native/bridge.ts')
    .then((bridge) => bridge.notifyNative({ title, body, extra }))
    .catch(() => false);
  if (notified || !('Notification' in window)) return;
  try {
    new Notification(title, { body, icon: `${API_ORIGIN}/static/tarnis-mark.svg` });
  } catch {
    // Android's browsers offer notifications to service workers alone.
  }
}
