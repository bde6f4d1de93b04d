import { detailsOfType } from '#content/detailsBlocks.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/** What becomes of a message's text where its markup must not go. */

export { stripDetailsBlocks } from '#content/detailsBlocks.ts';

/** What a model is sent of its own answer: no reasoning, no code runs, of tool calls the result. */
export function cleanOutgoingContent(text: string): string {
  return text
    .replace(detailsOfType('reasoning|code_interpreter'), '')
    .replace(detailsOfType('tool_calls'), (block) => {
      const attributes = new Map(
        Array.from(block.matchAll(/(\w+)="([^"]*)"/g), ([, name, value]) => [name, value]),
      );
      const result = attributes.get('result');
      return result ? `"${result}"` : block;
    });
}

const MOST_FOLLOW_UPS = 5;

/** The service's suggestions as at most five clean texts. */
export function normalizeFollowUps(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  return value
    .slice(0, 10 * MOST_FOLLOW_UPS)
    .filter((entry) => typeof entry === 'string')
    .map((entry) => decodeMarkdownEntities(entry).trim())
    .filter(Boolean)
    .slice(0, MOST_FOLLOW_UPS);
}
