import type { WrongbookItem } from '#api/wrongbook.ts';
import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { sessionStore } from '#base/browserStorage.ts';
import { parseJson } from '#base/records.ts';
import { buildItemEditForm, emptyItemForm, type ItemForm } from '#wrongbook/record/itemForm.ts';

type Stored = Pick<WrongbookItem, 'id' | 'data' | 'meta'>;
interface Kept {
  item?: Stored;
  form: ItemForm;
  pasted: string;
}

/**
 * A mistake that somebody writes or corrects. The words are kept like the drafts of chats: they outlive Back
 * and a reload, and wait for their person when the session ends.
 */
export class MistakeDraft {
  /** As it was when the correction began; a new mistake is nothing yet. */
  readonly item: Stored | undefined;
  form = $state(emptyItemForm());
  /** What a model is to fill the form from. */
  pasted = $state('');
  /** Saved or given up: there is nothing to keep any more. */
  isOver = $state(false);

  readonly #key: string;
  readonly #untouched: string;

  /** `place` is the mistake's id, or that of the wrongbook which gets a new one. */
  constructor(place: string, item?: Stored) {
    this.#key = `${STORAGE_KEYS.draft}-mistake-${place}`;
    const kept = parseJson(sessionStore.read(this.#key), null) as Kept | null;
    this.item = kept?.item ?? item;
    const untouched = this.item ? buildItemEditForm(this.item) : emptyItemForm();
    this.#untouched = JSON.stringify([untouched, '']);
    this.form = { ...untouched, ...kept?.form };
    this.pasted = kept?.pasted ?? '';
  }

  get isChanged() {
    return JSON.stringify([this.form, this.pasted]) !== this.#untouched;
  }

  keep() {
    if (this.isOver) return;
    const { item, form, pasted } = this;
    if (this.isChanged) sessionStore.write(this.#key, JSON.stringify({ item, form, pasted }));
    else sessionStore.remove(this.#key);
  }

  end() {
    this.isOver = true;
    sessionStore.remove(this.#key);
  }
}
