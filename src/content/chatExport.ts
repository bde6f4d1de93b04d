import { isRecord, type UnknownRecord } from '#base/records.ts';
import { upperFirst } from '#base/text.ts';
import {
  isHiddenPart,
  isPicturePart,
  maskExportMediaUrls,
  stripHiddenExportBlocks,
} from '#content/exportFilters.ts';
import { parseJsonLikeText, safeExportText } from '#content/exportText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';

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
export const getReadableMessagesForExport = (messages: unknown, labels?: ExportLabels) =>
  readMessages(messages, (content) => readableContent(content, labels?.image));

/** The same with its Markdown, for documents that have headings, tables and code of their own. */
export const getMarkdownMessagesForExport = (messages: unknown, labels?: ExportLabels) =>
  readMessages(messages, (content) => safeMarkdownExportText(content, labels));

/** People who write a tag speak of it; within code it stands as it is anyway. */
export const keepTags = (content: unknown) =>
  typeof content === 'string'
    ? content.replace(/(`+)[^]*?\1|^(?: {4}|\t).*|<(?=[a-z/])/gim, (found) =>
        found === '<' ? '&lt;' : found,
      )
    : content;

function readMessages(messages: unknown, read: (content: unknown) => string): ReadableMessage[] {
  return (Array.isArray(messages) ? messages : []).filter(isRecord).flatMap((message) => {
    const role = String(message.role ?? '').toLowerCase();
    if (role !== 'user' && role !== 'assistant') return [];
    const said = message.content ?? message.text;
    const content = read(role === 'user' ? keepTags(said) : said).trim();
    return content ? [{ role, content }] : [];
  });
}

const MAX_DEPTH = 5;

/** Whatever a message holds, with its Markdown, without thoughts, tools and picture data. */
export function safeMarkdownExportText(
  value: unknown,
  labels: ExportLabels = {},
  depth = 0,
): string {
  if (depth > MAX_DEPTH) return '';
  if (typeof value === 'string') return readMarkdown(value);
  const read = (inner: unknown) => safeMarkdownExportText(inner, labels, depth + 1).trim();
  if (Array.isArray(value)) return value.map(read).filter(Boolean).join('\n');
  if (!isRecord(value)) return String(value ?? '');
  if (isHiddenPart(value)) return '';
  if (isPicturePart(value)) return `[${labels.image ?? 'Image'}]`;
  const text = value.text ?? value.content ?? value.value ?? value.message;
  return text === undefined ? safeExportText(value) : read(text);
}

function readMarkdown(source: string): string {
  if (parseJsonLikeText(source) !== null) return safeExportText(source);
  return getMarkdownTokens(stripHiddenExportBlocks(source))
    .map(({ type, raw }) => (type === 'code' ? raw : maskExportMediaUrls(raw)))
    .join('');
}

function readableContent(content: unknown, image = 'Image'): string {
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
