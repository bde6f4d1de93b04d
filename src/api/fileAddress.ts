import { PLATFORM_API_BASE } from '#api/origin.ts';
import { safeWebUrl, sanitizeMarkdownImageUrl } from '#base/webUrl.ts';
import type { ComposerFile } from '#chat/types.ts';

export const isImageEntry = ({ type, content_type }: ComposerFile) =>
  type === 'image' || Boolean(content_type?.startsWith('image/'));

/**
 * Where the file of a message can be fetched: an uploaded file by its id, others by their address.
 * Messages of shared and imported chats may hold anything; null for what is neither.
 */
export function fileAddress(file: ComposerFile): string | null {
  const url = String(file.url || (file.type === 'file' && file.id) || '');
  if (/^[\w~-][\w.~-]*$/.test(url)) return `${PLATFORM_API_BASE}/resources/${url}/content`;
  return isImageEntry(file) ? sanitizeMarkdownImageUrl(url) : safeWebUrl(url);
}
