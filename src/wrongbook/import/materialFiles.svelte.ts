/*
 * Uploads files to a wrongbook, has the chosen one read for mistakes, and takes files out again.
 * `selected` holds just an id, which `file` looks up in `detail.files`, so a file that leaves the
 * list is no longer chosen for reading. Uploading and reading run through `detail.actions` with a
 * text for failure, while removal reports by toast. Questions read without a right answer become
 * `UnansweredQuestion` objects, which are completed one by one.
 */
import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { type ResourceRecord, uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import {
  extractWrongbookFromImage,
  ingestWrongbookFromFile,
  unbindWrongbookFile,
} from '#api/wrongbook.ts';
import { isImageFile } from '#base/files.ts';
import { asRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';
import { UnansweredQuestion } from '#wrongbook/import/unanswered.svelte.ts';
import { skippedText, withRest } from '#wrongbook/record/duplicates.ts';
import type { WrongbookDetail } from '#wrongbook/wrongbookDetail.svelte.ts';

/**
 * An empty name counts as missing: `{ id: 'f', filename: '', name: 'a.pdf' }` gives 'a.pdf', and
 * the id is the last resort.
 */
export const fileName = ({ id, filename, name }: ResourceRecord) => String(filename || name || id);

/** Pictures are recognised, all else is read. Files without a type are told by their name. */
export const isPicture = (file: ResourceRecord) =>
  isImageFile({ type: String(asRecord(file.meta).content_type ?? ''), name: fileName(file) });

/** The papers and pictures of a wrongbook, and the mistakes in them. */
export class MaterialFiles {
  readonly detail: WrongbookDetail;
  /** The file to read. */
  selected = $state('');
  /** Nothing once it was taken away, maybe in another window. */
  readonly file = $derived.by(() => this.detail.files.find(({ id }) => id === this.selected));
  /** What was read of the last file without right answers. */
  unanswered = $state.raw<UnansweredQuestion[]>([]);
  readonly #onExtracted: () => void;

  constructor(detail: WrongbookDetail, onExtracted: () => void) {
    this.detail = detail;
    this.#onExtracted = onExtracted;
  }

  upload(file: File) {
    const { actions, id } = this.detail;
    return actions.run(
      'upload',
      async () => {
        const metadata = { kind: 'wrongbook', wrongbook_id: id } as const;
        const stored = await uploadFile(readSessionToken(), file, metadata, isImageFile(file));
        // Loading comes before selecting, because `file` stays undefined until `detail.files`
        // holds the new id.
        await this.detail.load();
        if (stored?.id) this.selected = stored.id;
        return textKey('File uploaded and added to this wrongbook');
      },
      textKey('Upload failed. Please try again later.'),
    );
  }

  extract() {
    const { actions, id, selectedModel } = this.detail;
    // Taken once for the whole run, so choosing another file meanwhile does not change which one
    // is read.
    const { file } = this;
    if (!file || !selectedModel) return;
    return actions.run(
      'ingest',
      async () => {
        // Cleared before the request, so questions of the previous file do not stay on screen if
        // this reading fails.
        this.unanswered = [];
        const found = isPicture(file)
          ? await extractWrongbookFromImage(id, file.id, { modelId: selectedModel })
          : await ingestWrongbookFromFile(id, file.id, {
              model_id: selectedModel,
              strict_validation: true,
            });
        await this.detail.load();
        const { count, items, duplicate_count, unanswered = [] } = found;
        this.unanswered = unanswered.map((data) => new UnansweredQuestion(id, data));
        // A count of 0 is kept, since `??` passes over only null and undefined. Without a count,
        // two items give 2, and an answer with neither counts as 1.
        const made = { count: count ?? items?.length ?? 1 };
        // With 0 made and 3 unanswered, this returns before `#onExtracted`. With 0 made and none
        // unanswered it goes on and tells of 0 mistakes and any duplicates.
        if (!made.count && unanswered.length) return textKey('Add the right answers below');
        this.#onExtracted();
        const skipped = skippedText(duplicate_count, get(i18n));
        const told = get(i18n).t('Generated {{count}} mistakes', made) + skipped;
        return withRest(told, found, get(i18n));
      },
      textKey('Failed to generate mistakes. Check whether the file has finished processing.'),
    );
  }

  async unbind(fileId: string) {
    try {
      await unbindWrongbookFile(this.detail.id, fileId);
      // The list changes only after the request succeeded; a failure leaves both list and
      // selection alone.
      this.detail.files = this.detail.files.filter(({ id }) => id !== fileId);
      if (this.selected === fileId) this.selected = '';
      toast.success(get(i18n).t('Removed from this wrongbook'));
    } catch (failure) {
      toast.error(toErrorMessage(failure, textKey('Failed to remove file from wrongbook')));
    }
  }
}
