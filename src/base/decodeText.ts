/**
 * Most texts are UTF-8; what older Chinese programs saved, as spreadsheets still do, is not. The beginning of
 * a long text tells it too.
 */
export function encodingOf(bytes: Uint8Array, isWhole = true): string {
  const mark = { 0xfffe: 'utf-16le', 0xfeff: 'utf-16be' }[(bytes[0] << 8) | bytes[1]];
  if (mark) return mark;
  const beginning = bytes.subarray(0, 100_000);
  // Only there do zeros belong in a text: beside letters and line breaks.
  if (beginning.includes(0)) return wideEncodingOf(beginning);
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: !isWhole });
    return 'utf-8';
  } catch {
    return isBig5(beginning) ? 'big5' : 'gb18030';
  }
}

/**
 * Of the two bytes of a character, one names its block, and a text keeps to few: Latin, signs, Chinese. What
 * programs write for themselves is no text this way either, and keeps its zeros.
 */
function wideEncodingOf(bytes: Uint8Array) {
  const known = [0, 0];
  bytes.forEach((byte, index) => {
    if ([0, 0x20, 0x30, 0xff].includes(byte) || (byte >= 0x4e && byte <= 0x9f)) known[index % 2]++;
  });
  const encoding = known[0] > known[1] ? 'utf-16be' : 'utf-16le';
  const text = new TextDecoder(encoding).decode(bytes, { stream: true });
  return /[^\P{Cc}\s]|\ufffd/u.test(text) ? 'utf-8' : encoding;
}

/** Whether more of it would be common characters in Taiwan's and Hong Kong's encoding than in the mainland's. */
function isBig5(bytes: Uint8Array) {
  let big5 = 0;
  let mainland = 0;
  for (let index = 0; index < bytes.length; index += 1) {
    const first = bytes[index];
    if (first < 0x80) continue;
    index += 1;
    const second = bytes[index];
    if (second < 0x40 || (second >= 0x7f && second <= 0xa0)) return false;
    if (first >= 0xa1 && first <= 0xc6) big5 += 1;
    // Greek letters, and those of pinyin. In the other encoding common characters stand there.
    const isLetter = (first === 0xa6 && second <= 0xd8) || (first === 0xa8 && second <= 0xc0);
    const isSign = first >= 0xa1 && first <= 0xa3;
    const isCommon = isLetter || isSign || (first >= 0xb0 && first <= 0xd7);
    if (isCommon && second >= 0xa1) mainland += 1;
  }
  return big5 > mainland;
}

export function decodeText(data: ArrayBuffer | Uint8Array): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  return new TextDecoder(encodingOf(bytes)).decode(bytes);
}

/** Whether decoding has found a text: what programs write for themselves is full of zeros. */
export const isReadable = (text: string): boolean => !text.includes('\0');
