import { randomUUID } from 'node:crypto';
import { isRecord, type Json } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { answerOf } from './models.ts';
import { type AnswerEvent, type AnswerPiece, applyPiece, textChunk } from './pieces.ts';
import type { Question } from './question.ts';

interface Running {
  taskId: string;
  question: Question;
  /** The answer's message as the client would hold it. */
  message: Json;
  stop: AbortController;
}

const SAVE_EVERY = 1000;

/** The answers being written as tasks: their text goes out as events, and into the chat. */
export class Answers {
  #running = new Map<string, Running>();
  #platform: Platform;

  constructor(platform: Platform) {
    this.#platform = platform;
  }

  start(question: Question): string {
    const taskId = randomUUID();
    const running = { taskId, question, message: { content: '' }, stop: new AbortController() };
    this.#running.set(taskId, running);
    void this.#run(running);
    return taskId;
  }

  tasksOf(chatId: string, personId: string) {
    return [...this.#running.values()]
      .filter(({ question }) => question.chatId === chatId && question.person.id === personId)
      .map(({ taskId }) => taskId);
  }

  stop(taskId: string, personId: string) {
    const running = this.#running.get(taskId);
    if (running?.question.person.id !== personId) return false;
    running?.stop.abort();
    return true;
  }

  /** Writes the text so far into the chat, over whatever a page saved meanwhile. */
  writeDown(chatId: string) {
    for (const running of this.#running.values()) {
      if (running.question.chatId === chatId) this.#save(running);
    }
  }

  stopAll() {
    for (const { stop } of this.#running.values()) stop.abort();
  }

  async #run(running: Running) {
    const { taskId, question, message, stop } = running;
    let saved = Date.now();
    try {
      for await (const piece of answerOf(this.#platform, question, stop.signal)) {
        if (stop.signal.aborted) break;
        this.#deliver(running, piece);
        if (Date.now() - saved > SAVE_EVERY) {
          this.#save(running);
          saved = Date.now();
        }
      }
      message.done = true;
      if (stop.signal.aborted) this.#send(question, { type: 'chat:tasks:cancel' });
      else this.#finish(running);
    } catch (error) {
      message.done = true;
      if (stop.signal.aborted) this.#send(question, { type: 'chat:tasks:cancel' });
      else this.#deliver(running, failure(error));
    } finally {
      this.#save(running);
      this.#running.delete(taskId);
    }
  }

  #deliver({ question, message }: Running, piece: AnswerPiece) {
    applyPiece(message, piece);
    this.#send(question, typeof piece === 'string' ? textChunk(piece) : piece);
  }

  #finish({ question, message }: Running) {
    const title = this.#platform.chats.get(question.chatId)?.title ?? '';
    this.#send(question, {
      type: 'chat:completion',
      data: { done: true, content: message.content, title },
    });
  }

  #send({ person, chatId, messageId }: Question, data: AnswerEvent) {
    this.#platform.realtime.send(person.id, 'tarnis:conversation', {
      chat_id: chatId,
      message_id: messageId,
      data,
    });
  }

  #save({ question, message }: Running) {
    const { chats, chatContents } = this.#platform;
    if (chats.get(question.chatId)?.owner !== question.person.id) return;
    const chat = chatContents.get(question.chatId)?.chat;
    const messages = isRecord(chat?.history) ? chat.history.messages : null;
    const stored = isRecord(messages) ? messages[question.messageId] : null;
    if (!chat || !isRecord(stored)) return;
    Object.assign(stored, message);
    chatContents.put({ id: question.chatId, chat });
  }
}

export const failure = (error: unknown): AnswerEvent => ({
  type: 'chat:message:error',
  data: { error: { content: error instanceof Error ? error.message : String(error) } },
});
