import { loadOnce } from '#base/loadOnce.ts';
import { drawn, type Drawing } from '#components/common/pictures/drawing.ts';

async function decode(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = url;
  await image.decode();
  return image;
}

/** Two grey pixels side by side that ask to be shown one above the other. */
const LYING_PIXELS =
  'data:image/jpeg;base64,/9j/4QAiRXhpZgAATU0AKgAAAAgAAQESAAMAAAABAAYAAAAAAAD/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wAALCAABAAIBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAAAP/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AP//Z';

/** Today's browsers turn photos by themselves; some web views of old phones do not. */
export const browserTurnsPhotos = loadOnce(async () => (await decode(LYING_PIXELS)).height === 2);

async function readOrientation(source: string | Blob): Promise<number> {
  try {
    const { orientation } = await import('exifr');
    const bytes = typeof source === 'string' ? await (await fetch(source)).blob() : source;
    return (await orientation(bytes)) ?? 1;
  } catch {
    return 1;
  }
}

/** How a photo stored with an orientation from 2 to 8 is drawn upright. */
export function uprightTransform(orientation: number, width: number, height: number) {
  const transforms: Record<number, [number, number, number, number, number, number]> = {
    2: [-1, 0, 0, 1, width, 0],
    3: [-1, 0, 0, -1, width, height],
    4: [1, 0, 0, -1, 0, height],
    5: [0, 1, 1, 0, 0, 0],
    6: [0, 1, -1, 0, height, 0],
    7: [0, -1, -1, 0, height, width],
    8: [0, -1, 1, 0, 0, width],
  };
  return transforms[orientation] ?? [1, 0, 0, 1, 0, 0];
}

/** A larger canvas stays empty on iPhones, whose photos have 24 million pixels and more. */
const LARGEST_DRAWN = 4096 * 4096;

/** A picture at its full size, the right way up. Rejects when it can't be read. */
export async function loadUprightImage(
  source: string | Blob,
  turnsPhotos = browserTurnsPhotos,
): Promise<Drawing> {
  const url = typeof source === 'string' ? source : URL.createObjectURL(source);
  try {
    const image = await decode(url);
    const orientation = (await turnsPhotos()) ? 1 : await readOrientation(source);
    const { naturalWidth, naturalHeight } = image;
    const scale = Math.min(1, Math.sqrt(LARGEST_DRAWN / (naturalWidth * naturalHeight)));
    const [width, height] = [naturalWidth, naturalHeight].map((side) => Math.floor(side * scale));
    const lies = orientation >= 5 && orientation <= 8;
    return drawn(lies ? height : width, lies ? width : height, (context) => {
      context.setTransform(...uprightTransform(orientation, width, height));
      context.drawImage(image, 0, 0, width, height);
    });
  } finally {
    if (url !== source) URL.revokeObjectURL(url);
  }
}
