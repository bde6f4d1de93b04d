import { toErrorMessage } from '#api/errorText.ts';
import { latest } from '#base/latest.ts';

type Outcome<Value> = { value: Value } | { failure: unknown };

/** What the service said last when it was asked, and how it stands with the newest question. */
export class Answer<Value> {
  value = $state.raw<Value>();
  loading = $state(false);
  error = $state('');
  readonly #fallback: string;

  constructor(fallback: string) {
    this.#fallback = fallback;
  }

  readonly #ask = latest(async (question: () => Promise<Value>): Promise<Outcome<Value>> => {
    try {
      return { value: await question() };
    } catch (failure) {
      return { failure };
    }
  });

  /** Answers whether it went well; an overtaken question leaves the word to its successor. */
  async load(question: () => Promise<Value>): Promise<boolean> {
    this.loading = true;
    this.error = '';
    const outcome = await this.#ask(question);
    if (!outcome) return false;
    this.loading = false;
    if ('failure' in outcome) this.error = toErrorMessage(outcome.failure, this.#fallback);
    else this.value = outcome.value;
    return 'value' in outcome;
  }

  clear() {
    this.#ask.cancel();
    this.loading = false;
    this.error = '';
    this.value = undefined;
  }
}
