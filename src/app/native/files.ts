import {
  downloadNativeFile,
  openNativeFile,
  openNativeUrl,
  saveNativePhoto,
  shareNativeFile,
  writeNativeCacheFile,
} from '#app/native/bridge.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { readFileDataUrl } from '#base/files.ts';
import { safeDecodeURIComponent } from '#base/text.ts';

const LONGEST_NAME = 160;

/** A name that every file system takes. A name that is too long is cut before its ending. */
export function safeFileName(name: string | null | undefined, now = Date.now()): string {
  const clean = (name ?? '')
    // oxlint-disable-next-line no-control-regex
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim();
  // Dots alone would name a folder.
  if (!/[^.]/.test(clean)) return `tarnis-export-${now}`;
  if (clean.length <= LONGEST_NAME) return clean;
  const ending = /\.[^. ]{1,12}$/.exec(clean)?.[0] ?? '';
  return clean.slice(0, LONGEST_NAME - ending.length) + ending;
}

const asBlob = (data: BlobPart) =>
  data instanceof Blob ? data : new Blob([data], { type: 'application/octet-stream' });

function download(data: Blob | string, name: string) {
  const url = typeof data === 'string' ? data : URL.createObjectURL(data);
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  document.body.append(link);
  link.click();
  link.remove();
  // The browser reads the data only after the click has been handled.
  if (typeof data !== 'string') setTimeout(() => URL.revokeObjectURL(url), 60_000);
}

async function writeExport(data: BlobPart, name: string) {
  const base64 = (await readFileDataUrl(asBlob(data))).replace(/^[^,]*,/, '');
  return writeNativeCacheFile(`exports/${name}`, base64);
}

/** Gives the user a file: a download in the browser, the share sheet on a phone. */
export async function saveAs(data: BlobPart, fileName?: string): Promise<void> {
  const name = safeFileName(fileName);
  if (!isNativeShell()) return download(asBlob(data), name);
  const uri = await writeExport(data, name);
  await shareNativeFile(name, uri).catch(() => openNativeFile(uri));
}

/** True when the picture went into the phone's photo library, false when it was downloaded. */
export async function saveImageToPhotos(image: Blob | string, fileName: string): Promise<boolean> {
  const name = safeFileName(fileName);
  if (!isNativeShell()) {
    download(image, name);
    return false;
  }
  const path = typeof image === 'string' ? image : await writeExport(image, name);
  return saveNativePhoto(path, name);
}

interface OpeningOptions {
  /** For the download. Only the service's own files may get the session: `getResourceContentAuth`. */
  headers?: Record<string, string>;
  /** A film, sound or picture: the phone plays it at once. */
  previewMedia?: boolean;
  /** Offers the file to other apps when the phone cannot show it; else that is thrown. */
  shareOnFailure?: boolean;
}

function nameInUrl(url: string): string {
  const path = URL.canParse(url, location.href) ? new URL(url, location.href).pathname : '';
  return safeDecodeURIComponent(path.split('/').findLast(Boolean) ?? `tarnis-file-${Date.now()}`);
}

/** Opens a file that lies elsewhere: in a new tab, or on the phone itself. False when it did not. */
export async function openRemoteFileNatively(
  url: string,
  fileName = '',
  { headers, previewMedia = false, shareOnFailure = true }: OpeningOptions = {},
): Promise<boolean> {
  if (!url || !isNativeShell()) return openNativeUrl(url);
  const name = safeFileName(fileName || nameInUrl(url));
  const uri = await downloadNativeFile(url, `downloads/${name}`, headers);
  try {
    await openNativeFile(uri, previewMedia);
    return true;
  } catch (error) {
    if (!shareOnFailure) throw error;
    return shareNativeFile(name, uri).then(
      () => true,
      () => false,
    );
  }
}
