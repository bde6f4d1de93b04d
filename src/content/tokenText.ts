import type { Token, Tokens } from 'marked';
import { decodeEntitiesOnce } from '#content/htmlText.ts';
import { normalizeMarkdownMathText } from '#content/math/mathText.ts';

type TextSource = Token | Tokens.TableCell | string | number | boolean | null | undefined;

/** The plain text of tokens: what is left when all markup goes. */
export function extractMarkedTokenText(source: TextSource | TextSource[]): string {
  if (source == null) return '';
  if (Array.isArray(source)) return source.map(extractMarkedTokenText).join('');
  if (typeof source !== 'object') return String(source);

  const token = source as Tokens.Generic;
  if (token.tokens && token.tokens.length > 0) return extractMarkedTokenText(token.tokens);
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
    default:
      return token.text ?? token.raw ?? '';
  }
}

export function tidyTokenText(text: string): string {
  return decodeEntitiesOnce(text)
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

export function getMarkedCellText(cell: TextSource): string {
  return tidyTokenText(extractMarkedTokenText(cell));
}

export function markdownTableTokenToCsv({ header, rows }: Tokens.Table): string {
  const quoted = (cell: Tokens.TableCell) =>
    `"${getMarkedCellText(cell).replaceAll('"', '""').replace(/\r?\n/g, ' ')}"`;
  return [header, ...rows].map((row) => row.map(quoted).join(',')).join('\n');
}
