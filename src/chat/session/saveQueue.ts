import { Failure } from '#api/failure.ts';
import type { Cancel, Clock } from '#chat/session/clock.ts';

/** Seconds until a failed save is tried again, and again after the last of them until it works. */
const RETRY_AFTER = [2, 5, 15, 30, 60];

/** A save that the service refuses for what it holds is of no use before the next change. */
export const mayWorkLater = (failure: unknown): boolean =>
  !(failure instanceof Failure) ||
  failure.status < 400 ||
  failure.status >= 500 ||
  [401, 408, 409, 425, 429].includes(failure.status);

/**
 * One save at a time for one chat, the newest state last: saves asked for while one is on its way
 * become a single one after it. What failed is tried again.
 */
export class SaveQueue {
  #clock: Clock;
  #save: () => Promise<void>;
  #onIdle: () => void;
  #running: Promise<void> | undefined;
  #next: Promise<void> | undefined;
  #retry: Cancel | undefined;
  #retries = 0;
  /** The person knows that the chat is not saved; forgotten once it is. */
  told = false;

  /** A newer state will be written after the one on its way. */
  get waiting(): boolean {
    return Boolean(this.#next);
  }

  /** `save` writes the state as it is when it is called. */
  constructor(clock: Clock, save: () => Promise<void>, onIdle = () => {}) {
    this.#clock = clock;
    this.#save = save;
    this.#onIdle = onIdle;
  }

  /** Something is still on its way to the service, or waits to be tried again. */
  get busy(): boolean {
    return Boolean(this.#running || this.#retry);
  }

  /** Done when the state at the time of this call is stored; fails with the reason of that save. */
  save(write = this.#save): Promise<void> {
    this.#retries = 0;
    if (!this.#running && !this.#next) return this.#run(write);
    this.#next ??= this.#afterThis(write);
    return this.#next;
  }

  async #afterThis(write: () => Promise<void>) {
    await this.#running?.catch(() => {});
    this.#next = undefined;
    return this.#run(write);
  }

  #run(write: () => Promise<void>): Promise<void> {
    this.#retry?.();
    this.#retry = undefined;
    this.#running = this.#attempt(write);
    return this.#running;
  }

  async #attempt(write: () => Promise<void>) {
    try {
      await write();
      this.told = false;
    } catch (failure) {
      const seconds = RETRY_AFTER[this.#retries++] ?? RETRY_AFTER.at(-1)!;
      if (mayWorkLater(failure) && !this.#next)
        this.#retry = this.#clock.after(seconds * 1000, this.tryAgain);
      throw failure;
    } finally {
      this.#running = undefined;
      if (!this.#next) this.#onIdle();
    }
  }

  /** Does at once what was to be tried again later. */
  tryAgain = () => {
    if (!this.#retry || this.#running) return;
    this.#run(this.#save).catch(() => {});
  };

  /** The saves on their way have ended, however that was. */
  async settled() {
    await (this.#next ?? this.#running)?.catch(() => {});
  }
}
