const PUBLIC = [
  '/access',
  '/unavailable',
  '/privacy',
  '/terms',
  '/download',
  '/community',
  '/moments',
  '/discover',
  '/publish',
  '/preview',
  '/notifications',
  '/import/video',
];
const PUBLIC_BELOW = ['/share/dialogue/', '/community/', '/publish/', '/profile/'];

const MOBILE_STYLE = [
  '/community',
  '/moments',
  '/discover',
  '/mobile/me',
  '/publish',
  '/preview',
  '/notifications',
];
const MOBILE_STYLE_BELOW = ['/community/', '/mobile/me/', '/publish/', '/profile/'];

export const withoutTrailingSlash = (path: string) => path.replace(/\/+$/, '') || '/';

const isAmong = (path: string, exact: string[], above: string[]) =>
  exact.includes(path) || above.some((start) => path.startsWith(start));

/** A public page never waits for a user, and never sends a visitor to the sign-in page. */
export const isPublicPath = (path: string) =>
  isAmong(withoutTrailingSlash(path), PUBLIC, PUBLIC_BELOW);

/** Pages that look like a phone's on every screen. */
export const isMobileStylePath = (path: string) =>
  isAmong(withoutTrailingSlash(path), MOBILE_STYLE, MOBILE_STYLE_BELOW);

/** These pages show before the client knows anything: they are where it leads when something is missing. */
export const isShownAtOnce = (path: string) =>
  ['/access', '/unavailable'].includes(withoutTrailingSlash(path));

export function isChatRoute(path: string): boolean {
  const bare = withoutTrailingSlash(path);
  return bare === '/' || bare.startsWith('/dialogue/');
}

/** Pages that show or choose models. */
export const needsModels = (path: string) =>
  isChatRoute(path) ||
  ['/studio', '/lab', '/control'].some((start) => withoutTrailingSlash(path).startsWith(start));
