/*
 * Recognises pictures, corrects, converts and shrinks them, and reads files as text, bytes or data
 * URLs. A declared picture type counts first; the ending of the name decides only where there is
 * none. `fittingSize` does the arithmetic without a browser, and `downscaleDataUrl` applies it to
 * a canvas. What can't be read reaches the caller as a rejected promise.
 */
import { loadOnce } from '#base/loadOnce.ts';

type FileLike = { type?: string; name?: string };

const IMAGE_TYPES = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['webp', 'image/webp'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['avif', 'image/avif'],
  ['heic', 'image/heic'],
  ['heif', 'image/heic'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
]);

const declaredType = (file: FileLike) => (file.type ?? '').toLowerCase();
/**
 * The ending counts in lower case, so `IMG_1.HEIF` is image/heic. A name without a dot, such as
 * `png`, or with an unknown ending gives an empty text.
 */
const typeByName = ({ name = '' }: FileLike) =>
  IMAGE_TYPES.get(/\.(\w+)$/.exec(name)?.[1].toLowerCase() ?? '') ?? '';

export function isImageFile(file?: FileLike | null): boolean {
  if (!file) return false;
  return declaredType(file).startsWith('image/') || typeByName(file) !== '';
}

export function imageMimeType(file: FileLike): string {
  const type = declaredType(file);
  return type.startsWith('image/') ? type : typeByName(file);
}

/** Some pickers hand pictures over without their type; the data URL then gets it from the name. */
export function fixImageDataUrlType(dataUrl: string, file: FileLike): string {
  if (!isImageFile(file) || dataUrl.startsWith('data:image/')) return dataUrl;
  const type = imageMimeType(file);
  // Only the head of a base64 URL is exchanged; one in another form stays as it is. The
  // replacement is a function, so that a `$` in the type would have no special meaning.
  return type ? dataUrl.replace(/^data:[^,]*?;base64,/, () => `data:${type};base64,`) : dataUrl;
}

function loadImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('Unable to read image'));
    // Loading starts here, after both handlers are in place.
    image.src = url;
  });
}

/** The size that fits inside the bounds and keeps the proportions, or null when it fits already. */
export function fittingSize(
  width: number,
  height: number,
  maxWidth?: number | null,
  maxHeight?: number | null,
): { width: number; height: number } | null {
  // A bound of 0, null or undefined is no bound.
  const tooWide = Boolean(maxWidth && width > maxWidth);
  const tooHigh = Boolean(maxHeight && height > maxHeight);
  if (!tooWide && !tooHigh) return null;
  // The bound that is reached first decides: 4000 / 3000 is less than 1600 / 1000, so within 1600
  // × 1000 the height does. If this is false, `maxHeight` is set, because a width alone would have
  // made it true; the assertions below rely on that.
  const byWidth = maxWidth && (!maxHeight || width / height > maxWidth / maxHeight);
  return byWidth
    ? { width: maxWidth, height: Math.round((maxWidth * height) / width) }
    : { width: Math.round((maxHeight! * width) / height), height: maxHeight! };
}

/** Scales a picture down to the bounds; one that fits, or has no bounds, comes back unchanged. */
export async function downscaleDataUrl(
  dataUrl: string,
  maxWidth?: number | null,
  maxHeight?: number | null,
): Promise<string> {
  const image = await loadImage(dataUrl);
  const size = fittingSize(image.width, image.height, maxWidth, maxHeight);
  if (!size) return dataUrl;
  // The size has to be set before drawing, since changing it empties a canvas.
  const canvas = Object.assign(document.createElement('canvas'), size);
  canvas.getContext('2d')!.drawImage(image, 0, 0, size.width, size.height);
  // Asks for the type that the picture had. Where the browser can't write that type, the result is
  // a PNG, so its type may differ from the source.
  return canvas.toDataURL(/^data:([^;,]+)/.exec(dataUrl)?.[1]);
}

/**
 * A dynamic import keeps the converter out of the code that this module brings along at once.
 */
const heicConverter = loadOnce(() => import('heic-to/csp'));

/** HEIC and HEIF become JPEG; a picture that the browser reads already comes back unchanged. */
export async function convertHeicToJpeg(blob: Blob): Promise<Blob> {
  const { heicTo, isHeic } = await heicConverter();
  // `File` demands a name; this one has no ending that could say anything about the type.
  if (!(await isHeic(new File([blob], 'picture', { type: blob.type })))) return blob;
  return heicTo({ blob, type: 'image/jpeg', quality: 0.92 });
}

export const readFileText = (file: Blob): Promise<string> => file.text();

export const readFileBuffer = (file: Blob): Promise<ArrayBuffer> => file.arrayBuffer();

export function readFileDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('Unable to read file'));
    // An aborted reading fires neither `load` nor `error`: without this the promise would stay
    // open for good.
    reader.onabort = () => reject(new DOMException('File read aborted', 'AbortError'));
    reader.readAsDataURL(file);
  });
}

export function blobAsFile(blob: Blob, name: string): File {
  return new File([blob], name, { type: blob.type });
}
