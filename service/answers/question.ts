import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Chat, Person } from '../records.ts';

export interface Message {
  role: string;
  content: string;
  images: string[];
}

/** What a model is asked, whatever way the answer will travel. */
export interface Question {
  person: Person;
  model: string;
  messages: Message[];
  /** What the person wrote last. */
  text: string;
  chatId: string;
  messageId: string;
  socketId: string;
  /** The person's session, for connections that pass it on. */
  token: string;
  /** Chooses the language in which the person reads, whatever they ask in. */
  say: Say;
  /** The request as it came, for providers that understand more of it. */
  body: Json;
}

export type Say = (chinese: string, english: string) => string;

export function readQuestion(
  { person, token }: { person: Person; token: string },
  body: Json,
  isChinese = true,
): Question {
  const messages = (Array.isArray(body.messages) ? body.messages : [])
    .filter(isRecord)
    .map(readMessage);
  // Without a question there is a text to go on with.
  const asked = messages.findLast((message) => message.role === 'user') ?? messages.at(-1);
  return {
    person,
    model: textOf(body.model),
    messages,
    text: asked?.content ?? '',
    chatId: textOf(body.chat_id),
    messageId: textOf(body.id),
    socketId: textOf(body.session_id),
    token,
    say: (chinese, english) => (isChinese ? chinese : english),
    body,
  };
}

/** The stored chat that the question belongs to. One of somebody else does not exist. */
export function chatOf({ chats }: Platform, { chatId, person }: Question): Chat | undefined {
  const chat = chats.get(chatId);
  return chat?.owner === person.id ? chat : undefined;
}

/** A message is one text, or a list of text and image parts. */
function readMessage({ role, content }: Json): Message {
  const parts = Array.isArray(content) ? content.filter(isRecord) : [];
  return {
    role: textOf(role),
    content:
      textOf(content) ||
      parts
        .map((part) => textOf(part.text))
        .filter(Boolean)
        .join('\n'),
    images: parts
      .map((part) => (isRecord(part.image_url) ? textOf(part.image_url.url) : ''))
      .filter(Boolean),
  };
}
