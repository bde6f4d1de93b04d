import { isRecord } from '#base/records.ts';

/** What an embedded page may be, may do, and may say to us. */

/** The address to load, or null: then the source is a document to show as it stands. */
export function embedAddress(source: string, origin = location.origin): string | null {
  const text = source.trim();
  if (text.includes('\\') || !/^(?:https?:\/\/|\/)/i.test(text) || !URL.canParse(text, origin))
    return null;
  const url = new URL(text, origin);
  const isWeb = url.protocol === 'http:' || url.protocol === 'https:';
  if (!isWeb || !url.hostname || url.username || url.password) return null;
  return /^\/(?!\/)/.test(text) ? text : url.href;
}

export interface EmbedRights {
  allowScripts: boolean;
  allowForms: boolean;
  allowSameOrigin: boolean;
  allowPopups: boolean;
  allowDownloads: boolean;
}

/** With scripts, a page of our own origin could undo its sandbox, so it never gets both. */
export const mayShareOrigin = (rights: EmbedRights, isAddress: boolean) =>
  rights.allowSameOrigin && isAddress && !rights.allowScripts;

export function sandboxFlags(rights: EmbedRights, isAddress: boolean): string {
  const flags: [string, boolean][] = [
    ['allow-scripts', rights.allowScripts],
    ['allow-forms', rights.allowForms],
    ['allow-same-origin', mayShareOrigin(rights, isAddress)],
    ['allow-popups', rights.allowPopups],
    ['allow-downloads', rights.allowDownloads],
  ];
  return flags
    .filter(([, granted]) => granted)
    .map(([flag]) => flag)
    .join(' ');
}

type EmbedAnswer = { height: number } | { reply: unknown } | null;

/** What a message of the embedded page asks for: another height, or a reply. */
export function answerEmbed(message: unknown, payload?: { value: unknown }): EmbedAnswer {
  if (!isRecord(message)) return null;
  if (message.type === 'iframe:height' && typeof message.height === 'number')
    return Number.isFinite(message.height) ? { height: Math.max(0, message.height) } : null;
  if (message.type === 'pong') return { reply: { type: 'pong:ack' } };
  if (message.type !== 'payload' || !payload) return null;
  return {
    reply: { type: 'payload', requestId: message.requestId ?? null, payload: payload.value },
  };
}
