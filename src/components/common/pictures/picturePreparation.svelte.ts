import { isImageFile } from '#base/files.ts';
import type { SizeLimits } from '#components/common/pictures/imageSizeLimits.ts';
import { pictureFile, readPicture } from '#components/common/pictures/pictureFiles.ts';

interface Editing {
  dataUrl: string;
  fileName: string;
  /** The edited picture, or nothing when the person has left it as it is. */
  answer: (edited?: Blob) => void;
}

/** Gets picked files ready one after the other, each picture through the editor. */
export class PicturePreparation {
  #limits: () => SizeLimits;
  #last: Promise<unknown> = Promise.resolve();
  #closed = false;

  /** The picture that is in the editor. */
  editing = $state.raw<Editing>();

  constructor(limits: () => SizeLimits) {
    this.#limits = limits;
  }

  prepare(picked: File): Promise<{ file: File; edited: boolean }> {
    const run = this.#last.then(() => this.#prepare(picked));
    this.#last = run.catch(() => {});
    return run;
  }

  /** The page is going: who still waits gets the picture as it is. */
  close() {
    this.#closed = true;
    this.editing?.answer();
  }

  async #prepare(picked: File) {
    if (!isImageFile(picked)) return { file: picked, edited: false };
    const dataUrl = await readPicture(picked, this.#limits());
    const edited = await this.#edit(dataUrl, picked.name);
    const bytes = edited ?? (await (await fetch(dataUrl)).blob());
    return { file: pictureFile(bytes, picked), edited: edited !== undefined };
  }

  #edit(dataUrl: string, fileName: string) {
    return new Promise<Blob | undefined>((resolve) => {
      if (this.#closed) return resolve(undefined);
      const answer = (edited?: Blob) => {
        this.editing = undefined;
        resolve(edited);
      };
      this.editing = { dataUrl, fileName, answer };
    });
  }
}
