import type { Attachment } from 'svelte/attachments';
import { API_ORIGIN, isServedElsewhere } from '#api/origin.ts';
import {
  isMomentImageUrl,
  isProtectedImageUrl,
  loadProtectedImage,
} from '#api/protectedResources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { isNativeShell } from '#app/native/platform.ts';

// An image element can't send the session along. Pictures that need it are fetched here and shown
// from memory: where the page comes from elsewhere, as in the mobile shell, all that the service
// protects, at home, where there is a cookie for the others, only those of moments.

/** Files that the mobile shell carries with it. */
const OWN_ASSETS = /^\/(static|_tarnis|tarnis\/(media|sounds|typefaces))\//;

const MOST_KEPT = 200;

interface KeptImage {
  address: Promise<string>;
  objectUrl?: string;
  dropped?: boolean;
}

/** The one used last stands last. */
const kept = new Map<string, KeptImage>();
let keptFor = '';

function drop(url: string, image: KeptImage) {
  image.dropped = true;
  kept.delete(url);
  if (image.objectUrl) URL.revokeObjectURL(image.objectUrl);
}

export function forgetImages() {
  for (const [url, image] of kept) drop(url, image);
}

onSessionEnd(forgetImages);

/** The address of a picture as the page can load it; a path belongs to the service. */
export function normalizeImageSource(source: string | null | undefined): string {
  const address = source?.trim() ?? '';
  if (!/^\/(?!\/)/.test(address)) return address;
  if (isNativeShell() && OWN_ASSETS.test(address)) return new URL(address, location.href).href;
  return API_ORIGIN + address;
}

/** Whether no picture that the service protects can be shown by its address. */
export const needsToken = () => isNativeShell() || isServedElsewhere;

export function fetchProtectedImage(source: string, token = readSessionToken()): Promise<Blob> {
  return loadProtectedImage(normalizeImageSource(source), token);
}

/** The address to show. Empty when the session ended while the picture was on its way. */
export async function resolveNativeImageSource(source: string | null | undefined): Promise<string> {
  const url = normalizeImageSource(source);
  if (!isProtectedImageUrl(url) || !(needsToken() || isMomentImageUrl(url))) return url;
  const token = readSessionToken();
  if (token !== keptFor) {
    forgetImages();
    keptFor = token;
  }
  if (!token) return url;

  let image = kept.get(url);
  if (image) kept.delete(url);
  else {
    image = { address: Promise.resolve('') };
    image.address = keep(url, token, image);
  }
  kept.set(url, image);
  return image.address;
}

async function keep(url: string, token: string, image: KeptImage) {
  try {
    const blob = await loadProtectedImage(url, token);
    if (image.dropped) return '';
    image.objectUrl = URL.createObjectURL(blob);
    makeRoom(image);
    return image.objectUrl;
  } catch {
    if (image.dropped) return '';
    kept.delete(url);
    return url;
  }
}

function makeRoom(arrived: KeptImage) {
  for (const [url, image] of kept) {
    if (kept.size <= MOST_KEPT) return;
    if (image !== arrived && image.objectUrl) drop(url, image);
  }
}

/** `<img {@attach nativeImageSrc(address)}>`: shows a picture that may need the session. */
export function nativeImageSrc(source: string | null | undefined): Attachment<HTMLImageElement> {
  return (element) => {
    let wanted = true;
    element.removeAttribute('src');
    void resolveNativeImageSource(source).then((address) => {
      if (wanted && address) element.src = address;
    });
    return () => {
      wanted = false;
    };
  };
}
