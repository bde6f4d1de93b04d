import { drawSquare, squarePicture } from '#account/squarePicture.ts';
import { readFileDataUrl } from '#base/files.ts';

/** A model's picture as an address of its own; null for a file that holds none. */
export async function modelPicture(file: File): Promise<string | null> {
  // These may move, which a drawing would end.
  if (['image/gif', 'image/webp'].includes(file.type)) return readFileDataUrl(file);
  if (file.type !== 'image/svg+xml') return squarePicture(file);
  const drawing = new Image(250, 250);
  drawing.src = await readFileDataUrl(file);
  return drawing.decode().then(
    () => drawSquare(drawing),
    () => null,
  );
}
