/*
 * Completes one question with the answers a person types and files it as a mistake. `add` parses
 * the stored data into a form, lays the typed answers over it and sends the result.
 */
import { get } from 'svelte/store';
import { createWrongbookItem } from '#api/wrongbook.ts';
import type { UnknownRecord } from '#base/records.ts';
import { i18n } from '#locales/i18n.ts';
import {
  buildItemDataFromForm,
  buildItemFormFromParsed,
  emptyItemForm,
  formLabels,
  WRONGBOOK_ITEM_SCHEMA,
} from '#wrongbook/record/itemForm.ts';

/** A question that was read somewhere without its right answer. With it, it becomes a mistake. */
export class UnansweredQuestion {
  readonly data: UnknownRecord;
  studentAnswer = $state('');
  answer = $state('');
  isSaving = $state(false);
  isAdded = $state(false);
  readonly #wrongbookId: string;

  constructor(wrongbookId: string, data: UnknownRecord) {
    this.#wrongbookId = wrongbookId;
    this.data = data;
    this.studentAnswer = buildItemFormFromParsed(data)?.studentAnswer ?? '';
  }

  async add() {
    // `isSaving` is set before the first await, so a second press returns here. An answer of
    // spaces alone is refused too.
    if (this.isSaving || this.isAdded || !this.answer.trim()) return;
    this.isSaving = true;
    const { studentAnswer, answer } = this;
    const read = buildItemFormFromParsed(this.data) ?? emptyItemForm();
    // The typed answers come last and so replace those that were read.
    const form = { ...read, studentAnswer, answer };
    try {
      await createWrongbookItem(this.#wrongbookId, {
        schema: WRONGBOOK_ITEM_SCHEMA,
        data: buildItemDataFromForm(form, undefined, formLabels(get(i18n))),
        meta: { source: 'file' },
      });
      // Reached only on success. A failure goes on to the caller, and `isSaving` is released for
      // another try.
      this.isAdded = true;
    } finally {
      this.isSaving = false;
    }
  }
}
