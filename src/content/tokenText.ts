/*
 * Reduces marked tokens to plain text and builds table cells and CSV on top of that. Reading
 * recurses through child tokens and falls back to a token's own fields when it has none; tidying
 * is a separate step, which the cell and CSV functions apply after reading.
 */
import type { Token, Tokens } from 'marked';
import { extractMarkdownHtmlText } from '#content/hiddenHtml.ts';
import { raised, textOfTag } from '#content/htmlTags.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

type TextSource = Token | Tokens.TableCell | string | number | boolean | null | undefined;

const joinText = (sources: TextSource[]): string => sources.map(readToken).join('');

function readToken(source: TextSource): string {
  if (source == null) return '';
  if (typeof source !== 'object') return String(source);

  const token = source as Tokens.Generic;
  if (token.type === 'sup') return raised(joinText(token.tokens ?? []));
  // Children win over the token's own `text`, which may still hold markup. The cases below
  // therefore see only tokens without children.
  if (token.tokens && token.tokens.length > 0) return joinText(token.tokens);
  switch (token.type) {
    case 'br':
      return '\n';
    case 'checkbox':
      return '';
    case 'image':
      return token.text || token.title || token.href || '';
    case 'link':
      return token.text || token.href || '';
    case 'inlineKatex':
    case 'blockKatex':
      return normalizeMarkdownMathText(token.text || token.raw);
    case 'citation':
    case 'footnote':
      return token.raw || token.text || '';
    case 'mention':
      return token.triggerChar + token.label;
    // Text that is one single tag is read as a tag; anything longer goes through the HTML
    // extraction.
    case 'html':
      return /^<[^>]*>\s*$/.test(token.text)
        ? textOfTag(token.text)
        : extractMarkdownHtmlText(token.text);
    default:
      return token.text ?? token.raw ?? '';
  }
}

/** The plain text of tokens: what is left when all markup goes. */
export const extractMarkedTokenText = (source: TextSource | TextSource[]): string =>
  joinText(Array.isArray(source) ? source : [source]);

export function tidyTokenText(text: string): string {
  // The order matters: no-break spaces become plain ones first, so they also vanish at line ends,
  // and lines holding only blanks are emptied before newlines are counted. "a\n \n \nb" thus ends
  // as "a\n\nb".
  return decodeEntitiesOnce(text)
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

export function getMarkedCellText(cell: TextSource): string {
  return tidyTokenText(extractMarkedTokenText(cell));
}

/** `write` gives the text of a cell another form, as files for spreadsheets need it. */
export function markdownTableTokenToCsv(
  { header, rows }: Tokens.Table,
  write = (text: string) => text,
): string {
  // `write` runs before quotes are doubled, so quotes it adds are escaped too: `say "hi"` becomes
  // `"say ""hi"""`. Line breaks turn into spaces, which keeps each row on one line.
  const quoted = (cell: Tokens.TableCell) =>
    `"${write(getMarkedCellText(cell)).replaceAll('"', '""').replace(/\r?\n/g, ' ')}"`;
  return [header, ...rows].map((row) => row.map(quoted).join(',')).join('\n');
}
