import { Failure } from '#api/failure.ts';
import { uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import {
  extractWrongbookFromImage,
  getOrCreateDefaultWrongbook,
  type Wrongbook,
} from '#api/wrongbook.ts';
import { textKey } from '#base/textKey.ts';
import { UnansweredQuestion } from '#wrongbook/import/unanswered.svelte.ts';

/** How many mistakes of a picture are filed at once. */
const MOST = 10;

/** Refusals that are about this one picture; the next may do better. */
const OWN_FAULTS = [400, 413, 415, 422];

/** Photos that are read one after the other, and the mistakes in them. */
export class PhotoCapture {
  wrongbook = $state.raw<Wrongbook | null>(null);
  isBusy = $state(false);
  /** What happens to the picture at work: a text that takes `index` and `total`. */
  label = $state('');
  index = $state(0);
  total = $state(0);
  /** The address of the picture at work. */
  preview = $state('');
  added = $state(0);
  /** Mistakes that the wrongbook had already. */
  skipped = $state(0);
  /** Mistakes that were one too many for their picture. */
  left = $state(0);
  /** The pictures that gave nothing, by their place, and why. */
  empty = $state.raw<{ index: number; why: string; picture: File }[]>([]);
  unanswered = $state.raw<UnansweredQuestion[]>([]);
  isDone = $state(false);
  error = $state('');
  /** What is worth reading once more: what a failure has held up and what holds more, else what gave nothing. */
  unread = $state.raw<File[]>([]);
  /** The ids of pictures that are in the wrongbook: read again, they are there once. */
  #stored = new WeakMap<File, string>();

  async findWrongbook() {
    this.wrongbook ??= await getOrCreateDefaultWrongbook();
    if (!this.wrongbook) throw textKey('No available wrongbook found');
    return this.wrongbook.id;
  }

  /** A picture without mistakes holds up no other. What was found before a failure stays in the wrongbook; the rest waits. */
  async read(files: File[], modelId: string) {
    const pictures = files.filter(({ type }) => type.startsWith('image/'));
    if (!pictures.length) {
      this.error = textKey('Please choose image files');
      return;
    }
    this.error = '';
    this.isDone = false;
    this.added = this.skipped = this.left = 0;
    this.empty = [];
    this.unanswered = [];
    this.unread = pictures;
    this.total = pictures.length;
    this.isBusy = true;
    const full: File[] = [];
    const emptyOnes = () => this.empty.map(({ picture }) => picture);
    try {
      const wrongbookId = await this.findWrongbook();
      for (const [place, picture] of pictures.entries()) {
        this.index = place + 1;
        this.#show(picture);
        if (await this.#readOne(picture, wrongbookId, modelId)) full.push(picture);
        this.unread = [...pictures.slice(place + 1), ...full, ...emptyOnes()];
      }
      this.unread = full.length ? full : emptyOnes();
      this.isDone = true;
    } catch (failure) {
      console.warn('A picture was not recognised', failure);
      this.error = textKey('Failed to recognize the image. Please retake and try again.');
    }
    this.label = '';
    this.isBusy = false;
    this.release();
  }

  /** Answers whether it holds more than was filed. */
  async #readOne(picture: File, wrongbookId: string, modelId: string) {
    try {
      this.label = textKey('Uploading image {{index}}/{{total}}…');
      const fileId = this.#stored.get(picture) ?? (await this.#upload(picture, wrongbookId));
      this.#stored.set(picture, fileId);
      this.label = textKey('Recognizing image {{index}}/{{total}}…');
      const found = await extractWrongbookFromImage(wrongbookId, fileId, { modelId, count: MOST });
      const { items, count, duplicate_count = 0, left_count = 0, unanswered = [] } = found;
      this.added += items?.length ?? count ?? 0;
      this.skipped += duplicate_count;
      this.left += left_count;
      const questions = unanswered.map((data) => new UnansweredQuestion(wrongbookId, data));
      this.unanswered = [...this.unanswered, ...questions];
      return left_count > 0;
    } catch (failure) {
      if (!(failure instanceof Failure) || !OWN_FAULTS.includes(failure.status)) throw failure;
      this.empty = [...this.empty, { index: this.index, why: failure.message, picture }];
      return false;
    }
  }

  async #upload(picture: File, wrongbookId: string) {
    const metadata = { kind: 'wrongbook', wrongbook_id: wrongbookId } as const;
    const stored = await uploadFile(readSessionToken(), picture, metadata, true);
    if (!stored?.id) throw new Error('The upload has no id');
    return stored.id;
  }

  #show(picture: File) {
    this.release();
    this.preview = URL.createObjectURL(picture);
  }

  release() {
    if (this.preview) URL.revokeObjectURL(this.preview);
    this.preview = '';
  }
}
