/*
 * Turns one chat into readable text, a text file or a JSON file. Each way starts with `readChat`.
 * For text, the current branch is then picked out of the history and written as a transcript with
 * translated labels, while JSON takes the whole history. Failures aren't caught here and reach the
 * caller.
 */
import { get } from 'svelte/store';
import { getChatById } from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { saveAs } from '#app/native/files.ts';
import { collectBranchMessages } from '#chat/record/messageTree.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import { getReadableChatTranscript, type ExportLabels } from '#content/chatExport.ts';
import { sanitizeExportFileName } from '#content/exportText.ts';
import { savePortableChats } from '#conversations/portableChats.ts';
import { i18n } from '#locales/i18n.ts';

/** A chat as a text or file to take along. */

function exportLabels(): ExportLabels {
  // Read at each call, so that the labels follow the language in use at that moment.
  const { t } = get(i18n);
  return { image: t('Image'), roles: { user: t('User'), assistant: t('Assistant') } };
}

/** The chat as it is now. A temporary one is only here. */
async function readChat(chatId: string) {
  // A `local:` id without a live chat gives undefined here and is asked for from the service like
  // any other.
  const live = chatId.startsWith('local:') && liveChats.get(chatId);
  return live || (await getChatById(readSessionToken(), chatId)).chat;
}

async function readTranscript(chatId: string) {
  const { title, history } = await readChat(chatId);
  const branch = collectBranchMessages(history, history?.currentId);
  return { title, text: getReadableChatTranscript(branch, exportLabels()) };
}

export const chatTranscript = async (chatId: string) => (await readTranscript(chatId)).text;

export async function exportChatText(chatId: string) {
  const { title, text } = await readTranscript(chatId);
  await saveAs(
    new Blob([text], { type: 'text/plain' }),
    `chat-${sanitizeExportFileName(title)}.txt`,
  );
}

export async function exportChatJson(chatId: string) {
  const { title, history } = await readChat(chatId);
  await savePortableChats([{ title, history }], `chat-export-${Date.now()}.json`);
}
