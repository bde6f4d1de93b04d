import { marked } from 'marked';

export function renderMarkdownHtml(markdown: string | null | undefined): string {
  return marked.parse(markdown ?? '', { async: false });
}
