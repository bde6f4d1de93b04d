import { API_ORIGIN, DEFAULT_AVATAR_PATH } from '#api/origin.ts';

/** By these they are known again. */
export const INITIALS = { side: 100, ground: '#f39c12' };

/** A new account's first picture: white initials on orange. */
export function generateInitialsImage(name: string): string {
  if (!canReadCanvasPixels()) return API_ORIGIN + DEFAULT_AVATAR_PATH;
  const canvas = document.createElement('canvas');
  const { side, ground } = INITIALS;
  canvas.width = canvas.height = side;
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = ground;
  pen.fillRect(0, 0, side, side);
  pen.fillStyle = '#FFFFFF';
  pen.font = '40px Helvetica';
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText(initialsOf(name), side / 2, side / 2);
  return canvas.toDataURL();
}

export function initialsOf(name: string): string {
  const words = name.trim().split(' ');
  const initials = words.length > 1 ? [words[0], words.at(-1)!] : words;
  return initials
    .map(([first = '']) => first)
    .join('')
    .toUpperCase();
}

/** Some browsers disguise what a canvas holds; a picture from there would be noise. */
export function canReadCanvasPixels(): boolean {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 1;
  const pen = canvas.getContext('2d');
  if (!pen) return false;
  const pixel = pen.createImageData(1, 1);
  pixel.data.set([...crypto.getRandomValues(new Uint8Array(3)), 255]);
  pen.putImageData(pixel, 0, 0);
  const seen = pen.getImageData(0, 0, 1, 1).data;
  return pixel.data.every((byte, index) => byte === seen[index]);
}
