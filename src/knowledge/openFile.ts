import { isServedElsewhere } from '#api/origin.ts';
import { getResourceContentAuth } from '#api/protectedResources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { openRemoteFileNatively, saveAs } from '#app/native/files.ts';
import { isNativeShell } from '#app/native/platform.ts';

/** Hands the file itself to a new tab or to the phone; `isMedia` has it played. */
export async function openFile(address: string, name = '', isMedia = false): Promise<void> {
  // Neither takes an address that holds the whole file, and a new tab brings no token to the service: these are saved.
  const isOutOfReach = isServedElsewhere && !isNativeShell() && !isForeign(address);
  if (address.startsWith('data:') || isOutOfReach) return saveAs(await readFile(address), name);
  const { headers } = getResourceContentAuth(address, readSessionToken());
  const opened = await openRemoteFileNatively(address, name, { headers, previewMedia: isMedia });
  if (!opened) throw new Error('The file was not opened');
}

/** The file's bytes. The session goes along only to the service's own files. */
export async function readFile(address: string, signal?: AbortSignal): Promise<Blob> {
  const { credentials, headers } = getResourceContentAuth(address, readSessionToken());
  const response = await fetch(address, { credentials, headers, signal });
  if (!response.ok) throw new Error(`File answered with status ${response.status}`);
  return response.blob();
}

/** Whether the file lies neither on the service nor in its own address. */
export const isForeign = (address: string) =>
  !address.startsWith('data:') && !getResourceContentAuth(address, '').authorized;
