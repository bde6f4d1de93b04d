import { get } from 'svelte/store';
import {
  convertHeicToJpeg,
  downscaleDataUrl,
  fixImageDataUrlType,
  imageMimeType,
  readFileDataUrl,
} from '#base/files.ts';
import type { SizeLimits } from '#components/common/pictures/imageSizeLimits.ts';
import { i18n } from '#locales/i18n.ts';

const HEIC = /^image\/hei[cf]$/;

/** A picked picture as every browser can show it, scaled down to the limits. Of several, the text names it. */
export async function readPicture(picked: File, limits: SizeLimits = {}): Promise<string> {
  try {
    return await read(picked, limits);
  } catch (failure) {
    // The code for it did not arrive: the picture may be fine.
    if (failure instanceof TypeError) throw failure;
    const { name } = picked;
    throw get(i18n).t('The image "{{name}}" cannot be read. Choose another one.', { name });
  }
}

async function read(picked: File, { width, height }: SizeLimits) {
  const isHeic = HEIC.test(imageMimeType(picked));
  const bytes = isHeic ? await convertHeicToJpeg(picked) : picked;
  const dataUrl = await readFileDataUrl(bytes);
  // Also tells whether it can be shown at all.
  return downscaleDataUrl(fixImageDataUrlType(dataUrl, picked), width, height);
}

/** The same for a file that is uploaded without being looked at. */
export async function plainPicture(picked: File, limits: SizeLimits = {}): Promise<File> {
  const dataUrl = await readPicture(picked, limits);
  return pictureFile(await (await fetch(dataUrl)).blob(), picked);
}

const ENDINGS: Record<string, string> = { 'image/png': '.png', 'image/webp': '.webp' };

/** The prepared bytes as a file under the picked name, whose ending follows the new type. */
export function pictureFile(bytes: Blob, picked: File): File {
  const type = bytes.type || (HEIC.test(picked.type) ? 'image/jpeg' : picked.type);
  const ending = ENDINGS[type] ?? '.jpg';
  const name =
    type && !HEIC.test(type)
      ? picked.name.replace(/\.(heic|heif|jpe?g|png|webp)$/i, ending)
      : picked.name;
  return new File([bytes], name, { type });
}
