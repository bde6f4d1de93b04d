import { isImageEntry } from '#api/fileAddress.ts';
import { groupCitations } from '#chat/sources/citations.ts';
import type { ChatMessage } from '#chat/types.ts';
import type { ExportLabels } from '#content/chatExport.ts';

/** The text of a message with its pictures above it, and below it what its numbers refer to. */
export function wholeMessage<Message extends Partial<ChatMessage>>(
  message: Message,
  { image = 'Image' }: ExportLabels,
): Message {
  const { content, files = [], sources } = message;
  const pictures = files.filter(isImageEntry).map(() => `[${image}]`);
  const references = groupCitations(sources).map(({ source: { name, url }, id }, index) =>
    [`[${index + 1}]`, name ?? id, url !== name && url].filter(Boolean).join(' '),
  );
  const around = [...pictures, content, ...references].filter(Boolean);
  // Chats of other programs hold their texts in pieces.
  const whole = typeof content === 'object' ? around : around.join('\n\n');
  return { ...message, content: whole };
}
