import type { ChatMessage, ComposerFile } from '#chat/types.ts';
import type { TextValues } from '#locales/translator.ts';

interface Question {
  text: string;
  files: ComposerFile[];
  /** More of them are being made ready. */
  awaitsFiles: boolean;
  /** Files that go along with every question. */
  chatFiles: ComposerFile[];
  models: string[];
  running: boolean;
  /** The message that the question would follow. */
  previous: ChatMessage | undefined;
  maxFiles: number | null | undefined;
}

/** Why a question can't be sent now, as a text's key with its values; null when it can. */
export function refusalOf(question: Question): [key: string, values?: TextValues] | null {
  const { text, files, awaitsFiles, chatFiles, models, running, previous, maxFiles } = question;
  if (!text && !files.length) return ['Please enter a prompt'];
  if (running) return ['Please stop the current response first.'];
  if (!models.length || models.includes('')) return ['Model not selected'];
  if (awaitsFiles || files.some(({ type, status }) => type !== 'image' && status === 'uploading'))
    return ['Oops! There are files still uploading. Please wait for the upload to complete.'];
  // A question without files can always be asked, however many there were before the limit came down.
  if (maxFiles && files.length && files.length + chatFiles.length > maxFiles)
    return [
      'You can only chat with a maximum of {{maxCount}} file(s) at a time.',
      { maxCount: maxFiles },
    ];
  if (previous?.error && !previous.content)
    return ['Your last question has no answer yet. Retry it or edit it first.'];
  return null;
}
