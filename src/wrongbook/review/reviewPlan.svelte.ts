import { get } from 'svelte/store';
import {
  addWrongbookItemsToReviewPlan,
  generateWrongbookItemVariants,
  getWrongbookReviewQueue,
  listWrongbookItemVariants,
  type ReviewQueueEntry,
  type ReviewRating,
  type ReviewState,
  reviewWrongbookItem,
  type WrongbookVariant,
} from '#api/learning/wrongbookReview.ts';
import { Answer } from '#base/answer.svelte.ts';
import { inPlace } from '#base/inPlace.ts';
import { textKey } from '#base/textKey.ts';
import type { PageActions } from '#components/common/pageActions.svelte.ts';
import { i18n } from '#locales/i18n.ts';
import type { ReviewStates } from '#wrongbook/record/review.ts';

/** The variants that are asked for at once. */
export const VARIANT_COUNT = 3;

const idOf = ({ item }: ReviewQueueEntry) => item.id;

/** Which mistakes of a wrongbook come up for review, as the service plans them. */
export class ReviewPlan {
  readonly answer = new Answer(() =>
    getWrongbookReviewQueue(this.#wrongbookId, { limit: this.#limit }),
  );
  #limit = 30;
  readonly queue = $derived(this.answer.value?.items ?? []);
  readonly dueCount = $derived(this.answer.value?.due_count ?? 0);
  /** The queue as it stood when a mistake was rated in it. */
  #held = $state.raw<ReviewQueueEntry[]>([]);
  /** What the plan shows: whatever was rated there stays in its place, until the plan is opened or read again. */
  readonly rows = $derived.by(() => {
    const queued = new Set(this.queue.map(idOf));
    const rated = this.#held.filter((entry) => !queued.has(idOf(entry)));
    return inPlace([...this.queue, ...rated], this.#held, idOf);
  });
  /** What became of single mistakes since all of them were read: not every one of them is in the queue. */
  told = $state.raw<ReviewStates>({});
  readonly states = $derived<ReviewStates>({
    ...Object.fromEntries(this.queue.map(({ item, state }) => [item.id, state])),
    ...this.told,
  });
  /** The cards of an open session. */
  cards = $state.raw<ReviewQueueEntry[]>();
  /** The mistake whose variants are shown. */
  openItem = $state('');
  variants = $state.raw<Record<string, WrongbookVariant[]>>({});

  readonly #wrongbookId: string;
  readonly #actions: PageActions;

  constructor(wrongbookId: string, actions: PageActions) {
    this.#wrongbookId = wrongbookId;
    this.#actions = actions;
  }

  /** How many mistakes there are decides how much is asked for. */
  async load(itemCount: number) {
    this.#limit = Math.min(100, Math.max(30, itemCount));
    if (await this.answer.load()) this.#leaveToQueue();
  }

  tell(...states: ReviewState[]) {
    const told = states.map((state) => [state.item_id, state]);
    this.told = { ...this.told, ...Object.fromEntries(told) };
  }

  /** Read anew, the queue knows better. */
  #leaveToQueue() {
    const queued = new Set(this.queue.map(({ item }) => item.id));
    this.told = Object.fromEntries(Object.entries(this.told).filter(([id]) => !queued.has(id)));
  }

  /** Each mistake stands where the queue has it. */
  putInOrder = () => void (this.#held = []);

  /** After a night other cards are due, and another window may have corrected some. Nobody has asked for it. */
  async renew() {
    if (await this.answer.renew()) this.#leaveToQueue();
  }

  isRating = (itemId: string) => this.#actions.isRunning(`rate ${itemId}`);

  rate(itemId: string, rating: ReviewRating) {
    return this.#actions.run(
      `rate ${itemId}`,
      async () => {
        this.tell(await reviewWrongbookItem(this.#wrongbookId, itemId, rating));
        this.#held = this.rows;
        await this.load(this.queue.length);
        return textKey('Review status updated');
      },
      textKey('Failed to update review status'),
    );
  }

  add(itemIds: string[], itemCount: number) {
    if (!itemIds.length) {
      return this.#actions.fail(textKey('Select mistakes before adding them to the review plan'));
    }
    return this.#actions.run(
      'plan',
      async () => {
        const { states = [], added_count } = await addWrongbookItemsToReviewPlan(
          this.#wrongbookId,
          itemIds,
        );
        const count = added_count ?? itemIds.length;
        this.tell(...states);
        await this.load(itemCount);
        return get(i18n).t('Added {{count}} items to the review plan', { count });
      },
      textKey('Failed to add review plan'),
    );
  }

  /** Shows one mistake's variants at a time; what is known of them is not asked for again. */
  async toggleVariants(itemId: string) {
    this.openItem = this.openItem === itemId ? '' : itemId;
    if (!this.openItem || this.variants[itemId]) return;
    try {
      const { items = [] } = await listWrongbookItemVariants(this.#wrongbookId, itemId);
      this.variants = { [itemId]: items, ...this.variants };
    } catch (failure) {
      if (this.openItem === itemId) this.openItem = '';
      this.#actions.fail(failure, textKey('Failed to load'));
    }
  }

  generate(itemId: string, modelId: string) {
    return this.#actions.run(
      'variants',
      async () => {
        const made = await generateWrongbookItemVariants(this.#wrongbookId, itemId, {
          modelId,
          count: VARIANT_COUNT,
        });
        const { items = [], count = items.length } = made;
        this.variants = { ...this.variants, [itemId]: items };
        this.openItem = itemId;
        return get(i18n).t('Generated {{count}} variant questions', { count });
      },
      textKey('Failed to generate variants'),
    );
  }
}
