import {
  type ReviewQueueEntry,
  type ReviewRating,
  type ReviewState,
  reviewWrongbookItem,
} from '#api/learning/wrongbookReview.ts';
import { isGone } from '#api/failure.ts';
import { textKeys } from '#base/textKey.ts';

/** In the order of their keys, 1 to 4. */
export const RATINGS = textKeys({ again: 'Again', hard: 'Hard', good: 'Good', easy: 'Easy' });
export type CardRating = keyof typeof RATINGS & ReviewRating;
export const RATING_KEYS = Object.keys(RATINGS) as CardRating[];

/** The cards of one review. What was not known comes back at the end, of those that are due first. */
export class FlashcardSession {
  queue = $state.raw<ReviewQueueEntry[]>([]);
  position = $state(0);
  isRevealed = $state(false);
  isSubmitting = $state(false);
  tally = $state<Record<CardRating, number>>({ again: 0, hard: 0, good: 0, easy: 0 });
  /** When the card rated last comes up again, in Unix seconds. */
  nextStop = $state<number>();
  previous = $state<CardRating>();

  #due = $state(0);
  #goesOn = $state(false);

  readonly entry = $derived(this.queue.at(this.position));
  readonly total = $derived(Object.values(this.tally).reduce((sum, count) => sum + count, 0));

  /** All that was due is rated, and there is more: the person may stop here. */
  readonly isDueDone = $derived(!this.#goesOn && this.#due > 0 && this.position === this.#due);

  /** How many cards there are until the person may stop. */
  readonly length = $derived(this.#due > 0 && !this.#goesOn ? this.#due : this.queue.length);

  readonly #wrongbookId: string;

  /** The first cards are `due`, the others come up later. */
  constructor(wrongbookId: string, entries: ReviewQueueEntry[], due = entries.length) {
    this.#wrongbookId = wrongbookId;
    this.queue = entries;
    this.#due = due < entries.length ? due : 0;
  }

  goOn() {
    this.#goesOn = true;
  }

  reveal() {
    if (this.entry && !this.isSubmitting) this.isRevealed = true;
  }

  /** Answers how the card stands now. When it fails, it stays to be rated again; one that was deleted meanwhile goes. */
  async rate(rating: CardRating): Promise<ReviewState | undefined> {
    const { entry } = this;
    if (!entry || !this.isRevealed || this.isSubmitting) return undefined;
    this.isSubmitting = true;
    try {
      const state = await reviewWrongbookItem(this.#wrongbookId, entry.item.id, rating);
      this.tally[rating] += 1;
      this.previous = rating;
      if (rating === 'again') {
        this.queue = this.queue.toSpliced(this.length, 0, entry);
        if (this.#due > 0 && !this.#goesOn) this.#due += 1;
      }
      if (state.due_at) this.nextStop = state.due_at;
      this.#turnNext();
      return state;
    } catch (failure) {
      if (isGone(failure)) this.#turnNext();
      throw failure;
    } finally {
      this.isSubmitting = false;
    }
  }

  #turnNext() {
    this.position += 1;
    this.isRevealed = false;
  }
}
