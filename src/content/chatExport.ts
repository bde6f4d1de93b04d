import { isRecord, type UnknownRecord } from '#base/records.ts';
import { upperFirst } from '#base/text.ts';
import { isHiddenPart, isPicturePart } from '#content/exportFilters.ts';
import { safeExportText } from '#content/exportText.ts';

/** What a chat's export says in the reader's language. */
export interface ExportLabels {
  /** Stands in square brackets in place of a picture. */
  image?: string;
  /** By the role in small letters. */
  roles?: Record<string, string>;
}
export interface ReadableMessage {
  role: 'user' | 'assistant';
  content: string;
}

/** What people and models have said to each other, without marks, thoughts and tools. */
export function getReadableMessagesForExport(
  messages: unknown,
  { image = 'Image' }: ExportLabels = {},
): ReadableMessage[] {
  return (Array.isArray(messages) ? messages : []).filter(isRecord).flatMap((message) => {
    const role = String(message.role ?? '').toLowerCase();
    if (role !== 'user' && role !== 'assistant') return [];
    const content = readableContent(message.content ?? message.text, image).trim();
    return content ? [{ role, content }] : [];
  });
}

function readableContent(content: unknown, image: string): string {
  if (!Array.isArray(content)) return safeExportText(content);
  const read = (part: UnknownRecord) => {
    if (isHiddenPart(part)) return '';
    if (isPicturePart(part)) return `[${image}]`;
    return typeof part.text === 'string' ? part.text : safeExportText(part);
  };
  const texts = content.map((part) => (isRecord(part) ? read(part) : String(part ?? '')));
  return safeExportText(texts.filter(Boolean).join('\n'));
}

/** The whole conversation as one text, each message under the name of who wrote it. */
export function getReadableChatTranscript(messages: unknown, labels: ExportLabels = {}): string {
  return getReadableMessagesForExport(messages, labels)
    .map(({ role, content }) => `### ${labels.roles?.[role] || upperFirst(role)}\n${content}`)
    .join('\n\n');
}

export const prettyJsonExport = (value: unknown) => JSON.stringify(value, null, 2);
