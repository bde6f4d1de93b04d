/*
 * Lexes Markdown so that a "|" inside a formula does not split a table row. Pipes in formulas of
 * table lines are swapped for a placeholder sign, the caller's lexer runs on the changed text, and
 * the tokens are then walked to put the pipes back in place. Lines outside tables go to the lexer
 * as they are.
 */
import type { Token, Tokens } from 'marked';
import { flagFencedLines } from '#content/codeFences.ts';
import { HIDDEN_PIPE, scanMath } from '#content/syntax/mathSpans.ts';

const DELIMITER_ROW = /^ {0,3}\|? *:?-+:? *(?:\| *:?-+:? *)*\|? *\r?$/;
const OTHER_BLOCK = new RegExp(
  [
    '^ {4}\\S',
    '^ {0,3}(?:#{1,6}(?:\\s|$)|>|`{3,}|~{3,}|(?:[*+-]|1[.)])\\s|' +
      '</?(?:address|article|aside|blockquote|details|div|dl|fieldset|figure|footer|form|h[1-6]|' +
      'header|hr|main|nav|ol|p|pre|section|table|ul)(?:\\s|/?>))',
  ].join('|'),
  'i',
);

/**
 * Dashes alone, as in `---`, fit the pattern too, so a colon or pipe is required as well.
 */
const isDelimiterRow = (line: string) => DELIMITER_ROW.test(line) && /[:|]/.test(line);

function hidePipes(line: string): string {
  if (!line.includes('|') || !/[$\\]/.test(line)) return line;
  let result = '';
  let from = 0;
  // In `| $|x|$ | 2 |` the formula spans 2 to 7, so its two pipes are hidden and the three around
  // the cells stay.
  for (const [start, end] of scanMath(line)) {
    result += line.slice(from, start) + line.slice(start, end).replaceAll('|', HIDDEN_PIPE);
    from = end;
  }
  return result + line.slice(from);
}

/** A "|" inside a formula would split the table cell that holds it, so it hides for a while. */
function hideTableMathPipes(text: string): string {
  if (!text.includes('|') || !/[$\\]/.test(text)) return text;
  const lines = text.split('\n');
  const fenced = flagFencedLines(lines);
  const startsTable = (at: number) =>
    !fenced[at] &&
    !fenced[at + 1] &&
    lines[at].trim() !== '' &&
    at + 1 < lines.length &&
    isDelimiterRow(lines[at + 1]);
  const isRow = (at: number) =>
    at < lines.length && !fenced[at] && lines[at].trim() !== '' && !OTHER_BLOCK.test(lines[at]);

  for (let at = 0; at < lines.length - 1; at++) {
    if (!startsTable(at)) continue;
    lines[at] = hidePipes(lines[at]);
    // Starts behind the header and delimiter rows. The line that ends the table is not consumed:
    // stepping back by one cancels the loop's own increment, so that line can still be the header
    // of another table.
    for (at += 2; isRow(at); at++) lines[at] = hidePipes(lines[at]);
    at -= 1;
  }
  return lines.join('\n');
}

const restored = (text: string) => text.replaceAll(HIDDEN_PIPE, '|');

/** Gives the pipes back to a token and to all that it holds. */
function restoreToken(token: Token | Tokens.TableCell) {
  if ('raw' in token) token.raw = restored(token.raw);
  if ('text' in token && typeof token.text === 'string') token.text = restored(token.text);
  const { tokens, items, header, rows } = token as Tokens.Generic;
  // Only a table token has an array as `header`; elsewhere the field may be a boolean, which must
  // not be iterated.
  for (const inner of [tokens, items, Array.isArray(header) && header, ...(rows ?? [])])
    if (inner) inner.forEach(restoreToken);
}

/** Lexes a text in which a "|" inside a formula does not end its table cell. */
export function lexWithTableMath<Tokens extends Token[]>(
  text: string,
  lex: (text: string) => Tokens,
): Tokens {
  const hidden = hideTableMathPipes(text);
  const tokens = lex(hidden);
  if (hidden !== text) tokens.forEach(restoreToken);
  return tokens;
}
