import { latest } from '#base/latest.ts';

/**
 * One answer of the service: not there yet, failed, or here. Only the newest question counts, and
 * what was there stays when it can't be read again. `Answered.svelte` shows it.
 */
export class Answer<Value> {
  #value = $state.raw<Value>();
  /** The newest question is on its way. */
  loading = $state(false);
  /** Why the newest question has no answer. `load` asks again: let the person do that. */
  failure = $state.raw<unknown>();

  readonly #ask: () => Promise<Value>;
  readonly #newest = latest(async () => ({ value: await this.#ask() }));

  constructor(ask: () => Promise<Value>) {
    this.#ask = ask;
  }

  /** Unset until it is there. */
  get value(): Value | undefined {
    return this.#value;
  }
  /** What somebody has changed here is newer than an answer still on its way. */
  set value(value: Value | undefined) {
    this.#newest.cancel();
    this.loading = false;
    this.failure = undefined;
    this.#value = value;
  }

  /**
   * Asks, or asks again. Never rejects: it tells whether an answer came, and what went wrong stands
   * in `failure`. An overtaken question leaves the word to its successor.
   */
  async load(): Promise<boolean> {
    this.loading = true;
    this.failure = undefined;
    try {
      const answer = await this.#newest();
      if (!answer) return false;
      this.#value = answer.value;
    } catch (failure) {
      this.failure = failure ?? 'Request failed';
    }
    this.loading = false;
    return !this.failure;
  }

  /**
   * Asks again for somebody who hasn't: what is here stays, and a failure says nothing. Answers whether something newer
   * has come.
   */
  async renew(): Promise<boolean> {
    const { value, loading, failure } = this;
    if (value === undefined || loading || failure) return false;
    if (await this.load()) return true;
    if (this.failure) this.value = value;
    return false;
  }

  /** Asks about something else: what is known of the last thing goes at once. */
  async reset(): Promise<boolean> {
    this.clear();
    return this.load();
  }

  /** Forgets everything and asks for nothing. */
  clear() {
    this.value = undefined;
  }
}
