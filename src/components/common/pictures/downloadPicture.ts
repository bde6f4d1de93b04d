import { fetchProtectedImage } from '#app/imageSources.ts';
import { saveAs, saveImageToPhotos } from '#app/native/files.ts';
import { isNativeShell } from '#app/native/platform.ts';

const ENDINGS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'image/svg+xml': 'svg',
  'image/tiff': 'tif',
  'image/vnd.microsoft.icon': 'ico',
  'image/x-icon': 'ico',
};

/** The file ending of an image type: as a rule its second half. */
export function imageEnding(type: string): string {
  const plain = type.split(';')[0].trim().toLowerCase();
  const half = /\/([^+]*)/.exec(plain)?.[1].replace(/[^a-z0-9.-]/g, '');
  return ENDINGS[plain] ?? (half || 'png');
}

/** The bytes of a picture of this page, the service or anybody else. */
export async function fetchPicture(source: string): Promise<Blob> {
  if (/^(data:image\/|blob:)/i.test(source)) return (await fetch(source)).blob();
  if (!/^(\/|https?:\/\/)/.test(source)) throw new Error('Unknown picture address');
  return fetchProtectedImage(source);
}

/** Saves a picture under a name of plain words: into the phone's photos, else as a file. */
export async function downloadPicture(source: string, title: string) {
  const picture = await fetchPicture(source);
  const name = `${title.toLowerCase().replace(/\s+/g, '_')}.${imageEnding(picture.type)}`;
  const isSaved =
    isNativeShell() &&
    (await saveImageToPhotos(picture, name).then(
      () => true,
      () => false,
    ));
  if (!isSaved) await saveAs(picture, name);
}
