/*
 * Makes new canvases out of old ones: on white, scaled, turned or cut, and finally encoded for
 * export. Each step paints through `drawn`, which creates the canvas, so the source is left
 * unchanged. Steps with nothing to do may return the source itself.
 */
import { fittingSize } from '#base/files.ts';
import { textKey } from '#base/textKey.ts';
import {
  rotatedSize,
  type CropRect,
  type Rotation,
} from '#components/common/pictures/cropGeometry.ts';

export type Drawing = HTMLCanvasElement;

export function drawn(
  width: number,
  height: number,
  paint: (context: CanvasRenderingContext2D) => void,
): Drawing {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This picture is too large to draw.');
  paint(context);
  return canvas;
}

/** For JPEG, which knows no transparency: a drawing without a background would lie on black. */
export const onWhite = (picture: Drawing) =>
  drawn(picture.width, picture.height, (context) => {
    // The white has to go down first, as the picture is drawn over it.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, picture.width, picture.height);
    context.drawImage(picture, 0, 0);
  });

/** The picture itself when it fits already. */
export function scaledToFit(picture: Drawing, longest: number): Drawing {
  const size = fittingSize(picture.width, picture.height, longest, longest);
  if (!size) return picture;
  // A very long, thin picture could round down to a side of 0, and a canvas like that cannot be
  // drawn from.
  const [width, height] = [Math.max(1, size.width), Math.max(1, size.height)];
  return drawn(width, height, (context) => context.drawImage(picture, 0, 0, width, height));
}

/** Turned clockwise. */
export function turned(picture: Drawing, rotation: Rotation): Drawing {
  if (rotation === 0) return picture;
  const { width, height } = rotatedSize(picture, rotation);
  return drawn(width, height, (context) => {
    // The order matters: the origin goes to the middle of the new canvas, the axes turn around it,
    // and the picture is drawn centred on it. For 4000 by 3000 turned by 90 that is 1500, 2000,
    // then −2000, −1500.
    context.translate(width / 2, height / 2);
    context.rotate((rotation * Math.PI) / 180);
    context.drawImage(picture, -picture.width / 2, -picture.height / 2);
  });
}

/** The cropped part, scaled down to the limits and never up. */
export function cut(picture: Drawing, rect: CropRect, maxWidth: number, maxHeight: number) {
  // One scale for both sides keeps the proportions. A crop of 4000 by 3000 with limits 2000 and
  // 1000 takes the smaller of 1/2 and 1/3 and becomes 1333 by 1000.
  const scale = Math.min(1, maxWidth / rect.width, maxHeight / rect.height);
  const width = Math.max(1, Math.round(rect.width * scale));
  const height = Math.max(1, Math.round(rect.height * scale));
  return drawn(width, height, (context) =>
    context.drawImage(picture, rect.x, rect.y, rect.width, rect.height, 0, 0, width, height),
  );
}

export interface EncodedPicture {
  dataUrl: string;
  blob: Blob;
  width: number;
  height: number;
}

/** PNG stays PNG, everything else becomes JPEG. */
export async function encoded(picture: Drawing, fileName: string): Promise<EncodedPicture> {
  // The file name alone decides, not the contents; a name without an ending gives JPEG.
  const type = /\.png$/i.test(fileName) ? 'image/png' : 'image/jpeg';
  const { width, height } = picture;
  const canvas = type === 'image/png' ? picture : onWhite(picture);
  // `toBlob` reports failure by passing null, not by throwing, hence the check below. The quality
  // of 0.92 has no effect on PNG.
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
  if (!blob) throw new Error(textKey('Failed to export image.'));
  return { dataUrl: canvas.toDataURL(type, 0.92), blob, width, height };
}
