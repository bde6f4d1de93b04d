/*
 * Turns the Markdown of an answer into a flat outline. The text is lexed, its headings are
 * numbered and filtered, and the token list is cut into one section for each chosen heading. A
 * section is then read twice: as plain text for `preview` and `text`, and as inline tokens for
 * `previewTokens`. Nothing is kept between calls.
 */
import type { Token, Tokens } from 'marked';
import { readBlocks, type BlockReading } from '#content/blockText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import {
  extractMarkedTokenText,
  markdownTableTokenToCsv,
  tidyTokenText,
} from '#content/tokenText.ts';

/** One entry of an answer's outline. */
export interface MarkdownAnswerMapItem {
  id: string;
  /** The element id of the heading in the rendered answer. */
  targetId: string;
  title: string;
  titleTokens: Token[];
  level: number;
  /**
   * Counts in the token list after `details` blocks are taken out, so it is no index into what the
   * lexer returned.
   */
  tokenIndex: number;
  preview: string;
  previewTokens: Token[];
  text: string;
}

interface AnswerMapOptions {
  maxItems?: number;
  minItems?: number;
  minTitleLength?: number;
}

const PREVIEW_LENGTH = 96;

/** Headings are numbered over the whole text, whichever way it is cut for rendering. */
export const headingId = (prefix: string, number: number) => `${prefix}-heading-${number}`;

const isMath = (token: Token) => token.type === 'inlineKatex' || token.type === 'blockKatex';

/**
 * Works on a copy, so that the token in the section keeps its own type and display mode.
 */
const inlineMath = (token: Token): Token =>
  isMath(token) ? { ...token, type: 'inlineKatex', displayMode: false } : token;

const OUTLINE: BlockReading = {
  code: ({ text }) => text,
  table: (table) => markdownTableTokenToCsv(table),
  marks: false,
};

function inlineTokensOf(token: Token): Token[] {
  if (['space', 'hr', 'details'].includes(token.type)) return [];
  if (isMath(token)) return [token];
  if (token.type !== 'list') return ('tokens' in token && token.tokens) || [];
  // Only the first item of a list adds to the glimpse; an empty list gives nothing.
  const first = (token as Tokens.List).items[0]?.tokens ?? [];
  return first.flatMap((inner) => ('tokens' in inner && inner.tokens) || []);
}

function previewOf(section: Token[]): Token[] {
  const collected: Token[] = [];
  for (const block of section) {
    collected.push(...inlineTokensOf(block).map(inlineMath));
    // The block with the formula still goes in whole, but no later block is read. A formula nested
    // in another token, such as bold text, does not count here.
    if (collected.some(isMath)) break;
  }

  const preview: Token[] = [];
  let length = 0;
  for (const token of collected) {
    if (length >= PREVIEW_LENGTH) break;
    const text = extractMarkedTokenText(token);
    const room = PREVIEW_LENGTH - length;
    // Only plain text can be cut: after 90 characters there is room for 6, so a text of 20 loses
    // 14. Other tokens go in whole, which may take the preview past the limit.
    if (text.length > room && (token.type === 'text' || token.type === 'escape')) {
      const cut = text.slice(0, room);
      preview.push({ type: 'text', raw: cut, text: cut });
      break;
    }
    preview.push(token);
    length += text.length;
  }
  return preview;
}

/** The outline of an answer: its main headings, each with a glimpse of what follows. */
export function getMarkdownAnswerMap(
  content: string,
  prefix: string,
  { maxItems = 8, minItems = 2, minTitleLength = 2 }: AnswerMapOptions = {},
): MarkdownAnswerMapItem[] {
  const tokens = getMarkdownTokens(content).filter((token) => token.type !== 'details');
  let number = 0;
  const headings = tokens.flatMap((token, tokenIndex) => {
    if (token.type !== 'heading') return [];
    const heading = token as Tokens.Heading;
    const title = tidyTokenText(extractMarkedTokenText(heading.tokens)).replace(/\s+/g, ' ');
    // Counts every top-level heading, also those filtered out below; otherwise `targetId` would
    // point to the wrong element.
    return [{ heading, tokenIndex, title, number: number++ }];
  });
  const candidates = headings.filter(
    ({ heading, title }) => heading.depth <= 3 && title.length >= minTitleLength,
  );
  // Depths 1, 2, 2 leave the two of depth 2, as a lone title says little; if all have depth 1, all
  // stay.
  const hasSections = candidates.some(({ heading }) => heading.depth > 1);
  const chosen = candidates.filter(({ heading }) => !hasSections || heading.depth > 1);
  if (chosen.length < minItems) return [];

  return chosen.slice(0, maxItems).map(({ heading, tokenIndex, title, number: place }) => {
    // Searches all headings, not just the chosen ones. With depths 2, 3, 2 at tokens 0, 2, 5 the
    // first section is tokens 1 to 4, its subsection included. Without a next heading it runs to
    // the end.
    const next = headings.find(
      (other) => other.tokenIndex > tokenIndex && other.heading.depth <= heading.depth,
    );
    const section = tokens.slice(tokenIndex + 1, next?.tokenIndex);
    const text = tidyTokenText(readBlocks(section, OUTLINE));
    return {
      id: `${prefix}-answer-map-${tokenIndex}`,
      targetId: headingId(prefix, place),
      title,
      titleTokens: heading.tokens.map(inlineMath),
      level: heading.depth,
      tokenIndex,
      preview: text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH).trim()}...` : text,
      previewTokens: previewOf(section),
      text: tidyTokenText([title, text].filter(Boolean).join('\n\n')),
    };
  });
}
