import type { AppConfig } from '#api/session.ts';
import type { UserSettings } from '#app/settingsRecord.ts';

export interface SizeLimits {
  width?: number;
  height?: number;
}

/** The smaller of two limits. Nothing, 0 and an empty field set none. */
function smaller(...limits: unknown[]): number | undefined {
  const set = limits.map(Number).filter((limit) => limit > 0);
  return set.length ? Math.min(...set) : undefined;
}

/** How large a picture may be: the user's own wish, capped by the service. */
export function imageSizeLimits(settings: UserSettings, config?: AppConfig): SizeLimits {
  const cap = config?.file?.image_compression;
  const wish = settings.imageCompression ? settings.imageCompressionSize : undefined;
  return {
    width: smaller(wish?.width, cap?.width),
    height: smaller(wish?.height, cap?.height),
  };
}
