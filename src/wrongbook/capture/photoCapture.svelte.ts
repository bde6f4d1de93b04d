import { Failure } from '#api/failure.ts';
import { uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import {
  extractWrongbookFromImage,
  getOrCreateDefaultWrongbook,
  type Wrongbook,
} from '#api/wrongbook.ts';
import { textKey } from '#base/textKey.ts';

/** How many mistakes a picture may hold. */
const MOST = 10;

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
  isDone = $state(false);
  error = $state('');
  /** The picture that failed and those behind it, to be read again, perhaps by another model. */
  unread = $state.raw<File[]>([]);
  /** The ids of pictures that are in the wrongbook: read again, they are there once. */
  #stored = new WeakMap<File, string>();

  async findWrongbook() {
    this.wrongbook ??= await getOrCreateDefaultWrongbook();
    if (!this.wrongbook) throw textKey('No available wrongbook found');
    return this.wrongbook.id;
  }

  /** What was found before a failure stays in the wrongbook; the rest waits. */
  async read(files: File[], modelId: string) {
    const pictures = files.filter(({ type }) => type.startsWith('image/'));
    if (!pictures.length) {
      this.error = textKey('Please choose image files');
      return;
    }
    this.error = '';
    this.isDone = false;
    this.added = this.skipped = 0;
    this.unread = pictures;
    this.total = pictures.length;
    this.isBusy = true;
    try {
      const wrongbookId = await this.findWrongbook();
      for (const [place, picture] of pictures.entries()) {
        this.index = place + 1;
        this.#show(picture);
        await this.#readOne(picture, wrongbookId, modelId);
        this.unread = pictures.slice(place + 1);
      }
      this.isDone = true;
    } catch (failure) {
      console.warn('A picture was not recognised', failure);
      // A refusal says what helps, where another photo wouldn't.
      const isRefused = failure instanceof Failure && failure.status === 422;
      this.error = isRefused
        ? failure.message
        : textKey('Failed to recognize the image. Please retake and try again.');
    }
    this.label = '';
    this.isBusy = false;
    this.release();
  }

  async #readOne(picture: File, wrongbookId: string, modelId: string) {
    this.label = textKey('Uploading image {{index}}/{{total}}…');
    const fileId = this.#stored.get(picture) ?? (await this.#upload(picture, wrongbookId));
    this.#stored.set(picture, fileId);
    this.label = textKey('Recognizing image {{index}}/{{total}}…');
    const { items, count, duplicate_count } = await extractWrongbookFromImage(wrongbookId, fileId, {
      modelId,
      count: MOST,
    });
    this.added += items?.length ?? count ?? 0;
    this.skipped += duplicate_count ?? 0;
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
