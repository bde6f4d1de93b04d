import { getMarkdownTokens, markdownLexer } from '#content/lexer.ts';
import { loadMathRenderer } from '#content/math/mathRenderer.ts';

export { getMarkdownAnswerMap } from '#content/answerMap.ts';
export { findMarkdownDetailsEnd } from '#content/detailsBlocks.ts';
export { extractMarkdownHtmlText, stripMarkdownHiddenHtml } from '#content/hiddenHtml.ts';
export { decodeMarkdownEntities, escapeHtml } from '#content/htmlText.ts';
export { getMarkdownTokens, tarnisMarkdownOptions } from '#content/lexer.ts';
export { findMarkdownMathEnd } from '#content/syntax/mathSpans.ts';
export { normalizeMarkdownMathText } from '#content/math/mathText.ts';
export {
  isMarkdownReasoningDetails,
  normalizeMarkdownDetailsText,
  serializeMarkdownReasoningDetails,
} from '#content/reasoningBlocks.ts';
export {
  extractMarkedTokenText,
  getMarkedCellText,
  markdownTableTokenToCsv,
} from '#content/tokenText.ts';
export {
  sanitizeMarkdownIframeUrl,
  sanitizeMarkdownImageUrl,
  sanitizeMarkdownLinkUrl,
  sanitizeMarkdownMediaUrl,
} from '#base/webUrl.ts';

/** Markdown as an HTML string. It comes from strangers: sanitise it before it is shown. */
export async function renderMarkdownHtml(text: string | null | undefined): Promise<string> {
  // Where the renderer cannot be loaded, formulas stay as they were written.
  if (/[$\\]/.test(text ?? '')) await loadMathRenderer().catch(() => {});
  return markdownLexer.parser(getMarkdownTokens(text));
}
