/*
 * Exports one chat as readable text, a text file, JSON, PDF or a Word document. `readChat` gets
 * the chat, `readBranch` picks the current branch out of its history, and each export shapes that
 * for its format before saving it. The code that draws or writes PDF and Word files here is
 * imported only when it is needed. Apart from the first way to a PDF, failures aren't caught and
 * reach the caller.
 */
import { get } from 'svelte/store';
import { getChatById } from '#api/conversations.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { downloadChatAsPDF } from '#api/utilities.ts';
import { saveAs } from '#app/native/files.ts';
import { settings } from '#app/stores.ts';
import { collectBranchMessages } from '#chat/record/messageTree.ts';
import { liveChats } from '#chat/session/liveChat.svelte.ts';
import { getMarkdownMessagesForExport, getReadableChatTranscript } from '#content/chatExport.ts';
import { sanitizeExportFileName } from '#content/exportText.ts';
import { exportLabels } from '#documents/labels.ts';
import { wholeMessage } from '#conversations/downloads/wholeMessage.ts';
import { savePortableChats } from '#conversations/portableChats.ts';
import { i18n } from '#locales/i18n.ts';

/** A chat as a text or file to take along. */

/** The chat as it is now. A temporary one is only here. */
async function readChat(chatId: string) {
  const live = chatId.startsWith('local:') && liveChats.get(chatId);
  return live || (await getChatById(readSessionToken(), chatId)).chat;
}

async function readBranch(chatId: string) {
  const { title, history } = await readChat(chatId);
  return { title, history, branch: collectBranchMessages(history, history?.currentId) };
}

async function readTranscript(chatId: string) {
  const { title, branch } = await readBranch(chatId);
  const labels = exportLabels();
  // Transcript and PDF text pass each message through `wholeMessage` first, with the same labels
  // that the writer gets.
  const whole = branch.map((message) => wholeMessage(message, labels));
  return { title, text: getReadableChatTranscript(whole, labels) };
}

const fileName = (title: unknown, ending: string) =>
  `chat-${sanitizeExportFileName(title)}.${ending}`;

export const chatTranscript = async (chatId: string) => (await readTranscript(chatId)).text;

export async function exportChatText(chatId: string) {
  const { title, text } = await readTranscript(chatId);
  await saveAs(new Blob([text], { type: 'text/plain' }), fileName(title, 'txt'));
}

export async function exportChatJson(chatId: string) {
  // The history goes in whole, not just the current branch.
  const { title, history } = await readChat(chatId);
  await savePortableChats([{ title, history }], `chat-export-${Date.now()}.json`);
}

/** As it looks on the page, unless the person prefers text. Where the first way fails, the next is taken. */
export async function exportChatPdf(chatId: string) {
  const { title, history, branch } = await readBranch(chatId);
  const name = title || get(i18n).t('Untitled Chat');
  const labels = exportLabels();
  const whole = branch.map((message) => wholeMessage(message, labels));
  const messages = getMarkdownMessagesForExport(whole, labels);
  // Functions, so that the second way costs nothing unless the first one fails. Only an explicit
  // false chooses the service; a setting that was never made means the drawn page.
  const ways = [
    get(settings).stylizedPdfExport === false
      ? () => downloadChatAsPDF(readSessionToken(), name, messages)
      : async () => {
          const { drawChatPdf } = await import('#conversations/downloads/chatPicture.ts');
          // The page is drawn from the history itself, while both text ways share `messages`.
          return drawChatPdf({ id: chatId, title: name, history });
        },
    async () => {
      const [{ writeChatPdf }, { loadPdfFonts }] = await Promise.all([
        import('#documents/chatPdf.ts'),
        import('#documents/pdfFonts.ts'),
      ]);
      const { roles, image: imageLabel } = labels;
      return writeChatPdf({ title: name, messages, roles, imageLabel }, await loadPdfFonts());
    },
  ];
  // With `||`, a first way that answers with nothing leads to the second one just as a failure
  // does. A failure of the second isn't caught.
  const pdf = (await ways[0]().catch(tellInConsole)) || (await ways[1]());
  if (!pdf) throw new Error('No PDF');
  await saveAs(new Blob([pdf], { type: 'application/pdf' }), fileName(title, 'pdf'));
}

function tellInConsole(failure: unknown) {
  console.warn('Falling back to client-side PDF export', failure);
  // null makes the caller go on to the next way.
  return null;
}

export async function exportChatDocx(chatId: string) {
  const { title, branch } = await readBranch(chatId);
  const { writeChatWord } = await import('#conversations/downloads/chatWord.ts');
  const name = title || get(i18n).t('Untitled Chat');
  // There is no second way here: if the import or the writing fails, nothing is saved and the
  // caller hears of it.
  await saveAs(await writeChatWord(name, branch, exportLabels()), fileName(title, 'docx'));
}
