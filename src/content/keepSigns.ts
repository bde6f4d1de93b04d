import { flagFencedLines } from '#content/codeFences.ts';

/**
 * What begins a line as a sign, also behind the number of a question; lists would count "0. 5" from 1. A row of signs
 * under the head of a table is the table's.
 */
const SIGN =
  /(?<=^ {0,3}(?:\d+[.)] +)?)(?![-:| ]+\|[-:| ]*$)(?:>|[-+*#](?=\s|$)|=(?==*\s*$)|0(?=\. \d))/;

/** Below a sum or a list it is a rule, and makes no heading of them. */
const RULE = /^(?= {0,3}-{2,}\s*$)/;

/** Where an item goes on below, far in, it is one of a list; without that, the rest would be code. */
const LIST = /^ {0,3}[-*+] .*\n\s*\n {4}/m;

/**
 * Options and answers are no documents: where ">", "- 3" or "+" begins a line, it is a sign of its author, and no
 * quotation or list. As references, signs also read right within a formula.
 */
export function keepSigns(text: string): string {
  if (LIST.test(text)) return text;
  const lines = text.split('\n');
  const fenced = flagFencedLines(lines);
  return lines
    .map((line, at) =>
      fenced[at]
        ? line
        : line.replace(RULE, '\n').replace(SIGN, (sign) => `&#${sign.codePointAt(0)};`),
    )
    .join('\n');
}

/** Nor is a single line that begins like a term: "- 5 + 9 = ?" is a question. */
export const keepTerm = (text: string) =>
  /^\s*[-+*>]\s*[\d.($\\√|]/.test(text) && !text.trim().includes('\n') ? keepSigns(text) : text;
