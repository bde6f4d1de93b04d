import { applyCropFilter, type CropFilterKey } from '#components/common/pictures/cropFilters.ts';
import {
  centeredCropRect,
  fitCropRectToRatio,
  ratioOf,
  rotatedSize,
  type AspectRatioKey,
  type CropRect,
  type Rotation,
} from '#components/common/pictures/cropGeometry.ts';
import {
  cut,
  encoded,
  onWhite,
  scaledToFit,
  turned,
  type Drawing,
  type EncodedPicture,
} from '#components/common/pictures/drawing.ts';
import { loadUprightImage } from '#components/common/pictures/uprightImage.ts';

interface Snapshot {
  rect: CropRect;
  rotation: Rotation;
  filter: CropFilterKey;
  aspectRatio: AspectRatioKey;
}

const LONGEST_SHOWN = 2000;
const THUMBNAIL = 56;
const STEPS_KEPT = 20;

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** A picture being cropped, turned and filtered. Only the export touches it at its full size. */
export class CropEditor {
  #upright = $state.raw<Drawing>();
  #state = $state.raw<Snapshot>({
    rect: { x: 0, y: 0, width: 100, height: 100 },
    rotation: 0,
    filter: 'original',
    aspectRatio: 'free',
  });
  #undone = $state.raw<Snapshot[]>([]);
  #done = $state.raw<Snapshot[]>([]);
  /** Rises with every picture and reset. Answers that belong to an earlier one are dropped. */
  #turn = 0;

  loading = $state(true);
  saving = $state(false);

  readonly rect = $derived(this.#state.rect);
  readonly filter = $derived(this.#state.filter);
  readonly aspectRatio = $derived(this.#state.aspectRatio);
  readonly ratio = $derived(ratioOf(this.aspectRatio));
  readonly canUndo = $derived(this.#done.length > 0);
  readonly canRedo = $derived(this.#undone.length > 0);
  /** The size of the whole picture as it is turned now. */
  readonly size = $derived(
    rotatedSize(this.#upright ?? { width: 100, height: 100 }, this.#state.rotation),
  );
  readonly #working = $derived(this.#upright && scaledToFit(this.#upright, LONGEST_SHOWN));
  readonly #rotation = $derived(this.#state.rotation);
  readonly shown = $derived(this.#working && turned(this.#working, this.#rotation));
  readonly thumbnailUrl = $derived(
    this.#working && onWhite(scaledToFit(this.#working, THUMBNAIL)).toDataURL('image/jpeg', 0.6),
  );

  /** Rejects when the picture can't be read, unless another one has taken its place. */
  async load(url: string, aspectRatio: AspectRatioKey) {
    this.reset();
    const turn = this.#turn;
    this.loading = true;
    try {
      const upright = await loadUprightImage(url);
      if (turn !== this.#turn) return;
      this.#upright = upright;
      const rect = centeredCropRect(upright, ratioOf(aspectRatio));
      this.#state = { rect, rotation: 0, filter: 'original', aspectRatio };
    } catch (error) {
      if (turn === this.#turn) throw error;
    } finally {
      if (turn === this.#turn) this.loading = false;
    }
  }

  reset() {
    this.#turn += 1;
    this.#upright = undefined;
    this.#done = [];
    this.#undone = [];
    this.saving = false;
  }

  /** Remembers how things stand, before they change. */
  record() {
    this.#done = [...this.#done, this.#state].slice(-STEPS_KEPT);
    this.#undone = [];
  }

  undo() {
    const previous = this.#done.at(-1);
    if (!previous) return;
    this.#undone = [...this.#undone, this.#state];
    this.#done = this.#done.slice(0, -1);
    this.#state = previous;
  }

  redo() {
    const next = this.#undone.at(-1);
    if (!next) return;
    this.#done = [...this.#done, this.#state];
    this.#undone = this.#undone.slice(0, -1);
    this.#state = next;
  }

  /** Follows a finger; the one who drags records the step. */
  setRect(rect: CropRect) {
    this.#state = { ...this.#state, rect };
  }

  rotate(degrees: 90 | 270) {
    this.record();
    const rotation = ((this.#state.rotation + degrees) % 360) as Rotation;
    this.#state = { ...this.#state, rotation };
    this.setRect(centeredCropRect(this.size, this.ratio));
  }

  chooseRatio(aspectRatio: AspectRatioKey) {
    this.record();
    const rect = fitCropRectToRatio(this.rect, ratioOf(aspectRatio), this.size);
    this.#state = { ...this.#state, aspectRatio, rect };
  }

  chooseFilter(filter: CropFilterKey) {
    this.record();
    this.#state = { ...this.#state, filter };
  }

  /** The finished picture; nothing when the editor was left or reset meanwhile. */
  async export(
    fileName: string,
    maxWidth: number,
    maxHeight: number,
  ): Promise<EncodedPicture | undefined> {
    const upright = this.#upright;
    if (!upright || this.saving) return;
    const turn = this.#turn;
    const { rect, rotation, filter } = this.#state;
    this.saving = true;
    try {
      // Drawing holds the page up; the button says so first.
      await nextFrame();
      if (turn !== this.#turn) return;
      const part = cut(turned(upright, rotation), rect, maxWidth, maxHeight);
      const picture = await encoded(applyCropFilter(part, filter), fileName);
      if (turn === this.#turn) return picture;
    } catch (error) {
      if (turn === this.#turn) throw error;
    } finally {
      if (turn === this.#turn) this.saving = false;
    }
  }
}
