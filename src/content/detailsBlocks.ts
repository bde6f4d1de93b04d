/**
 * The rules on `<details>` blocks, which carry reasoning, tool calls and folded text inside messages.
 * Two readings exist on purpose:
 *  - *nested*: every inner block is counted, so a block ends at its own closing tag. Rendering reads so.
 *  - *nearest*: a block ends at the next closing tag, whatever stands between. What must not leave the
 *    client, be spoken or be listed is cut out so, since stored blocks hold escaped text.
 */

const DETAILS_TAG = /<(\/?)details\b[^>]*>/gi;

/** Every complete block to its nearest closing tag. */
export const NEAREST_DETAILS = /<details\b[\s\S]*?<\/details>/gi;

export function hasDisclosure(text: string): boolean {
  return /<details\b/i.test(text);
}

/** Nested reading: the end of the block that begins at `start`, or null when it never closes. */
export function matchingDetailsEnd(text: string, start = 0): number | null {
  const tag = /<details|<\/details>/gi;
  tag.lastIndex = start + '<details'.length;
  for (let depth = 1, match = tag.exec(text); match; match = tag.exec(text)) {
    depth += match[0].startsWith('</') ? -1 : 1;
    if (depth === 0) return tag.lastIndex;
  }
  return null;
}

/**
 * Nested reading: the position after the outermost block that is open at `position`, the text's length
 * when that block never closes, or null when none is open there.
 */
export function findMarkdownDetailsEnd(
  text: string | null | undefined,
  position: number,
): number | null {
  const source = text ?? '';
  const at = clampPosition(source, position);
  let depth = 0;
  for (const match of source.matchAll(DETAILS_TAG)) {
    if (match.index > at && depth === 0) return null;
    if (/\/\s*>$/.test(match[0])) continue;
    if (match[1] && depth === 0) continue;
    depth += match[1] ? -1 : 1;
    if (depth === 0 && match.index > at) return match.index + match[0].length;
  }
  return depth > 0 ? source.length : null;
}

export function clampPosition(text: string, position: unknown): number {
  const at = Number(position) || 0;
  return Math.min(Math.max(at, 0), text.length);
}

/** Nearest reading: the text without its complete blocks. */
export const stripDetailsBlocks = (text: string) => text.replace(NEAREST_DETAILS, '');

/** Nearest reading: the complete blocks of some types, given as alternatives of a pattern. */
export const detailsOfType = (types: string) =>
  new RegExp(
    `<details\\b[^>]*\\stype=(?<quote>["'])(?:${types})\\k<quote>[\\s\\S]*?</details>`,
    'gi',
  );

export function readDetailsAttributes(openingTag: string): Record<string, string> {
  const attributes: Record<string, string> = {};
  const source = openingTag.replace(/^<details/i, '').replace(/\/?\s*>\s*$/, '');
  const attribute = /([\w:-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>/]+)))?/g;
  for (const [, name, double, single, bare] of source.matchAll(attribute))
    attributes[name] = double ?? single ?? bare ?? '';
  return attributes;
}
