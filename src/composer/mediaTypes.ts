/** For sound and film whose own type says nothing. */
const MEDIA_EXTENSION_TYPES: Record<string, string> = {
  aac: 'audio/aac',
  flac: 'audio/flac',
  m4a: 'audio/mp4',
  mp3: 'audio/mpeg',
  oga: 'audio/ogg',
  ogg: 'audio/ogg',
  opus: 'audio/ogg',
  wav: 'audio/wav',
  webm: 'video/webm',
  avi: 'video/x-msvideo',
  m4v: 'video/mp4',
  mp4: 'video/mp4',
  mkv: 'video/x-matroska',
  mov: 'video/quicktime',
  mpeg: 'video/mpeg',
  mpg: 'video/mpeg',
};

const plainType = (type: string) => type.split(';')[0].trim().toLowerCase();

/** The type of a sound or film; null for every other file. */
export function mediaContentType({ name, type }: Pick<File, 'name' | 'type'>): string | null {
  const own = plainType(type);
  if (/^(audio|video)\//.test(own)) return own;
  const extension = name.split('.').at(-1)!.trim().toLowerCase();
  return Object.hasOwn(MEDIA_EXTENSION_TYPES, extension) ? MEDIA_EXTENSION_TYPES[extension] : null;
}

/** Accepted types may be patterns: "video/*". */
export function contentTypeAccepted(type: string, accepted: unknown): boolean {
  const wanted = plainType(type);
  if (!wanted || !Array.isArray(accepted)) return false;
  return accepted.some((entry) => {
    if (typeof entry !== 'string') return false;
    const pattern = plainType(entry);
    if (pattern === '*/*' || pattern === wanted) return true;
    return pattern.endsWith('/*') && wanted.startsWith(pattern.slice(0, -1));
  });
}
