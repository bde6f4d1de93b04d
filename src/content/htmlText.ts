import { decodeReferences } from '#content/characterReferences.ts';

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

export function escapeHtml(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, (sign) => ESCAPES[sign]);
}

export function escapeHtmlAttribute(value: unknown): string {
  return escapeHtml(value).replaceAll('`', '&#96;');
}

/** One pass over the character references of a text; without its semicolon `&region=cn` is none. */
export function decodeEntitiesOnce(text: string): string {
  return text.includes('&') ? decodeReferences(text) : text;
}

/** Models escape what is escaped already, so decoding goes on until nothing changes (six passes). */
export function decodeMarkdownEntities(text: string | null | undefined): string {
  let decoded = text ?? '';
  for (let pass = 0; pass < 6; pass++) {
    const next = decodeEntitiesOnce(decoded);
    if (next === decoded) break;
    decoded = next;
  }
  return decoded;
}
