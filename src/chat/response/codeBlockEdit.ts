import { getMarkdownTokens } from '#content/lexer.ts';
import type { CodeSave } from '#content/markdownEvents.ts';

/** The text with new code in the block that was edited, also where several blocks are the same. */
export function replaceCode(text: string, { raw, newContent, occurrence }: CodeSave): string {
  const source = text.replace(/\r\n?/g, '\n');
  let start = 0;
  let before = 0;
  for (const token of getMarkdownTokens(source)) {
    if (token.raw === raw && before++ === occurrence)
      return source.slice(0, start) + withCode(raw, newContent) + source.slice(start + raw.length);
    start += token.raw.length;
  }
  return text;
}

/** The fence grows where the code itself holds one. */
function withCode(raw: string, code: string): string {
  const [opening, indent, fence, info] = /^( *)(`{3,}|~{3,})(.*)/.exec(raw) ?? [];
  if (!opening) return code;
  let sign = fence;
  while (code.includes(sign)) sign += fence[0];
  return `${indent}${sign}${info}\n${code}\n${indent}${sign}`;
}
