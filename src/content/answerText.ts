import { PLATFORM_API_BASE } from '#api/origin.ts';
import { mapProse } from '#content/codeFences.ts';

/** What happens to the text of an answer before it is read as Markdown. */

const CODE = /```[\s\S]*?```|`[^`]*`/g;
const CODE_IN_LINES = /```[\s\S]*?```|~~~[\s\S]*?~~~|`[^`\n]*`/g;

/** Fills in names and files that a text refers to by token. Names and ids are taken literally. */
export function replacePromptTokens(
  text: string,
  modelName?: string | null,
  userName?: string | null,
): string {
  if (!text.includes('{{')) return text;
  return mapProse(text, CODE, (prose) =>
    prose
      .replace(/\{\{char\}\}/gi, (token) => modelName ?? token)
      .replace(/\{\{user\}\}/gi, (token) => userName ?? token)
      .replace(
        /\{\{VIDEO_FILE_ID_([a-f0-9-]+)\}\}/gi,
        (_, id: string) =>
          `<video src="${PLATFORM_API_BASE}/resources/${id}/content" controls></video>`,
      )
      .replace(
        /\{\{HTML_FILE_ID_([a-f0-9-]+)\}\}/gi,
        (_, id: string) => `<file type="html" id="${id}" />`,
      ),
  );
}

const HAN = /[\u4e00-\u9fa5]/;
const EMPHASIS = [
  /(.?)(?<!\*)\*\*(?!\*)([^*]+)(?<!\*)\*\*(?!\*)(?=(.?))/gsu,
  /(.?)(?<!\*)\*(?!\*)([^*]+)(?<!\*)\*(?!\*)(?=(.?))/gsu,
];

/** `是**“重点”**的` is no emphasis to the lexer, `是 **“重点”** 的` is. */
function freeEmphasis(line: string, opening: string, closing: string) {
  if (!line.includes(opening) && !line.includes(closing)) return line;
  return EMPHASIS.reduce(
    (text, emphasis, index) =>
      text.replace(emphasis, (whole, before: string, content: string, after: string) => {
        const touches =
          (content.startsWith(opening) && HAN.test(before)) ||
          (content.endsWith(closing) && HAN.test(after));
        const mark = index === 0 ? '**' : '*';
        return touches ? `${before} ${mark}${content}${mark} ` : whole;
      }),
    line,
  );
}

/** Makes emphasis beside full-width brackets and quotes readable to the lexer, line by line. */
export function freeHanEmphasis(text: string): string {
  if (!text.includes('*') || !/[（）“”]/.test(text)) return text;
  return mapProse(text, CODE_IN_LINES, (prose) =>
    prose
      .split('\n')
      .map((line) =>
        line.includes('*') && HAN.test(line)
          ? freeEmphasis(freeEmphasis(line, '（', '）'), '“', '”')
          : line,
      )
      .join('\n'),
  );
}

export const processResponseContent = (text: string) => freeHanEmphasis(text).trim();

/** For text of a model in small places: its special tokens go, and tags show as they are written. */
export function sanitizeResponseContent(text: string): string {
  return text
    .replace(/<\|[a-z]*$/, '')
    .replace(/<\|[a-z]+\|$/, '')
    .replace(/<$/, '')
    .replace(/<\|[a-z]+\|>/g, ' ')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .trim();
}
