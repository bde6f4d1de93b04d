/** The service gives accounts without an e-mail address one under these domains; people never see it. */
const SYNTHETIC_DOMAINS = ['@phone.tarnis.local', '@accounts.tarnis.local'];

export function isSyntheticEmail(email: string | null | undefined): boolean {
  const address = (email ?? '').toLowerCase();
  return SYNTHETIC_DOMAINS.some((domain) => address.endsWith(domain));
}

export function visibleEmail(email: string | null | undefined, fallback = ''): string {
  return email && !isSyntheticEmail(email) ? email : fallback;
}

/** The number in the device's own format; whatever is no finite number counts as 0. */
export function formatCount(value: unknown): string {
  const count = Number(value ?? 0);
  return Number.isFinite(count) ? new Intl.NumberFormat().format(count) : '0';
}

const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

export function formatByteSize(bytes: number | null | undefined): string {
  if (bytes == null) return 'Unknown size';
  if (typeof bytes !== 'number' || !(bytes >= 0)) return 'Invalid size';
  if (bytes === 0) return '0 B';
  let unit = 0;
  while (bytes >= 1024 && unit < BYTE_UNITS.length - 1) {
    bytes /= 1024;
    unit += 1;
  }
  return `${bytes.toFixed(1)} ${BYTE_UNITS[unit]}`;
}

export function htmlToText(html: string): string {
  return new DOMParser().parseFromString(html, 'text/html').body.textContent ?? '';
}

/** The same whole number for the same text, and hardly ever for another. */
export function digestOf(text: string): number {
  let digest = 2166136261;
  for (let at = 0; at < text.length; at += 1)
    digest = Math.imul(digest ^ text.charCodeAt(at), 16777619);
  return digest >>> 0;
}

export function upperFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function countLines(text: string | null | undefined): number {
  return text ? text.split('\n').length : 0;
}

/** A malformed text comes back as it is. */
export function safeDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export interface TemplateWord {
  word: string;
  startIndex: number;
  endIndex: number;
}

/** Every `{{placeholder}}` of a text; `endIndex` is the position of its last brace. */
export function scanTemplateWords(text: string): TemplateWord[] {
  return [...text.matchAll(/\{\{([^}]+)\}\}/g)].map((match) => ({
    word: match[1].trim(),
    startIndex: match.index,
    endIndex: match.index + match[0].length - 1,
  }));
}
