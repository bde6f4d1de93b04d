import { textKey } from '#base/textKey.ts';

/** In pixels of the whole picture as it is turned, from its top left corner. Never rounded. */
export interface CropRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Size {
  width: number;
  height: number;
}

export type Rotation = 0 | 90 | 180 | 270;
type Side = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';
export type CropHandle = 'none' | 'move' | `resize-${Side}`;
/** The point that stays in its place. */
type Anchor = 'center' | 'nw' | 'ne' | 'sw' | 'se';

export const MIN_CROP_SIZE = 20;

export const CROP_ASPECT_RATIOS = [
  { key: 'free', ratio: null, label: textKey('Free') },
  { key: '1:1', ratio: 1, label: '1:1' },
  { key: '4:3', ratio: 4 / 3, label: '4:3' },
  { key: '16:9', ratio: 16 / 9, label: '16:9' },
  { key: '3:4', ratio: 3 / 4, label: '3:4' },
  { key: '9:16', ratio: 9 / 16, label: '9:16' },
] as const;

export type AspectRatioKey = (typeof CROP_ASPECT_RATIOS)[number]['key'];

export const ratioOf = (key: AspectRatioKey): number | null =>
  CROP_ASPECT_RATIOS.find((entry) => entry.key === key)?.ratio ?? null;

/** Limits a value to a range; in an empty range the lower end wins. */
const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

export function rotatedSize({ width, height }: Size, rotation: Rotation): Size {
  return rotation % 180 ? { width: height, height: width } : { width, height };
}

/** Keeps a free crop inside the picture and large enough to hold. */
export function clampCropRect(rect: CropRect, picture: Size): CropRect {
  const width = clamp(rect.width, Math.min(MIN_CROP_SIZE, picture.width), picture.width);
  const height = clamp(rect.height, Math.min(MIN_CROP_SIZE, picture.height), picture.height);
  return {
    x: clamp(rect.x, 0, picture.width - width),
    y: clamp(rect.y, 0, picture.height - height),
    width,
    height,
  };
}

/** Gives a crop its aspect ratio around a fixed point. The width decides. */
export function fitCropRectToRatio(
  rect: CropRect,
  ratio: number | null,
  picture: Size,
  anchor: Anchor = 'center',
): CropRect {
  if (!ratio) return rect;
  const widest = Math.min(picture.width, picture.height * ratio);
  const narrowest = Math.min(widest, Math.max(MIN_CROP_SIZE, MIN_CROP_SIZE * ratio));

  // How far the fixed point lies into the crop, as a part of its width and height.
  const along = anchor === 'center' ? 0.5 : anchor.endsWith('e') ? 1 : 0;
  const down = anchor === 'center' ? 0.5 : anchor.startsWith('s') ? 1 : 0;
  const x = rect.x + along * rect.width;
  const y = rect.y + down * rect.height;
  const room = Math.min(
    along ? x / along : Infinity,
    along < 1 ? (picture.width - x) / (1 - along) : Infinity,
    down ? (y / down) * ratio : Infinity,
    down < 1 ? ((picture.height - y) / (1 - down)) * ratio : Infinity,
  );

  const cap = room >= narrowest ? Math.min(widest, room) : widest;
  const width = clamp(rect.width, narrowest, cap);
  const height = width / ratio;
  return {
    x: clamp(x - along * width, 0, picture.width - width),
    y: clamp(y - down * height, 0, picture.height - height),
    width,
    height,
  };
}

/** Fits a changed crop to the ratio in force, or keeps a free one inside the picture. */
const settle = (rect: CropRect, ratio: number | null, picture: Size, anchor?: Anchor) =>
  ratio ? fitCropRectToRatio(rect, ratio, picture, anchor) : clampCropRect(rect, picture);

/** The largest crop of a ratio, in the middle; without a ratio the whole picture. */
export function centeredCropRect(picture: Size, ratio: number | null): CropRect {
  const width = ratio ? Math.min(picture.width, picture.height * ratio) : picture.width;
  const height = ratio ? width / ratio : picture.height;
  return { x: (picture.width - width) / 2, y: (picture.height - height) / 2, width, height };
}

export const moveCropRect = (start: CropRect, dx: number, dy: number, picture: Size) =>
  clampCropRect({ ...start, x: start.x + dx, y: start.y + dy }, picture);

/** The crop after a handle has been dragged by `dx`, `dy`. The opposite side stays where it is. */
export function resizeCropRect(
  start: CropRect,
  dx: number,
  dy: number,
  handle: CropHandle,
  ratio: number | null,
  picture: Size,
): CropRect {
  const side = handle.slice('resize-'.length);
  const [west, east] = [side.includes('w'), side.includes('e')];
  const [north, south] = [side.includes('n'), side.includes('s')];
  const right = start.x + start.width;
  const bottom = start.y + start.height;

  let { width, height } = start;
  if (east) width = clamp(width + dx, MIN_CROP_SIZE, picture.width - start.x);
  if (west) width = clamp(width - dx, MIN_CROP_SIZE, right);
  if (south) height = clamp(height + dy, MIN_CROP_SIZE, picture.height - start.y);
  if (north) height = clamp(height - dy, MIN_CROP_SIZE, bottom);
  if (ratio && (east || west)) height = width / ratio;
  else if (ratio) width = height * ratio;

  const rect = {
    x: west ? right - width : start.x,
    y: north ? bottom - height : start.y,
    width,
    height,
  };
  return settle(rect, ratio, picture, `${north ? 's' : 'n'}${west ? 'e' : 'w'}`);
}

/** Two fingers scale the crop around its middle. */
export function pinchCropRect(
  start: CropRect,
  scale: number,
  ratio: number | null,
  picture: Size,
): CropRect {
  const width = start.width * scale;
  const height = ratio ? width / ratio : start.height * scale;
  const x = start.x + (start.width - width) / 2;
  const y = start.y + (start.height - height) / 2;
  return settle({ x, y, width, height }, ratio, picture);
}

const ARROWS: Record<string, [dx: number, dy: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

export const isArrowKey = (key: string) => key in ARROWS;

/** An arrow key moves the crop, or with Alt resizes it to the right and down. */
export function stepCropRect(
  rect: CropRect,
  { key, altKey, shiftKey }: Pick<KeyboardEvent, 'key' | 'altKey' | 'shiftKey'>,
  ratio: number | null,
  picture: Size,
): CropRect {
  const [dx, dy] = ARROWS[key].map((direction) => direction * (shiftKey ? 10 : 1));
  if (!altKey) return moveCropRect(rect, dx, dy, picture);
  if (!ratio)
    return clampCropRect({ ...rect, width: rect.width + dx, height: rect.height + dy }, picture);
  const width = rect.width + dx + dy * ratio;
  return fitCropRectToRatio({ ...rect, width, height: width / ratio }, ratio, picture, 'nw');
}

export const sameCropRect = (a: CropRect, b: CropRect) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

/** How near a line counts as on it, in pixels of the screen. */
const REACH = 24;

/** What a pointer on the screen would take hold of. The lines of the box reach across the surface. */
export function cropHandleAt(x: number, y: number, box: CropRect): CropHandle {
  const near = (value: number, line: number) => Math.abs(value - line) < REACH;
  const right = box.x + box.width;
  const bottom = box.y + box.height;
  const vertical = near(y, box.y) ? 'n' : near(y, bottom) ? 's' : '';
  const horizontal = near(x, box.x) ? 'w' : near(x, right) ? 'e' : '';
  if (vertical || horizontal) return `resize-${vertical}${horizontal}` as CropHandle;
  return x >= box.x && x <= right && y >= box.y && y <= bottom ? 'move' : 'none';
}

export function cursorOf(handle: CropHandle): string {
  if (handle === 'none') return 'default';
  return handle === 'move' ? 'move' : `${handle.slice('resize-'.length)}-resize`;
}
