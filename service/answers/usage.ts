import { setImmediate as breathe } from 'node:timers/promises';
import { now, recordOf, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';

/** One answer of a model, as the figures count it. */
export interface CountedAnswer {
  model: string;
  /** Unix seconds. */
  at: number;
  input: number;
  output: number;
}

export interface CountedChat {
  id: string;
  owner: string;
  tags: string[];
  updated_at: number;
  answers: CountedAnswer[];
}

/** Chats that are read before others get their turn. */
const AT_ONCE = 200;

/** Roughly what a tokenizer would count. */
export const tokensIn = (text: string) => Math.ceil(text.length / 2);

/**
 * Who has asked which model how much, counted from the stored chats. Each chat is read once, and again
 * after it has changed.
 */
export class Usage {
  readonly #platform: Platform;
  readonly #chats = new Map<string, CountedChat>();
  /** Chats to be read again; undefined until all have been read once. */
  #changed: Set<string> | undefined;
  #reading: Promise<void> = Promise.resolve();

  constructor(platform: Platform) {
    this.#platform = platform;
    const note = ({ id }: { id: string }) => void this.#changed?.add(id);
    platform.chats.onChange = note;
    platform.chatContents.onChange = note;
  }

  async chats(): Promise<CountedChat[]> {
    this.#reading = this.#reading.catch(() => {}).then(() => this.#read());
    await this.#reading;
    return [...this.#chats.values()];
  }

  /** Everything was replaced. */
  clear() {
    this.#chats.clear();
    this.#changed = undefined;
  }

  async #read() {
    const { chats } = this.#platform;
    const changed = (this.#changed ??= new Set(chats.all().map(({ id }) => id)));
    let count = 0;
    for (const id of changed) {
      changed.delete(id);
      const chat = this.#count(id);
      if (chat) this.#chats.set(id, chat);
      else this.#chats.delete(id);
      if (++count % AT_ONCE === 0) await breathe();
    }
  }

  #count(id: string): CountedChat | undefined {
    const chat = this.#platform.chats.get(id);
    if (!chat) return;
    const { owner, tags, updated_at } = chat;
    const history = recordOf(this.#platform.chatContents.get(id)?.chat.history);
    const messages = recordOf(history.messages);
    const answers = Object.values(messages)
      .map(recordOf)
      .filter(({ role, model, content }) => role === 'assistant' && textOf(model) && content)
      .map(({ model, content, timestamp, usage, parentId }) => {
        const { prompt_tokens, completion_tokens } = recordOf(usage);
        const question = recordOf(messages[textOf(parentId)]);
        const at = Math.floor(Number(timestamp));
        return {
          model: textOf(model),
          at: at > 0 && at <= now() ? at : updated_at,
          input: Number(prompt_tokens) || tokensIn(textOf(question.content)),
          output: Number(completion_tokens) || tokensIn(textOf(content)),
        };
      });
    return { id, owner, tags, updated_at, answers };
  }
}
