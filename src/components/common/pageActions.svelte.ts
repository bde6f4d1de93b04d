import { tick } from 'svelte';
import { SvelteSet } from 'svelte/reactivity';
import { toErrorMessage } from '#api/errorText.ts';
import { isGone } from '#api/failure.ts';
import { textKey } from '#base/textKey.ts';

/**
 * What is done on a page and how it went. One line tells it, an error or a message, until the next action is done;
 * `OperationBanner.svelte` shows it. While an action runs, a second one of its name does nothing.
 */
export class PageActions {
  error = $state('');
  message = $state('');
  /** Called when somebody else has deleted what an action was about, so that the page can read it again. */
  onGone: () => unknown = () => {};
  readonly #running = new SvelteSet<string>();

  isRunning = (name: string) => this.#running.has(name);
  get busy() {
    return this.#running.size > 0;
  }

  clear() {
    this.error = this.message = '';
  }

  fail(failure: unknown, fallback = textKey('Operation failed. Please try again later.')) {
    this.message = '';
    this.error = toErrorMessage(failure, fallback);
  }

  /** Tells the message that the action answers with, or why it failed. Answers whether it succeeded. */
  async run(name: string, action: () => Promise<string | void>, fallback?: string) {
    if (this.isRunning(name)) return false;
    this.#running.add(name);
    // The message that an error has hidden is an old one.
    if (this.error) this.clear();
    const before = this.message;
    try {
      const message = await action();
      // Taken away any earlier, the line would move the page under the next press. One without a word of its own
      // leaves what another has told meanwhile.
      if (message || this.message === before) this.message = '';
      if (message) {
        // As a new line it is noticed again, also by those who are far from it.
        await tick();
        this.message = message;
      }
      return true;
    } catch (failure) {
      this.fail(failure, fallback);
      if (isGone(failure)) void this.onGone();
      return false;
    } finally {
      this.#running.delete(name);
    }
  }
}
