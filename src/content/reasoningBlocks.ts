import { decodeMarkdownEntities, escapeHtml, escapeHtmlAttribute } from '#content/htmlText.ts';

/**
 * The reasoning of an answer travels inside its content, as a `<details>` block. The client writes
 * one form of it; services write others, which count as well.
 */
const REASONING_TYPES = ['reasoning', 'reasoning_content', 'thinking', 'thought'];
const REASONING_SUMMARY = /^(?:thinking(?:…|\.\.\.)|thought for\b|思考)/i;
const SERIALIZED = new RegExp(
  `^\\s*<details\\b[^>]*\\stype\\s*=\\s*(["'])(?:${REASONING_TYPES.join('|')})\\1`,
  'i',
);

interface DetailsKind {
  type?: string | null;
  summary?: string | null;
}

export function isMarkdownReasoningDetails({ type, summary }: DetailsKind): boolean {
  return (
    REASONING_TYPES.includes((type ?? '').toLowerCase()) ||
    REASONING_SUMMARY.test((summary ?? '').trim())
  );
}

interface ReasoningOptions {
  done?: boolean;
  duration?: string | number | null;
  summary?: string | null;
}

export function serializeMarkdownReasoningDetails(
  text: string,
  { done = true, duration, summary }: ReasoningOptions = {},
): string {
  if (!text.trim() || SERIALIZED.test(text)) return text.trim() ? text : '';
  const seconds = String(duration ?? '').trim();
  const written = done ? seconds && `Thought for ${seconds} seconds` : 'Thinking...';
  const title = summary ?? written;
  return [
    `<details type="reasoning" done="${done}"` +
      (seconds && ` duration="${escapeHtmlAttribute(seconds)}"`) +
      '>',
    ...(title ? [`<summary>${escapeHtml(title)}</summary>`] : []),
    escapeHtml(text),
    '</details>',
  ].join('\n');
}

/** The body of a block. Services quote reasoning line by line; the marks go. */
export function normalizeMarkdownDetailsText(
  text: string | null | undefined,
  kind: DetailsKind,
): string {
  if (!isMarkdownReasoningDetails(kind)) return text ?? '';
  return decodeMarkdownEntities(text)
    .replace(/\r\n?/g, '\n')
    .replace(/^[^\S\n]{0,3}(?:[>＞][^\S\n]*)+/gm, '')
    .trim();
}
