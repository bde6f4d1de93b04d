/*
 * Gives a canvas drawing one of a fixed set of colour looks. Each look is a CSS filter list. Where
 * the canvas context has a `filter` property the list is handed to it; elsewhere the list is
 * parsed and worked out byte by byte with colour matrices. Sharpening ignores its list here and
 * compares each inner pixel with its neighbours instead. Both pixel routes read the whole canvas,
 * change the bytes in place and write them back.
 */
import { textKey } from '#base/textKey.ts';
import { drawn, type Drawing } from '#components/common/pictures/drawing.ts';

export const CROP_FILTERS = [
  { key: 'original', label: textKey('Original Image'), value: 'none' },
  { key: 'bw', label: textKey('Black and White'), value: 'grayscale(100%)' },
  { key: 'sepia', label: textKey('Vintage'), value: 'sepia(80%) saturate(60%) brightness(105%)' },
  { key: 'sharpen', label: textKey('Sharpen'), value: 'contrast(110%) brightness(102%)' },
  {
    key: 'warm',
    label: textKey('Warm'),
    value: 'sepia(20%) saturate(120%) brightness(105%) hue-rotate(-10deg)',
  },
  {
    key: 'cool',
    label: textKey('Cool'),
    value: 'saturate(90%) brightness(105%) hue-rotate(15deg) contrast(105%)',
  },
] as const;

export type CropFilterKey = (typeof CROP_FILTERS)[number]['key'];

/**
 * The `!` holds because the key type is derived from the list itself, so a key that type-checks
 * has an entry.
 */
export const filterValueOf = (key: CropFilterKey) =>
  CROP_FILTERS.find((filter) => filter.key === key)!.value;

/** Sharpening larger pictures would hold the page up for too long. */
const LARGEST_SHARPENED = 16_000_000;

export function applyCropFilter(picture: Drawing, filter: CropFilterKey): Drawing {
  // Hands back the same canvas, not a copy, so drawing on the result would also change the input.
  if (filter === 'original') return picture;
  const { width, height } = picture;
  return drawn(width, height, (context) => {
    if (filter === 'sharpen') {
      context.drawImage(picture, 0, 0);
      // A picture of 4000 by 4000 is still sharpened; above that the result is a plain copy.
      if (width * height <= LARGEST_SHARPENED) changePixels(context, sharpenPixels);
    } else if ('filter' in context) {
      // Must be set before drawing, as a context filter affects only what is drawn after it.
      context.filter = filterValueOf(filter);
      context.drawImage(picture, 0, 0);
    } else {
      // Safari shows filters but does not draw with them.
      const plain = context as CanvasRenderingContext2D;
      plain.drawImage(picture, 0, 0);
      changePixels(plain, (pixels) => filterPixels(pixels, filterValueOf(filter)));
    }
  });
}

type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

function changePixels(context: CanvasRenderingContext2D, change: (pixels: Pixels) => void) {
  const { width, height } = context.canvas;
  const pixels = context.getImageData(0, 0, width, height);
  change(pixels);
  context.putImageData(pixels, 0, 0);
}

/** Five times itself less its four neighbours; the outermost pixels stay. */
export function sharpenPixels({ data, width, height }: Pixels) {
  // The neighbours have to be read from an untouched copy, or values already sharpened above and
  // to the left would feed into the next ones.
  const source = data.slice();
  const row = width * 4;
  for (let y = 1; y < height - 1; y++) {
    // Counts bytes, not pixels. With a width of 4, row 1 starts at byte 16 and the loop runs from
    // 20 to 27, leaving out the first and last pixel.
    for (let at = y * row + 4; at < (y + 1) * row - 4; at++) {
      // Every fourth byte is the alpha, which stays as it is.
      if (at % 4 === 3) continue;
      // The weights add up to 1, so flat areas keep their value: 5 × 100 − 400 = 100. A 100 among
      // four 80s becomes 180. The clamped array limits results to 0 to 255.
      data[at] =
        5 * source[at] - source[at - row] - source[at + row] - source[at - 4] - source[at + 4];
    }
  }
}

// Each function of a filter list is a matrix over red, green and blue, and a shift in parts of white.

type Matrix = number[];
const SAME: Matrix = [1, 0, 0, 0, 1, 0, 0, 0, 1];
const GREY: Matrix = [0.2126, 0.7152, 0.0722, 0.2126, 0.7152, 0.0722, 0.2126, 0.7152, 0.0722];
const SEPIA: Matrix = [0.393, 0.769, 0.189, 0.349, 0.686, 0.168, 0.272, 0.534, 0.131];
/**
 * Each row adds up to 0, so turning the hue leaves greys as they are.
 */
const TURN: Matrix = [-0.213, -0.715, 0.928, 0.143, 0.14, -0.283, -0.787, 0.715, 0.072];

const sum = (...terms: [factor: number, matrix: Matrix][]) =>
  SAME.map((_, index) =>
    terms.reduce((total, [factor, matrix]) => total + factor * matrix[index], 0),
  );

/**
 * Percentages arrive as fractions and angles in radians. An amount above 1 is fine:
 * `saturate(120%)` takes 1.2 of the colour less 0.2 of its grey.
 */
const FUNCTIONS: Record<string, (amount: number) => { matrix: Matrix; shift?: number }> = {
  grayscale: (amount) => ({ matrix: sum([amount, GREY], [1 - amount, SAME]) }),
  sepia: (amount) => ({ matrix: sum([amount, SEPIA], [1 - amount, SAME]) }),
  saturate: (amount) => ({ matrix: sum([amount, SAME], [1 - amount, GREY]) }),
  brightness: (amount) => ({ matrix: sum([amount, SAME]) }),
  // The shift keeps middle grey in place: at 110% it is −0.05, and 127.5 × 1.1 − 12.75 is 127.5
  // again.
  contrast: (amount) => ({ matrix: sum([amount, SAME]), shift: (1 - amount) / 2 }),
  'hue-rotate': (angle) => ({
    matrix: sum([1 - Math.cos(angle), GREY], [Math.cos(angle), SAME], [Math.sin(angle), TURN]),
  }),
};

/** Applies a filter list of the style sheets to pixels. */
export function filterPixels({ data }: Pick<Pixels, 'data'>, list: string) {
  // The functions run in list order, each on the rounded and clamped result of the one before.
  // `none` matches nothing and changes nothing; a name without an entry in `FUNCTIONS` throws.
  for (const [, name, amount, unit] of list.matchAll(/([\w-]+)\((-?[\d.]+)(%|deg)\)/g)) {
    const { matrix: m, shift = 0 } = FUNCTIONS[name](
      unit === 'deg' ? (Number(amount) * Math.PI) / 180 : Number(amount) / 100,
    );
    for (let at = 0; at < data.length; at += 4) {
      // All three are read before any is written, since each new channel depends on the old values
      // of all three.
      const [red, green, blue] = [data[at], data[at + 1], data[at + 2]];
      data[at] = m[0] * red + m[1] * green + m[2] * blue + shift * 255;
      data[at + 1] = m[3] * red + m[4] * green + m[5] * blue + shift * 255;
      data[at + 2] = m[6] * red + m[7] * green + m[8] * blue + shift * 255;
    }
  }
}
