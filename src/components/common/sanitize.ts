import { loadOnce } from '#base/loadOnce.ts';

/** Makes HTML safe to insert. Tags named as forbidden go as well. */
export type Sanitize = (html: string, forbiddenTags?: string[]) => string;

/** The sanitiser for callers that need its answers at once: load it, then call it. */
export const loadSanitizer = loadOnce(async (): Promise<Sanitize> => {
  const { default: purifier } = await import('dompurify');
  return (html, forbiddenTags = []) => purifier.sanitize(html, { FORBID_TAGS: forbiddenTags });
});

export async function sanitizeHtml(html: string, forbiddenTags?: string[]): Promise<string> {
  const sanitize = await loadSanitizer();
  return sanitize(html, forbiddenTags);
}

export async function renderSafeMarkdown(markdown: string): Promise<string> {
  const [sanitize, { renderMarkdownHtml }] = await Promise.all([
    loadSanitizer(),
    import('#content/markdown.ts'),
  ]);
  return sanitize(await renderMarkdownHtml(markdown));
}
