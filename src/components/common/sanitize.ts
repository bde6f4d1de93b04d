import { loadOnce } from '#base/loadOnce.ts';

/** Makes HTML safe to insert. Tags named as forbidden go as well. */
export type Sanitize = (html: string, forbiddenTags?: string[]) => string;

/** The one load behind all that is sanitised, for callers with rules of their own, as drawings have. */
export const loadPurifier = loadOnce(async () => (await import('dompurify')).default);

/** A text of others asks for no passwords and restyles no page; its links open beside it. */
const FORBIDDEN = ['form', 'style'];

/** The sanitiser for callers that need its answers at once: load it, then call it. */
export async function loadSanitizer(): Promise<Sanitize> {
  const purifier = await loadPurifier();
  return (html, forbiddenTags = []) =>
    purifier.sanitize(html, {
      ADD_ATTR: ['target'],
      FORBID_TAGS: [...FORBIDDEN, ...forbiddenTags],
    });
}

export async function sanitizeHtml(html: string, forbiddenTags?: string[]): Promise<string> {
  const sanitize = await loadSanitizer();
  return sanitize(html, forbiddenTags);
}

export async function renderSafeMarkdown(
  markdown: string,
  forbiddenTags?: string[],
): Promise<string> {
  const [sanitize, { renderMarkdownHtml }] = await Promise.all([
    loadSanitizer(),
    import('#content/markdown.ts'),
  ]);
  return sanitize(await renderMarkdownHtml(markdown), forbiddenTags);
}
