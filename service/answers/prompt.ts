import { isRecord, recordOf, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { leftOut, type Reading } from './attachments.ts';
import { GAP } from './excerpt.ts';
import { chatOf, type Question } from './question.ts';

const PARTS = `(These are parts of it: ${GAP} marks what is left out. Where the answer may stand there, say so.)\n`;

/** What the model is told before the conversation: by its makers, the folder, the chat, the files. */
export function systemPrompt(
  platform: Platform,
  question: Question,
  instructions: string[],
  readings: Reading[],
) {
  const { chatContents, folders, settings } = platform;
  const chat = chatOf(platform, question);
  const files = readings.map(
    ({ name, text, isCut }, index) => `[${index + 1}] ${name}\n${isCut ? PARTS : ''}${text}`,
  );
  for (const { folder, count } of leftOut(readings))
    files.push(`(The folder “${folder}” holds ${count} older chats that are not shown here.)`);
  const parts = [
    ...instructions,
    textOf(folders.get(chat?.folder_id ?? '')?.data.system_prompt),
    textOf(chat && chatContents.get(chat.id)?.chat.system),
    textOf(recordOf(question.body.params).system),
    files.length ? withFiles(settings.read('retrieval').RAG_TEMPLATE, files.join('\n\n')) : '',
  ];
  return fillIn(parts.filter(Boolean).join('\n\n'), question.body.variables);
}

const CONTEXT = '{{CONTEXT}}';
const USUAL = `Use these files where they help, and cite them by their number in brackets.\n\n${CONTEXT}`;

/** The files stand where the administrators' template names them, else below it. */
function withFiles(template: string, files: string) {
  const text = template.trim() || USUAL;
  return text.includes(CONTEXT) ? text.replaceAll(CONTEXT, () => files) : `${text}\n\n${files}`;
}

/** Puts the values that the page sent in place of words such as {{USER_NAME}}. */
function fillIn(text: string, variables: unknown) {
  const values = isRecord(variables) ? Object.entries(variables) : [];
  return values.reduce(
    (filled, [word, value]) => filled.replaceAll(word, () => String(value)),
    text,
  );
}
