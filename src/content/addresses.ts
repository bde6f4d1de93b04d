import { sanitizeMarkdownImageUrl, sanitizeMarkdownLinkUrl } from '#base/webUrl.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';

/** Where the links and pictures of a text lead: `&amp;` in an address is an "&". Null for what is unsafe. */
export const linkAddress = (href: string) => sanitizeMarkdownLinkUrl(decodeEntitiesOnce(href));

export const pictureAddress = (href: string) => sanitizeMarkdownImageUrl(decodeEntitiesOnce(href));
