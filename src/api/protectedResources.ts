/*
 * Decides from an address whether a request may take the token and the cookie along, and cleans
 * addresses of secrets. Both paths parse the address first and then compare its origin and its
 * path with fixed patterns, so a relative address and an absolute one are judged alike. Files go
 * through `isResourceContentUrl`, pictures through `describeProtectedUrl`, which cleans before it
 * matches. `loadProtectedImage` joins the picture check, the request and the check of the answer.
 */
import { Failure } from '#api/failure.ts';
import { API_ORIGIN } from '#api/origin.ts';
import { bearer } from '#api/request.ts';

// Which addresses may carry the session: the service's own files and pictures, and nothing else.

const RESOURCE_CONTENT = /^\/tarnis\/platform\/v2\/resources\/[^/]+\/content\/?$/i;
const MOMENT_IMAGE = /^\/tarnis\/platform\/v2\/learning\/moments\/images\/[^/]+\/content$/i;
/**
 * Unlike `RESOURCE_CONTENT`, these take no slash at the end:
 * `/tarnis/platform/v2/resources/f1/content/` counts as a file but not as a picture.
 */
const PROTECTED_IMAGES = [
  /^\/tarnis\/platform\/v2\/resources\/[^/]+\/content$/i,
  /^\/tarnis\/platform\/v2\/people\/[^/]+\/profile\/image$/i,
  /^\/tarnis\/platform\/v2\/assistants\/model\/profile\/image$/i,
  MOMENT_IMAGE,
];

export interface ResourceAuth {
  authorized: boolean;
  credentials: 'include' | 'omit';
  headers?: Record<string, string>;
}

/**
 * With an empty token an authorized request still includes cookies, but has no `Authorization`
 * header.
 */
const authFor = (authorized: boolean, token: string): ResourceAuth => ({
  authorized,
  credentials: authorized ? 'include' : 'omit',
  headers: authorized && token ? bearer(token) : undefined,
});

function resolve(url: string, base: string): URL | null {
  try {
    return new URL(url, `${base.replace(/\/+$/, '')}/`);
  } catch {
    return null;
  }
}

/**
 * Matches the parsed address, not the text: `resources/f1/../../people/content` has become
 * `people/content` by then, and `//elsewhere.example/...` shows its foreign origin.
 */
function isResourceContentUrl(url: string): boolean {
  const target = resolve(url, API_ORIGIN);
  return (
    target !== null &&
    /^https?:$/.test(target.protocol) &&
    target.origin === resolve('', API_ORIGIN)?.origin &&
    RESOURCE_CONTENT.test(target.pathname)
  );
}

/** What a request for a file may carry. */
export function getResourceContentAuth(url: string, token: string): ResourceAuth {
  return authFor(isResourceContentUrl(url), token);
}

/** The headers that may go along to an address: `Authorization` only to the service's files. */
export function scopeAuthHeaders(
  url: string,
  headers?: Record<string, string> | null,
): Record<string, string> | undefined {
  if (!headers) return undefined;
  if (isResourceContentUrl(url)) return { ...headers };
  // Header names ignore case, so `authorization` is held back like `Authorization`.
  const allowed = Object.entries(headers).filter(([name]) => !/^authorization$/i.test(name));
  return allowed.length ? Object.fromEntries(allowed) : undefined;
}

/** A name can be encoded several times over. */
function decodeFully(text: string): string {
  // Decodes until nothing changes, at most eight times. A malformed escape ends the loop and keeps
  // what the passes before it made.
  for (let pass = 0; pass < 8; pass++) {
    try {
      const decoded = decodeURIComponent(text.replaceAll('+', ' '));
      if (decoded === text) break;
      text = decoded;
    } catch {
      break;
    }
  }
  return text.toLowerCase();
}

/** Whether there were any. */
function dropAccessTokens(parameters: URLSearchParams): boolean {
  // The names are copied into an array first, because deleting while walking the live parameters
  // would skip entries.
  const names = [...parameters.keys()].filter((name) => decodeFully(name) === 'access_token');
  for (const name of names) parameters.delete(name);
  return names.length > 0;
}

/** The address without user name, password and access tokens. One from the root stays so. */
export function sanitizeProtectedUrl(url: string, base = API_ORIGIN): string {
  const text = String(url ?? '').trim();
  // Returned exactly as given, untrimmed: the content of a `data:` address may hold
  // `access_token=` without it being a parameter.
  if (!text || /^(data|blob):/i.test(text)) return url;
  const target = resolve(text, base);
  if (!target) return sanitizeUnreadable(text);

  target.username = '';
  target.password = '';
  dropAccessTokens(target.searchParams);
  const fragment = new URLSearchParams(target.hash.slice(1));
  // Written back only if a token was dropped, since turning `section` into parameters and back
  // would make it `section=`. If nothing remains, the empty text removes the `#` too.
  if (target.hash.includes('=') && dropAccessTokens(fragment)) target.hash = fragment.toString();
  // One leading slash means a path from the root; `//host/a` names another host and so keeps its
  // full form.
  return /^\/(?!\/)/.test(text) ? target.pathname + target.search + target.hash : target.href;
}

function sanitizeUnreadable(text: string): string {
  const anonymous = text.replace(/^([a-z][a-z\d+.-]*:)?\/\/[^/?#]*@/i, '$1//');
  return decodeFully(anonymous).includes('access_token') ? anonymous.split(/[?#]/)[0] : anonymous;
}

/** Null for an address that cannot be read. */
function describeProtectedUrl(url: string, base: string) {
  const target = resolve(sanitizeProtectedUrl(url, base), base);
  const home = resolve('', base);
  if (!target || !home) return null;
  const matches = (path: RegExp) => target.origin === home.origin && path.test(target.pathname);
  return {
    href: target.href,
    isImage: PROTECTED_IMAGES.some(matches),
    isMomentImage: matches(MOMENT_IMAGE),
  };
}

export const isProtectedImageUrl = (url: string, base = API_ORIGIN): boolean =>
  describeProtectedUrl(url, base)?.isImage ?? false;

export const isMomentImageUrl = (url: string, base = API_ORIGIN): boolean =>
  describeProtectedUrl(url, base)?.isMomentImage ?? false;

const IMAGE_TYPES = 'image/avif,image/webp,image/apng,image/svg+xml,image/*,*/*;q=0.8';

export async function loadProtectedImage(
  url: string,
  token: string,
  base = API_ORIGIN,
): Promise<Blob> {
  const target = describeProtectedUrl(url, base);
  const { headers, credentials } = authFor(target?.isImage ?? false, token);
  // An address outside the picture patterns is fetched as well, but without token or cookies.
  const response = await fetch(target?.href ?? sanitizeProtectedUrl(url, base), {
    headers: { Accept: IMAGE_TYPES, ...headers },
    credentials,
  });
  if (!response.ok)
    throw new Failure(`Failed to load protected image ${response.status}`, response.status);
  const type = response.headers.get('content-type');
  // A sign-in page can arrive with status 200, so the type is checked too. An answer that names no
  // type passes.
  if (type && !/^image\//i.test(type))
    throw new Error(`Unexpected protected image content type ${type}`);
  return response.blob();
}
