import { generateInitialsImage, INITIALS } from '#account/initialsImage.ts';
import { fetchProtectedImage } from '#app/imageSources.ts';

/** Somebody's picture under another name: initials follow it, any other picture stays. */
export async function renamedPicture(picture: string, name: string): Promise<string> {
  return !picture || (await showsInitials(picture)) ? generateInitialsImage(name) : picture;
}

/** The service keeps them like a photo, under an address that says nothing. */
async function showsInitials(address: string): Promise<boolean> {
  try {
    const picture = await createImageBitmap(await fetchProtectedImage(address));
    if (picture.width !== INITIALS.side || picture.height !== INITIALS.side) return false;
    const pen = document.createElement('canvas').getContext('2d')!;
    pen.drawImage(picture, 0, 0);
    const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data;
    const corner = [red, green, blue].map((part) => part.toString(16).padStart(2, '0')).join('');
    return `#${corner}` === INITIALS.ground;
  } catch {
    // What can't be read is none of ours.
    return false;
  }
}
