/*
 * Sends conversation events through the real handler and counts what comes out: toasts, phone
 * notifications and list refreshes, all of them mocked. Whether an event gets through depends on
 * the chat id, the tab's visibility and the temporary mode, which is why these are set anew before
 * each test. The settings and the last-active flag are not reset, so a test that needs them sets
 * them itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { notifyNative } from '#app/native/bridge.ts';
import { claimOpenChat } from '#app/openChat.svelte.ts';
import { isLastActiveTab, settings, temporaryChatEnabled } from '#app/stores.ts';
import { handleConversationEvent } from '#app/unseenAnswers.ts';
import { showAnswerToast } from '#community/answerToast.ts';
import { refreshChats, refreshTags } from '#conversations/chatLists.ts';

vi.mock('#community/answerToast.ts', () => ({ showAnswerToast: vi.fn() }));
vi.mock('#conversations/chatLists.ts', () => ({ refreshChats: vi.fn(), refreshTags: vi.fn() }));
// Resolving to true means the phone has taken the notification, so the handler stops before it
// tries the browser's own.
vi.mock('#app/native/bridge.ts', () => ({ notifyNative: vi.fn(async () => true) }));

const page = { visibilityState: 'visible' };
const answer = { done: true, title: '**分数**', content: '# Half\n\nof *two*' };
const send = (type: string, data?: object, chat = 'other') =>
  handleConversationEvent({ chat_id: chat, message_id: 'm1', data: { type, data } });

beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('document', page);
  vi.stubGlobal('window', {});
  page.visibilityState = 'visible';
  // Makes "open" the chat on screen, so that the default "other" of send counts as elsewhere.
  claimOpenChat({ id: 'open', title: '', selectedModels: [''] });
  temporaryChatEnabled.set(false);
});

test.each([
  ['another chat', 'other', 'visible', false, 1],
  ['the open chat', 'open', 'visible', false, 0],
  ['the open chat behind another tab', 'open', 'hidden', false, 1],
  ['another chat during a temporary one', 'other', 'visible', true, 0],
  ['a temporary chat of another page', 'local:1', 'hidden', false, 0],
])('an answer in %s', async (_, chat, visibility, temporary, toasts) => {
  page.visibilityState = visibility;
  temporaryChatEnabled.set(temporary);
  // The unfinished event must add nothing: only the second one, with done set, may raise the count
  // to 1.
  await send('chat:completion', { ...answer, done: false }, chat);
  await send('chat:completion', answer, chat);
  expect(showAnswerToast).toHaveBeenCalledTimes(toasts);
  if (toasts) expect(showAnswerToast).toHaveBeenCalledWith(chat, '分数', 'Half of two');
});

test('only the tab looked at last notifies, and only when the user wants it', async () => {
  // No setting is stored yet, so notificationEnabled is undefined and nothing is sent.
  await send('chat:completion', answer);
  settings.set({ notificationEnabled: true });
  isLastActiveTab.set(false);
  await send('chat:completion', answer);
  expect(notifyNative).not.toHaveBeenCalled();

  isLastActiveTab.set(true);
  // Without a title the name falls back to "Tarnis", hence the doubled name in the expected title.
  await send('chat:completion', { done: true, content: 'Half' });
  expect(notifyNative).toHaveBeenCalledExactlyOnceWith({
    title: 'Tarnis • Tarnis AI',
    body: 'Half',
    extra: { type: 'chat:completion', chatId: 'other' },
  });
});

test('new titles and tags reach the lists', async () => {
  await send('chat:title');
  await send('chat:tags');
  await send('chat:message:delta', { content: 'x' });
  expect(refreshChats).toHaveBeenCalledOnce();
  expect(refreshTags).toHaveBeenCalledOnce();
});
