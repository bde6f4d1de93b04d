import { PLATFORM_API_BASE } from '#api/origin.ts';
import { mapProse } from '#content/codeFences.ts';

/** What happens to the text of an answer before it is read as Markdown. */

/** Fills in names and files that a text refers to by token. Names and ids are taken literally. */
export function replacePromptTokens(
  text: string,
  modelName?: string | null,
  userName?: string | null,
): string {
  if (!text.includes('{{')) return text;
  return mapProse(text, (prose) =>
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
