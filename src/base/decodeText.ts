/** Most texts are UTF-8; what older Chinese programs saved, as spreadsheets still do, is not. */
export function decodeText(bytes: ArrayBuffer | Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const [first] = new Uint8Array(bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes));
    const encoding = { 0xff: 'utf-16le', 0xfe: 'utf-16be' }[first] ?? 'gb18030';
    return new TextDecoder(encoding).decode(bytes);
  }
}
