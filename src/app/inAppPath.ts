import { API_ORIGIN, PUBLIC_WEB_ORIGIN } from '#api/origin.ts';
import { isServicePath, parseDeepLink } from '#app/native/deepLinks.ts';

/**
 * The one safe way from any address to a path of this client: a path of its own, a link on its own
 * or the service's origin, or a link in the application's scheme. Everything else gives null:
 * other origins, the service's interfaces, and texts that only look like a path.
 */
export function toInAppPath(address: unknown, origin = location.origin): string | null {
  if (typeof address !== 'string' || !address.trim()) return null;
  // The iOS shell serves the page under a scheme of its own, and such addresses have no origin.
  const page = /^https?:/.test(origin) ? origin : 'https://page.invalid';
  const link = parseDeepLink(address) ?? address.trim();
  const target = link.startsWith(`${origin}/`) ? page + link.slice(origin.length) : link;
  if (!URL.canParse(target, page)) return null;
  const url = new URL(target, page);
  const ownOrigins = [page, API_ORIGIN || page, PUBLIC_WEB_ORIGIN || page].map(
    (own) => new URL(own, page).origin,
  );
  if (!/^https?:$/.test(url.protocol) || !ownOrigins.includes(url.origin)) return null;

  const path = url.pathname + url.search + url.hash;
  // A path that begins with two slashes would be read as another host.
  if (new URL(path, page).origin !== new URL(page).origin || /^\/[/\\]/.test(path)) return null;
  return isServicePath(url.pathname) ? null : path;
}

/** The sign-in page, which leads back to where the visitor was. */
export function signInUrlFor(url: Pick<URL, 'pathname' | 'search'>): string {
  return `/access?redirect=${encodeURIComponent(url.pathname + url.search)}`;
}
