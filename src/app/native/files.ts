import { nativeShare, openNativeUrl } from '#app/native/bridge.ts';
import { saveNativePhoto } from '#app/native/media.ts';
import { isNativeShell } from '#app/native/platform.ts';
import { readFileDataUrl } from '#base/files.ts';
import { safeDecodeURIComponent } from '#base/text.ts';

const LONGEST_NAME = 160;
/** Phones take 255, some of which go to what is added to a name. A Chinese character has three. */
const MOST_BYTES = 240;

/** A name that every file system takes. A name that is too long is cut before its ending. */
export function safeFileName(name: string | null | undefined, now = Date.now()): string {
  const clean = (name ?? '')
    // oxlint-disable-next-line no-control-regex
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .trim();
  // Dots alone would name a folder.
  if (!/[^.]/.test(clean)) return `tarnis-export-${now}`;
  const encoder = new TextEncoder();
  if (clean.length <= LONGEST_NAME && encoder.encode(clean).length <= MOST_BYTES) return clean;
  const ending = /\.[^. ]{1,12}$/.exec(clean)?.[0] ?? '';
  const start = clean.slice(0, LONGEST_NAME - ending.length);
  const room = new Uint8Array(MOST_BYTES - encoder.encode(ending).length);
  return start.slice(0, encoder.encodeInto(start, room).read) + ending;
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

/** Large files reach the phone in pieces. */
const PIECE = 768 * 1024;

/** Writes data into the app's cache folder and gives the address of the file there. */
async function writeExport(data: BlobPart, name: string): Promise<string> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  const file = { path: `exports/${name}`, directory: Directory.Cache };
  const blob = asBlob(data);
  await Filesystem.deleteFile(file).catch(() => {});
  for (let start = 0; start === 0 || start < blob.size; start += PIECE) {
    const url = await readFileDataUrl(blob.slice(start, start + PIECE));
    const piece = { ...file, data: url.replace(/^[^,]*,?/, '') };
    if (start) await Filesystem.appendFile(piece);
    else await Filesystem.writeFile({ ...piece, recursive: true });
  }
  return (await Filesystem.getUri(file)).uri;
}

/** Shows a file of the phone: pictures, films and sound in its player, others in their own app. */
async function openFile(path: string, isMedia = false) {
  const { FileViewer } = await import('@capacitor/file-viewer');
  if (isMedia) await FileViewer.previewMediaContentFromLocalPath({ path });
  else await FileViewer.openDocumentFromLocalPath({ path });
}

/** Downloads a file into the app's cache folder and gives its address there. */
async function fetchToPhone(url: string, name: string, headers?: Record<string, string>) {
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  const { FileTransfer } = await import('@capacitor/file-transfer');
  const folder = { path: 'downloads', directory: Directory.Cache };
  // There since the last download.
  await Filesystem.mkdir({ ...folder, recursive: true }).catch(() => {});
  const { uri } = await Filesystem.getUri({ ...folder, path: `downloads/${name}` });
  const timeouts = { connectTimeout: 60_000, readTimeout: 120_000 };
  await FileTransfer.downloadFile({ url, path: uri, headers, progress: false, ...timeouts });
  return uri;
}

/** Gives the user a file: a download in the browser, the share sheet on a phone. */
export async function saveAs(data: BlobPart, fileName?: string): Promise<void> {
  const name = safeFileName(fileName);
  if (!isNativeShell()) return download(asBlob(data), name);
  const uri = await writeExport(data, name);
  const isShared = await nativeShare({ title: name, files: [uri] }).catch(() => false);
  if (!isShared) await openFile(uri);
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
  const uri = await fetchToPhone(url, name, headers);
  try {
    await openFile(uri, previewMedia);
    return true;
  } catch (error) {
    if (!shareOnFailure) throw error;
    return nativeShare({ title: name, files: [uri] }).catch(() => false);
  }
}
