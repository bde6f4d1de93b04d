import { uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { textKey } from '#base/textKey.ts';
import { plainPicture } from '#components/common/pictures/pictureFiles.ts';

export interface UploadedPicture {
  /** Shows the picture as long as the page is loaded. */
  url: string;
  id: string;
}

/**
 * The pictures that are on their way to the moment being written. They go on while the person chooses
 * who may see it; what arrives meanwhile joins the draft when its page is there again.
 */
class MomentUploads {
  isRunning = $state(false);
  failure = $state.raw<unknown>();
  #arrived: UploadedPicture[] = [];
  #take: ((picture: UploadedPicture) => void) | undefined;
  /** Rises when the draft is given up or published: what comes later belongs to nothing. */
  #draft = 0;

  /** The page that shows the draft takes the pictures, until it calls what it got. */
  deliverTo = (take: (picture: UploadedPicture) => void) => {
    this.#take = take;
    for (const picture of this.#arrived.splice(0)) take(picture);
    return () => (this.#take = undefined);
  };

  /** One after the other. Gives true when all are there; one that fails keeps no other back. */
  upload = async (files: File[]): Promise<boolean> => {
    const draft = this.#draft;
    const isWanted = () => draft === this.#draft;
    this.isRunning = true;
    this.failure = undefined;
    for (const file of files) {
      const picture = await send(file).catch((failure) => {
        if (isWanted()) this.failure ??= failure;
      });
      if (!isWanted()) {
        if (picture) URL.revokeObjectURL(picture.url);
        return false;
      }
      if (!picture) continue;
      if (this.#take) this.#take(picture);
      else this.#arrived.push(picture);
    }
    this.isRunning = false;
    return this.failure === undefined;
  };

  forget = () => {
    this.#draft += 1;
    this.isRunning = false;
    this.failure = undefined;
    releasePictures(this.#arrived.splice(0).map(({ url }) => url));
  };
}

async function send(file: File): Promise<UploadedPicture> {
  const picture = await plainPicture(file);
  const { id } = await uploadFile(readSessionToken(), picture, { kind: 'moment_image' }, false);
  if (!id) throw new Error(textKey('Moments - Image upload failed'));
  return { id, url: URL.createObjectURL(picture) };
}

export function releasePictures(urls: string[]) {
  for (const url of urls) if (url.startsWith('blob:')) URL.revokeObjectURL(url);
}

export const momentUploads = new MomentUploads();
onSessionEnd(momentUploads.forget);
