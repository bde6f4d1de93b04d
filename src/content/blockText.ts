import type { Token, Tokens } from 'marked';
import { extractMarkdownHtmlText } from '#content/hiddenHtml.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import type { MarkdownDetailsToken } from '#content/syntax/markdownExtensions.ts';
import { extractMarkedTokenText } from '#content/tokenText.ts';

/** How a text with its lines reads in one place: in a file, in an outline, to the ear. */
export interface BlockReading {
  code: (token: Tokens.Code) => string;
  table: (token: Tokens.Table) => string;
  /** The marks of lists without numbers, and what links and footnotes stand for. Numbers always stay. */
  marks: boolean;
  prose?: (text: string) => string;
}

const lineBreaks = ({ raw }: Token) => /\n*$/.exec(raw)![0];

/** Markdown without its marks. Blocks keep the distance that the author gave them. */
export function readBlocks(tokens: Token[], reading: BlockReading): string {
  return tokens
    .map((token) => readBlock(token, reading).replace(/\n+$/, '') + lineBreaks(token))
    .join('');
}

function readBlock(token: Token, reading: BlockReading): string {
  switch (token.type) {
    case 'space':
    case 'hr':
      return '';
    case 'def':
      return reading.marks ? token.raw : '';
    case 'code':
      return reading.code(token as Tokens.Code);
    case 'table':
      return reading.table(token as Tokens.Table);
    case 'blockquote':
      return readBlocks(token.tokens ?? [], reading);
    case 'list':
      return (token as Tokens.List).items
        .map((item) => readItem(item, reading) + lineBreaks(item))
        .join('');
    case 'details': {
      const { summary, summaryTokens, tokens } = token as unknown as MarkdownDetailsToken;
      const title = summary ? `${extractMarkedTokenText(summaryTokens)}\n` : '';
      return title + readBlocks(tokens, reading);
    }
    case 'html': {
      const inside = extractMarkdownHtmlText(token.text);
      // What was escaped stays text: read again, it would become a tag.
      return readBlocks(getMarkdownTokens(inside.replaceAll('<', '&lt;')), reading);
    }
    default: {
      const text = decodeEntitiesOnce(extractMarkedTokenText(token));
      return reading.prose?.(text) ?? text;
    }
  }
}

function readItem(item: Tokens.ListItem, reading: BlockReading): string {
  const [, sign = ''] = /^\s*(\d+[.)]|[-*+])/.exec(item.raw) ?? [];
  const mark = reading.marks || /\d/.test(sign) ? `${sign} ` : '';
  const text = readBlocks(item.tokens, reading).replace(/\n+$/, '');
  return mark + text.replace(/\n(?!\n)/g, `\n${' '.repeat(mark.length)}`);
}
