import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { noteIfRoom } from '../base/folder.ts';
import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Chat } from '../records.ts';
import { afterthoughtsOf } from './afterthoughts.ts';
import { answerOf } from './models.ts';
import {
  type AnswerEvent,
  type AnswerPiece,
  applyPiece,
  BrokenOff,
  messageOf,
  NoAnswer,
  textChunk,
} from './pieces.ts';
import { chatOf, type Question } from './question.ts';

interface Running {
  taskId: string;
  question: Question;
  /** The answer's message as a page would hold it. */
  message: Json;
  stop: AbortController;
}

const SAVE_EVERY = 1000;

/** The answers being written as tasks: they go out as events, and into the chat. */
export class Answers {
  #running = new Map<string, Running>();
  #platform: Platform;

  constructor(platform: Platform) {
    this.#platform = platform;
  }

  start(question: Question): string {
    // Whose reply got lost asks again.
    const known = this.#find(question);
    if (known) return known.taskId;
    const taskId = randomUUID();
    // Whoever goes on with an answer that broke off makes it whole, whatever a page said about it meanwhile.
    const content = this.#textToGoOn(question);
    const message = { content, done: false, error: undefined, interrupted: undefined };
    const running = { taskId, question, message, stop: new AbortController() };
    this.#running.set(taskId, running);
    void this.#run(running);
    return taskId;
  }

  #find({ person, chatId, messageId }: Question) {
    return [...this.#running.values()].find(
      ({ question, stop }) =>
        question.person.id === person.id &&
        question.chatId === chatId &&
        question.messageId === messageId &&
        !stop.signal.aborted,
    );
  }

  tasksOf(chatId: string, personId: string) {
    return [...this.#running.values()]
      .filter(({ question }) => question.chatId === chatId && question.person.id === personId)
      .map(({ taskId }) => taskId);
  }

  stop(taskId: string, personId: string) {
    const running = this.#running.get(taskId);
    if (running?.question.person.id !== personId) return false;
    running.stop.abort();
    return true;
  }

  /** Every answer, or those of one person, or in one chat of theirs. */
  stopAll(personId?: string, chatId?: string) {
    for (const { question, stop } of this.#running.values()) {
      const isTheirs = !personId || question.person.id === personId;
      if (isTheirs && (!chatId || question.chatId === chatId)) stop.abort();
    }
  }

  /** A temporary chat is kept from now on: answers on their way are written into it like any other. */
  adopt({ id, owner }: Chat) {
    const chat = this.#platform.chatContents.get(id)?.chat;
    for (const { question } of this.#running.values()) {
      const isTemporary = question.chatId.startsWith('local:') && question.person.id === owner;
      if (isTemporary && storedMessage(chat, question.messageId)) question.chatId = id;
    }
  }

  /** Writes the text so far into the chat, over whatever a page saved meanwhile. */
  writeDown(chatId: string) {
    for (const running of this.#running.values()) {
      if (running.question.chatId === chatId) this.#save(running);
    }
  }

  async #run(running: Running) {
    const { taskId, question, message, stop } = running;
    let saved = Date.now();
    let complete = false;
    try {
      for await (const piece of answerOf(this.#platform, question, stop.signal)) {
        this.#deliver(running, piece);
        if (Date.now() - saved < SAVE_EVERY) continue;
        saved = Date.now();
        this.#save(running);
        // Whoever opened the chat meanwhile missed the text before; the whole puts them right.
        this.#send(question, { type: 'chat:completion', data: { content: message.content } });
      }
      complete = true;
      message.done = true;
      this.#send(question, {
        type: 'chat:completion',
        data: { done: true, content: message.content, title: this.#titleOf(question) },
      });
    } catch (error) {
      message.done = true;
      if (stop.signal.aborted) this.#send(question, { type: 'chat:tasks:cancel' });
      else if (error instanceof BrokenOff) message.interrupted = true;
      else this.#deliver(running, failure(error));
    }
    this.#save(running);
    const chat = chatOf(this.#platform, question);
    if (chat) {
      this.#platform.chats.textChanged(chat);
      this.#saveShared(chat, running);
    }
    this.#running.delete(taskId);
    if (complete) await this.addAfterthoughts(question, message);
  }

  /** Sends what the page asked for besides the answer, and keeps it in the chat. */
  async addAfterthoughts(question: Question, message: Json) {
    const { chats, settings, options, store } = this.#platform;
    const tasks = settings.read('tasks');
    const asked = isRecord(question.body.background_tasks) ? question.body.background_tasks : {};
    const wants = {
      title: !!asked.title_generation && tasks.ENABLE_TITLE_GENERATION !== false,
      tags: !!asked.tags_generation && tasks.ENABLE_TAGS_GENERATION !== false,
      followUps: !!asked.follow_up_generation && tasks.ENABLE_FOLLOW_UP_GENERATION !== false,
    };
    if (!Object.values(wants).includes(true)) return;

    await pause(options.pace * 8);
    // The service may have closed meanwhile.
    if (!store.database.isOpen) return;
    const thoughts = await afterthoughtsOf(this.#platform, question, String(message.content));
    if (!store.database.isOpen) return;
    if (wants.followUps) {
      message.followUps = thoughts.followUps;
      this.#save({ question, message });
      const data = { follow_ups: thoughts.followUps };
      this.#send(question, { type: 'chat:message:follow_ups', data });
    }
    // What the person has called the chat, or put on it, stays.
    const chat = chatOf(this.#platform, question);
    if (wants.title && chat && !chat.named) {
      chats.change(question.chatId, { title: thoughts.title });
      this.#send(question, { type: 'chat:title', data: thoughts.title });
    }
    if (wants.tags && thoughts.tags.length && chat && !chat.tags.length) {
      chats.change(question.chatId, { tags: thoughts.tags });
      this.#send(question, { type: 'chat:tags', data: thoughts.tags });
    }
  }

  /**
   * Whoever lets an answer go on sends it as the last message. The chat has its thoughts, too, and perhaps words that
   * came after the page had stopped it: the model will write those again.
   */
  #textToGoOn(question: Question): string {
    const last = question.messages.at(-1);
    if (last?.role !== 'assistant') return '';
    const whole = textOf(storedMessage(this.#contentOf(question), question.messageId)?.content);
    const [thoughts] = /^(?:<details type="reasoning"[\s\S]*?<\/details>)?\s*/.exec(whole)!;
    const seen = last.content.trimStart();
    return whole.startsWith(seen, thoughts.length) ? thoughts + seen : whole || last.content;
  }

  #titleOf = (question: Question) => chatOf(this.#platform, question)?.title ?? '';

  #contentOf(question: Question): Json | undefined {
    const chat = chatOf(this.#platform, question);
    return chat && this.#platform.chatContents.get(chat.id)?.chat;
  }

  #deliver({ question, message }: Running, piece: AnswerPiece) {
    applyPiece(message, piece);
    this.#send(question, typeof piece === 'string' ? textChunk(piece) : piece);
  }

  #send({ person, chatId, messageId }: Question, data: AnswerEvent) {
    const event = { chat_id: chatId, message_id: messageId, data };
    this.#platform.realtime.send(person.id, 'tarnis:conversation', event);
  }

  #save({ question, message }: Pick<Running, 'question' | 'message'>) {
    const chat = this.#contentOf(question);
    const stored = storedMessage(chat, question.messageId);
    if (!chat || !stored) return;
    Object.assign(stored, message);
    // The page has the answer, and hears of a full disk when it saves the chat.
    noteIfRoom(() => this.#platform.chatContents.put({ id: question.chatId, chat }));
  }

  /** Whoever has shared the chat meanwhile has shared this answer, not its beginning. */
  #saveShared({ share_id }: Chat, { question, message }: Running) {
    const { sharedChats } = this.#platform;
    const shared = share_id ? sharedChats.get(share_id) : undefined;
    const stored = storedMessage(shared?.chat, question.messageId);
    if (!shared || !stored || stored.done) return;
    Object.assign(stored, message);
    noteIfRoom(() => sharedChats.put(shared));
  }
}

function storedMessage(chat: Json | undefined, id: string): Json | null {
  const messages = isRecord(chat?.history) ? chat.history.messages : null;
  // An id such as "__proto__" names what all records share.
  const stored = isRecord(messages) && Object.hasOwn(messages, id) ? messages[id] : null;
  return isRecord(stored) ? stored : null;
}

function failure(error: unknown): AnswerEvent {
  const content = messageOf(error);
  const ownWords = error instanceof NoAnswer && { display_text: content };
  return { type: 'chat:message:error', data: { error: { content, ...ownWords } } };
}
