const TEXT_TYPES = /^text\/|[/+](json|xml|yaml|csv|javascript|markdown|x-sh)\b/i;
const TEXT_NAMES =
  /\.(txt|md|markdown|csv|tsv|json|ya?ml|xml|html?|log|ini|toml|tex|srt|vtt|css|sql|sh|[cm]?[jt]sx?|svelte|vue|py|java|kt|c|h|cpp|hpp|cs|go|rs|rb|php|swift|r|lua)$/i;

export const isTextFile = (name: string, type: string) =>
  TEXT_TYPES.test(type) || TEXT_NAMES.test(name);

/** Most texts are UTF-8; what older Chinese programs saved is not. */
export function readText(bytes: Uint8Array) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(bytes[0] === 0xff || bytes[0] === 0xfe ? 'utf-16' : 'gb18030').decode(
      bytes,
    );
  }
}
