import type { CatalogModel } from '#api/assistants.ts';
import { isImageEntry } from '#api/fileAddress.ts';
import type { AppConfig } from '#api/session.ts';
import type { UserSettings } from '#app/settingsRecord.ts';
import { asRecord, type UnknownRecord } from '#base/records.ts';
import { safeDecodeURIComponent } from '#base/text.ts';
import { messageContentText } from '#chat/record/messageText.ts';
import { cleanOutgoingContent } from '#chat/record/textPreparation.ts';
import type { ChatMessage, ChatParams, ComposerFile } from '#chat/types.ts';

/** What a model gets to read: a stored message, or an instruction that is not kept. */
export type AskedMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>;

interface OutgoingMessage {
  role: string;
  content: string | ({ type: 'text'; text: string } | ImagePart)[];
}
interface ImagePart {
  type: 'image_url';
  image_url: { url: string };
}

/** What is known when a question goes to one model. */
export interface Asking {
  model: CatalogModel;
  messages: AskedMessage[];
  answer: ChatMessage;
  question: ChatMessage | undefined;
  chatId: string;
  /** The live connection's id, when there is one. */
  sessionId: string | null;
  chatFiles: ComposerFile[];
  chatParams: ChatParams;
  filterIds: string[];
  settings: UserSettings;
}

/** The request for an answer that comes as a stream of its own. */
export function streamRequest(asking: Asking) {
  const { answer, chatId, chatFiles, messages, model, question } = asking;
  return {
    stream: true,
    model: model.id,
    messages: outgoingMessages(messages),
    params: { ...asRecord(asking.settings.params), ...asking.chatParams },
    files: requestFiles(chatFiles, messages, question),
    session_id: null,
    chat_id: chatId,
    id: answer.id,
    parent_id: answer.parentId,
  };
}

/** The request for an answer that the service writes as a task, or sends whole. */
export function completionRequest(
  asking: Asking,
  extra: { variables: UnknownRecord; config: AppConfig | undefined; leads: boolean },
) {
  const { answer, chatParams, filterIds, model, question, sessionId, settings } = asking;
  const stream = wantsStreaming(asking) && sessionId !== null;
  const defaults = asRecord(settings.params);
  const base = streamRequest(asking);
  return {
    ...base,
    stream,
    params: { ...base.params, stop: stopSequences(chatParams.stop, defaults.stop) },
    filter_ids: filterIds.length ? filterIds : undefined,
    features: extra.config?.capabilities ? { voice: false } : {},
    variables: extra.variables,
    model_item: model,
    session_id: sessionId,
    parent_id: answer.parentId,
    parent_message: question,
    background_tasks: backgroundTasks(asking, base.messages, extra.leads),
    stream_options:
      stream && model.info?.meta?.capabilities?.usage ? { include_usage: true } : undefined,
  };
}

/** The model's own wish comes first, then the person's, then the chat's. */
export function wantsStreaming({ model, settings, chatParams }: Asking): boolean {
  const wishes = [model.info?.params, settings.params, chatParams];
  const wish = wishes.map((params) => asRecord(params).stream_response).find((set) => set != null);
  return wish === undefined || wish === true;
}

/** `leads`: this model is the one that names the chat. */
function backgroundTasks({ chatId, settings }: Asking, sent: OutgoingMessage[], leads: boolean) {
  const [first, second] = sent.map(({ role }) => role);
  const firstTurn =
    sent.length === 1 || (sent.length === 2 && first === 'system' && second === 'user');
  return {
    ...(firstTurn && leads && !chatId.startsWith('local:')
      ? {
          title_generation: asRecord(settings.title).auto ?? true,
          tags_generation: settings.autoTags ?? true,
        }
      : {}),
    follow_up_generation: settings.autoFollowUps ?? true,
  };
}

/** Reasoning stays here; an answer without any text, such as the one being asked for, is left out. */
export function outgoingMessages(messages: AskedMessage[]): OutgoingMessage[] {
  return messages.flatMap(({ role, content, files, merged }) => {
    const text = merged?.content || cleanOutgoingContent(messageContentText(content));
    if (role !== 'user') return text.trim() ? { role, content: text } : [];
    const images = (files ?? []).filter(isImageEntry).map(({ url }): ImagePart => {
      return { type: 'image_url', image_url: { url: url ?? '' } };
    });
    return { role, content: images.length ? [{ type: 'text', text }, ...images] : text };
  });
}

const DOCUMENT_TYPES = ['doc', 'text', 'note', 'chat', 'collection'];

/** Documents are read by the service; pictures travel inside their message. */
export const isDocument = (file: ComposerFile) =>
  DOCUMENT_TYPES.includes(file.type) || (file.type === 'file' && !isImageEntry(file));

/** Those of the chat's files that belong to the messages: others went with a branch or a deleted question. */
export function filesOf(messages: AskedMessage[], chatFiles: ComposerFile[]): ComposerFile[] {
  const ids = new Set(messages.flatMap(({ files = [] }) => files.map(({ id }) => id)));
  return chatFiles.filter(({ id }) => ids.has(id));
}

/** The files of the branch being sent, and the question's own. */
export function requestFiles(
  chatFiles: ComposerFile[],
  messages: AskedMessage[],
  question: ChatMessage | undefined,
): ComposerFile[] | undefined {
  const ofBranch = filesOf(messages, chatFiles);
  const files = withoutDuplicates([...ofBranch, ...(question?.files ?? []).filter(isDocument)]);
  return files.length ? files : undefined;
}

export function withoutDuplicates(files: ComposerFile[]): ComposerFile[] {
  return [...new Map(files.map((file) => [JSON.stringify(file), file])).values()];
}

/** The texts that end an answer: the chat's own, else the person's. */
export function stopSequences(ofChat: unknown, ofPerson: unknown): string[] | undefined {
  const given = ofChat ?? ofPerson;
  const texts = typeof given === 'string' ? given.split(',').map((text) => text.trim()) : given;
  const sequences = Array.isArray(texts) ? texts.map(String).filter(Boolean).map(readEscapes) : [];
  return sequences.length ? sequences : undefined;
}

/** "\n" means a line break. What can't be read as an escape is meant as it stands. */
function readEscapes(text: string): string {
  try {
    return safeDecodeURIComponent(JSON.parse(`"${text.replace(/\\?"/g, '\\"')}"`));
  } catch {
    return text;
  }
}
