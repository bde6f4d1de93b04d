import { API_ORIGIN } from '#api/origin.ts';
import { isServicePath, parseDeepLink } from '#app/native/deepLinks.ts';

/**
 * The one safe way from any address to a path of this client: a path of its own, a link on its own
 * or the service's origin, or a link in the application's scheme. Everything else gives null:
 * other origins, the service's interfaces, and texts that only look like a path.
 */
export function toInAppPath(address: unknown, origin = location.origin): string | null {
  if (typeof address !== 'string' || !address.trim()) return null;
  const target = parseDeepLink(address) ?? address;
  if (!URL.canParse(target, origin)) return null;
  const url = new URL(target, origin);
  const ownOrigins = [origin, new URL(API_ORIGIN || origin, origin).origin];
  if (!/^https?:$/.test(url.protocol) || !ownOrigins.includes(url.origin)) return null;

  const path = url.pathname + url.search + url.hash;
  // A path that begins with two slashes would be read as another host.
  if (new URL(path, origin).origin !== origin || /^\/[/\\]/.test(path)) return null;
  return isServicePath(url.pathname) ? null : path;
}

/** The sign-in page, which leads back to where the visitor was. */
export function signInUrlFor(url: Pick<URL, 'pathname' | 'search'>): string {
  return `/access?redirect=${encodeURIComponent(url.pathname + url.search)}`;
}
