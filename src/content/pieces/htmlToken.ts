/*
 * Decides the one thing that a fragment of HTML shows as. `readHtml` cleans the fragment, then
 * asks `readElement` about a lone element and `readMedia` about players and frames; the first part
 * returned wins. From both, null means "not mine" and sends the fragment on, at last to its plain
 * text, while `NOTHING` ends the search with nothing shown.
 */
import type { DOMPurify } from 'dompurify';
import { API_ORIGIN, PLATFORM_API_BASE } from '#api/origin.ts';
import { sanitizeMarkdownIframeUrl, sanitizeMarkdownMediaUrl } from '#base/webUrl.ts';
import { extractMarkdownHtmlText } from '#content/hiddenHtml.ts';

/** What a fragment of HTML in a text becomes. Everything but these forms shows as its text alone. */
export type HtmlPart =
  | { kind: 'nothing' }
  | { kind: 'break' }
  | { kind: 'video' | 'audio' | 'platformVideo' | 'frame' | 'file'; src: string }
  | { kind: 'status'; title: string; done: boolean }
  | { kind: 'text'; text: string };

const NOTHING: HtmlPart = { kind: 'nothing' };

/** The host of the video platform whose players may be embedded. */
const VIDEO_HOST = import.meta.env.VITE_VIDEO_EMBED_HOST || 'www.youtube.com';
/**
 * The id has exactly eleven characters. A query or fragment may follow, but isn't captured, so the
 * rebuilt address drops it.
 */
const VIDEO_ADDRESS = /^https:\/\/([^/]+)\/embed\/([\w-]{11})(?:[?#][^"'<>]*)?$/;

const RULES = {
  ADD_TAGS: ['audio', 'file', 'iframe', 'source', 'status', 'video'],
  ADD_ATTR:
    'allow allowfullscreen controls done frameborder id referrerpolicy src title type'.split(' '),
  RETURN_DOM_FRAGMENT: true as const,
};

/** A lone tag of ordinary markup, such as `<b>` or `</span>`: it shows nothing, and needs no look. */
export const isBareTag = (html: string) =>
  /^<\/?(?!(?:br|video|audio|iframe|file|status|img|source)\b)[a-z][a-z0-9]*\s*>$/i.test(
    html.trim(),
  );

function readElement(element: Element): HtmlPart | null {
  const attribute = (name: string) => element.getAttribute(name) ?? '';
  // An element that holds words is no marker: null lets its text show.
  if (element.textContent?.trim()) return null;
  if (element.localName === 'br') return { kind: 'break' };
  if (element.localName === 'file') {
    const id = attribute('id');
    // The id becomes part of a path, so it may hold only hexadecimal digits and hyphens, no slash
    // or dot.
    const isFile = attribute('type') === 'html' && /^[a-f0-9-]+$/i.test(id);
    return isFile
      ? { kind: 'file', src: `${PLATFORM_API_BASE}/resources/${id}/content/html` }
      : null;
  }
  const isStatus = element.localName === 'status' && /^(?:true|false)$/.test(attribute('done'));
  return isStatus && attribute('title')
    ? { kind: 'status', title: attribute('title'), done: attribute('done') === 'true' }
    : null;
}

function readMedia(content: DocumentFragment): HtmlPart | null {
  for (const kind of ['video', 'audio'] as const) {
    const player = content.querySelector(kind);
    const address =
      player?.getAttribute('src') ?? player?.querySelector('source')?.getAttribute('src');
    const src = sanitizeMarkdownMediaUrl(address);
    // A path gets the origin of the API before it. An address that comes back empty lets the next
    // kind try, then the frame.
    if (src) return { kind, src: src.startsWith('/') ? API_ORIGIN + src : src };
  }
  const frame = content.querySelector('iframe')?.getAttribute('src');
  if (!frame) return null;
  const [, host, id] = VIDEO_ADDRESS.exec(frame) ?? [];
  if (host === VIDEO_HOST) return { kind: 'platformVideo', src: `https://${host}/embed/${id}` };
  const src = sanitizeMarkdownIframeUrl(frame);
  // A refused frame shows nothing, where null would send it on to be read as text.
  return src ? { kind: 'frame', src: API_ORIGIN + src } : NOTHING;
}

export function readHtml(html: string, purifier: DOMPurify): HtmlPart {
  const content = purifier.sanitize(html, RULES) ?? new DocumentFragment();
  const { children, textContent } = content;
  // `children` counts elements alone, so words beside the element need their own check: `a<br>`
  // isn't a lone break.
  const only = children.length === 1 && !textContent?.trim() ? readElement(children[0]) : null;
  const part = only ?? readMedia(content);
  if (part) return part;
  // Signs that were escaped stay signs: read as Markdown, they would become tags again. Exponents stay raised.
  const text = extractMarkdownHtmlText(html.replace(/<(\/?su[bp])\b[^<>]*>/gi, '\uE07D$1\uE07E'))
    .replaceAll('<', '&lt;')
    .replace(/\uE07D(\/?\w+)\uE07E/g, '<$1>');
  return text ? { kind: 'text', text } : NOTHING;
}
