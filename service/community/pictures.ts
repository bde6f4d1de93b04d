import type { Context } from 'hono';
import type { Platform } from '../platform.ts';
import type { Moment, MomentPicture, Resource } from '../records.ts';

/** The longest side, in pixels, of a picture on a whole screen and of one in a list. */
const FULL = 2560;
const SMALL = 640;
/** What no camera takes would only fill the memory. */
const MOST_PIXELS = 120e6;

export const momentPicturePath = (id: string) =>
  `/tarnis/platform/v2/learning/moments/images/${encodeURIComponent(id)}/content`;

const contentOf = (id: string, size = '') => `moment:${id}${size && ':small'}`;

export interface PreparedPicture extends MomentPicture {
  bytes: Uint8Array;
  thumbnail?: Uint8Array;
}

/**
 * A picture as others get it: upright, no larger than a screen, and without the place where it was taken.
 * `null` when it is none.
 */
export async function preparePicture(
  { contents }: Platform,
  { id, meta }: Resource,
): Promise<PreparedPicture | null> {
  const bytes = contents.get(id);
  if (!bytes) return null;
  const { default: sharp } = await import('sharp');
  const read = () => sharp(bytes, { limitInputPixels: MOST_PIXELS }).autoOrient();
  const within = (side: number) => ({
    width: side,
    height: side,
    fit: 'inside' as const,
    withoutEnlargement: true,
  });
  try {
    const { format, pages = 1 } = await read().metadata();
    const full = await read()
      .resize(within(FULL))
      .webp({ quality: 85 })
      .toBuffer({ resolveWithObject: true });
    const thumbnail = await read().resize(within(SMALL)).webp({ quality: 78 }).toBuffer();
    const { width, height } = full.info;
    const moves = format === 'gif' && pages > 1;
    const shown = moves ? { type: 'image/gif', bytes } : { type: 'image/webp', bytes: full.data };
    return { ...shown, width, height, has_thumbnail: true, thumbnail };
  } catch {
    // Apple's own format: the devices that take such pictures can show them.
    const type = meta.content_type;
    return /^image\/hei[cf]$/i.test(type) ? { type, bytes } : null;
  }
}

export function storeMomentPicture(
  { contents }: Platform,
  id: string,
  { bytes, thumbnail, ...picture }: PreparedPicture,
): MomentPicture {
  contents.put(contentOf(id), bytes);
  if (thumbnail) contents.put(contentOf(id, 'small'), thumbnail);
  return picture;
}

export function removePictures({ contents }: Platform, { id, pictures }: Moment) {
  for (const index of pictures.keys()) {
    contents.delete(contentOf(`${id}.${index}`));
    contents.delete(contentOf(`${id}.${index}`, 'small'));
  }
}

/** `size` is "small" for the thumbnail. Null where the moment has no such picture. */
export function serveMomentPicture(
  c: Context,
  { contents }: Platform,
  { id, pictures }: Moment,
  index: number,
) {
  const picture = pictures[index];
  if (!picture) return null;
  const isSmall = picture.has_thumbnail && c.req.query('size') === 'small';
  return isSmall
    ? contents.serve(c, contentOf(`${id}.${index}`, 'small'), 'image/webp')
    : contents.serve(c, contentOf(`${id}.${index}`), picture.type);
}
