import type { Cancel, Clock } from '#chat/session/clock.ts';
import { textRhythm, type TextRhythm } from '#chat/session/textRhythm.ts';

const SHORTEST_WAIT = 16;

/** One batch. Its rhythm is measured once, since that reads the whole answer. */
interface Batch {
  text: string;
  rhythm: TextRhythm;
  /** When it may be shown. */
  due: number;
  cancel: Cancel;
}

/**
 * Streamed text between its arrival and its place in the conversation: the first piece of an answer
 * shows at once, later ones in batches.
 */
export class PendingText {
  #batches = new Map<string, Batch>();
  #shownAt = new Map<string, number>();
  #clock: Clock;
  #show: (answerId: string, text: string, reasoning: boolean) => void;

  /** `show` gets the text of a batch, and whether its answer was still reasoning. */
  constructor(clock: Clock, show: (answerId: string, text: string, reasoning: boolean) => void) {
    this.#clock = clock;
    this.#show = show;
  }

  get any(): boolean {
    return this.#batches.size > 0;
  }

  /** `shown` is the answer's text as it stands in the conversation. */
  add(answerId: string, piece: string, shown: string) {
    const batch = this.#batches.get(answerId) ?? this.#begin(answerId, shown + piece);
    batch.text += piece;
    if (batch.due <= this.#clock.now() || batch.text.length >= batch.rhythm.threshold)
      this.flush(answerId);
  }

  #begin(answerId: string, text: string): Batch {
    const rhythm = textRhythm(text);
    const now = this.#clock.now();
    const due = (this.#shownAt.get(answerId) ?? -Infinity) + rhythm.interval;
    const wait = Math.min(Math.max(due - now, SHORTEST_WAIT), rhythm.interval);
    const cancel = this.#clock.after(wait, () => this.flush(answerId));
    const batch = { text: '', rhythm, due, cancel };
    this.#batches.set(answerId, batch);
    return batch;
  }

  flush(answerId: string) {
    const batch = this.#batches.get(answerId);
    if (!batch) return;
    this.drop(answerId);
    this.#shownAt.set(answerId, this.#clock.now());
    this.#show(answerId, batch.text, batch.rhythm.reasoning);
  }

  flushAll() {
    for (const answerId of this.#batches.keys()) this.flush(answerId);
  }

  drop(answerId: string) {
    this.#batches.get(answerId)?.cancel();
    this.#batches.delete(answerId);
  }
}
