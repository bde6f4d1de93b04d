import { flagFencedLines } from '#content/codeFences.ts';

/**
 * The editor writes a blank line between any two lines; the message takes it out again. Blank lines
 * inside code are the person's own.
 */
export function composedText(text: string): string {
  const lines = text.split('\n');
  const fenced = flagFencedLines(lines);
  let blanks = 0;
  const kept = lines.filter((line, index) => {
    const isBlank = line === '' && !fenced[index] && index > 0 && index < lines.length - 1;
    blanks = isBlank ? blanks + 1 : 0;
    return blanks % 2 === 0;
  });
  return kept.join('\n');
}
