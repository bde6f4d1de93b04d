import { match } from '$app/paths';

const withoutTrailingSlash = (path: string) => path.replace(/\/+$/, '') || '/';

/**
 * A public page never waits for a user, and never sends a visitor to the sign-in page. Public is
 * what lies outside the folder of the signed-in pages, and whatever is looked for below it.
 */
export async function isPublicPath(path: string): Promise<boolean> {
  const route = await match(path);
  if (route) return !route.id.startsWith('/(app)');
  const above = path.slice(0, path.lastIndexOf('/'));
  return above !== '' && isPublicPath(above);
}

/** These pages show before the client knows anything: they are where it leads when something is missing. */
export const isShownAtOnce = (path: string) =>
  ['/access', '/unavailable'].includes(withoutTrailingSlash(path));

/** Another id in the address is another page. Another tab is not. */
export const pageKey = (route: string | null, params: Record<string, string | undefined>) =>
  route?.replace(/\/\[(?:\.{3})?(\w+)\]/g, (_, name: string) =>
    /id$/i.test(name) ? `/${params[name]}` : '',
  );

export function isChatRoute(path: string): boolean {
  const bare = withoutTrailingSlash(path);
  return bare === '/' || bare.startsWith('/dialogue/');
}

/** Pages that show or choose models. */
export const needsModels = (path: string) =>
  isChatRoute(path) ||
  ['/studio', '/lab', '/control'].some((start) => withoutTrailingSlash(path).startsWith(start));
