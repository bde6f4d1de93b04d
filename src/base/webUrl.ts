/** Which addresses may appear in rendered content at all. Each rule gives the address or null. */

const RESOURCES = '/tarnis/platform/v2/resources/';
const PICTURE_DATA = /^data:image\/(?:png|jpe?g|gif|webp|avif);base64,[a-z0-9+/=\s]+$/i;

function cleaned(url: unknown): string | null {
  const text = String(url ?? '').trim();
  // eslint-disable-next-line no-control-regex
  return text && !/[\u0000-\u001f\u007f]/.test(text) ? text : null;
}

const looksAbsolute = (url: string) => /^https?:/i.test(url);

function parseWebUrl(url: string): URL | null {
  if (!looksAbsolute(url) || !URL.canParse(url)) return null;
  const parsed = new URL(url);
  const isWeb = parsed.protocol === 'http:' || parsed.protocol === 'https:';
  return isWeb && parsed.hostname && !parsed.username && !parsed.password ? parsed : null;
}

/** A path that climbs out of its folder lies in another one. */
const liesIn = (folder: string, url: string) =>
  url.startsWith(folder) &&
  !/\s/.test(url) &&
  new URL(url, 'https://tarnis.invalid').pathname.startsWith(folder);

const isResourcePath = (url: string) => liesIn(RESOURCES, url);

const accepted = (url: string | null, isAllowed: (url: string) => boolean) =>
  url !== null && isAllowed(url) ? url : null;

export function sanitizeMarkdownLinkUrl(url: unknown): string | null {
  return accepted(cleaned(url), (text) => {
    if (text.includes('\\')) return false;
    if (looksAbsolute(text)) return parseWebUrl(text) !== null;
    return /^(?:[#?]|mailto:|tel:)/i.test(text) || /^(?:\.|\/(?!\/))\S*$/.test(text);
  });
}

export function sanitizeMarkdownImageUrl(url: unknown): string | null {
  return accepted(
    cleaned(url),
    (text) =>
      PICTURE_DATA.test(text) ||
      parseWebUrl(text) !== null ||
      isResourcePath(text) ||
      liesIn('/static/', text),
  );
}

export function sanitizeMarkdownMediaUrl(url: unknown): string | null {
  return accepted(
    cleaned(url),
    (text) => /^blob:/i.test(text) || parseWebUrl(text) !== null || isResourcePath(text),
  );
}

export function sanitizeMarkdownIframeUrl(url: unknown): string | null {
  return accepted(cleaned(url), isResourcePath);
}

/** An absolute web address without credentials, in its normal form; null for everything else. */
export function safeWebUrl(url: unknown): string | null {
  const link = sanitizeMarkdownLinkUrl(url);
  return link ? (parseWebUrl(link)?.href ?? null) : null;
}
