/**
 * Most texts are UTF-8; what older Chinese programs saved, as spreadsheets still do, is not. The beginning of
 * a long text tells it too.
 */
export function encodingOf(bytes: Uint8Array, isWhole = true): string {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: !isWhole });
    return 'utf-8';
  } catch {
    return { 0xff: 'utf-16le', 0xfe: 'utf-16be' }[bytes[0]] ?? 'gb18030';
  }
}

export function decodeText(data: ArrayBuffer | Uint8Array): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  return new TextDecoder(encodingOf(bytes)).decode(bytes);
}
