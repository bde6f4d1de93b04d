const SIDE = 250;
const TYPES = ['image/gif', 'image/webp', 'image/jpeg', 'image/png'];

/** Where a picture is drawn so that it fills the square; what hangs over is cut on both sides alike. */
export function coverSquare(width: number, height: number, side = SIDE) {
  const scale = side / Math.min(width, height);
  const [w, h] = [width * scale, height * scale];
  return { x: (side - w) / 2, y: (side - h) / 2, width: w, height: h };
}

/** A small square picture as an address of its own; null for a file that holds none. */
export async function squarePicture(file: File): Promise<string | null> {
  const picture = TYPES.includes(file.type) && (await createImageBitmap(file).catch(() => null));
  if (!picture) return null;
  const address = drawSquare(picture);
  picture.close();
  return address;
}

export function drawSquare(picture: ImageBitmap | HTMLImageElement) {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIDE;
  const { x, y, width, height } = coverSquare(picture.width, picture.height);
  canvas.getContext('2d')!.drawImage(picture, x, y, width, height);
  return canvas.toDataURL('image/webp', 0.8);
}
