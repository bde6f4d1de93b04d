/*
 * Sets up two Marked instances that read Markdown into tokens, and the renderers that turn tokens
 * into HTML strings. The second instance, for text that people write themselves, starts from the
 * same options but overrides how tags are read, drops the element extensions and adds one for
 * programs. Blocks are read through lexBlocks with an instance's defaults; for HTML, the tokens
 * then go to the parser of the first instance.
 */
import { Marked, type MarkedExtension, type Token, type Tokens } from 'marked';
import { linkAddress, pictureAddress } from '#content/addresses.ts';
import { decodeEntitiesOnce, escapeHtml, escapeHtmlAttribute } from '#content/htmlText.ts';
import { listNumbers } from '#content/listNumbers.ts';
import { renderMathHtml } from '#content/math/mathRenderer.ts';
import { definitions } from '#content/syntax/definitions.ts';
import { emphasis } from '#content/syntax/emphasis.ts';
import { maskEmphasis } from '#content/syntax/emphasisMask.ts';
import { lexBlocks } from '#content/syntax/lexBlocks.ts';
import { markdownExtensions, type MarkdownMathToken } from '#content/syntax/markdownExtensions.ts';
import { normalizeMathTokenText } from '#content/syntax/mathSpans.ts';
import { nesting } from '#content/syntax/nesting.ts';
import { program } from '#content/syntax/program.ts';
import { knownTags, tagsAsWritten } from '#content/syntax/tags.ts';

/**
 * Decoded before it is escaped, so that "&quot;" in the source stays "&quot;" and does not become
 * "&amp;quot;".
 */
const titleAttribute = (title?: string | null) =>
  title ? ` title="${escapeHtmlAttribute(decodeEntitiesOnce(title))}"` : '';

/**
 * Formula extensions get this renderer through their name: it has to end in "Katex".
 */
function renderMath(token: Tokens.Generic) {
  const { text, displayMode } = token as MarkdownMathToken;
  return renderMathHtml(normalizeMathTokenText(text), displayMode);
}

/** How the text reads, and how it becomes an HTML string. */
export const tarnisMarkdownOptions: MarkedExtension = {
  breaks: true,
  gfm: true,
  silent: true,
  hooks: { emStrongMask: maskEmphasis },
  tokenizer: { ...definitions, ...emphasis, ...nesting, ...knownTags },
  renderer: {
    code({ text, lang }) {
      // Only the first word counts: "language-TS title=x" gives "ts". An empty name fails the test
      // below, and the block gets no class.
      const language = (lang ?? '')
        .trim()
        .replace(/^language-/i, '')
        .split(/\s/)[0]
        .toLowerCase();
      const isName = /^[a-z0-9][a-z0-9_+.-]*$/.test(language);
      const attribute = isName ? ` class="language-${escapeHtmlAttribute(language)}"` : '';
      return `<pre><code${attribute}>${escapeHtml(text)}</code></pre>`;
    },
    list(token) {
      // Returning false hands the list to Marked's own renderer.
      if (!token.ordered) return false;
      const numbers = listNumbers(token);
      const items = token.items.map(
        ({ tokens }, index) => `<li value="${numbers[index]}">${this.parser.parse(tokens)}</li>\n`,
      );
      return `<ol>\n${items.join('')}</ol>\n`;
    },
    link({ href, title, tokens }) {
      const content = this.parser.parseInline(tokens);
      const url = linkAddress(href);
      // Without a usable address the content stays, but no anchor is put around it.
      return url
        ? `<a href="${escapeHtmlAttribute(url)}"${titleAttribute(title)} ` +
            `target="_blank" rel="nofollow noopener noreferrer">${content}</a>`
        : content;
    },
    image({ href, title, text }) {
      const url = pictureAddress(href);
      return url
        ? `<img src="${escapeHtmlAttribute(url)}" alt="${escapeHtmlAttribute(decodeEntitiesOnce(text))}"${titleAttribute(title)}>`
        : escapeHtml(text || href);
    },
  },
  // The lexer tries what was registered last first.
  extensions: markdownExtensions.toReversed().map((extension) => ({
    ...extension,
    ...(extension.name.endsWith('Katex') && { renderer: renderMath }),
  })),
};

/** The one reader of Markdown in the client. */
export const markdownLexer = new Marked(tarnisMarkdownOptions);

/**
 * These are matched by name; an extension that is renamed must be renamed here too, or it slips
 * back into the reader below.
 */
const ELEMENTS = ['details', 'wholeElement', 'sup', 'sub', 'loneTag'];

/** Reads what people write themselves: their tags are words, and their lines stay indented. */
export const ownTextLexer = new Marked({
  ...tarnisMarkdownOptions,
  tokenizer: { ...tarnisMarkdownOptions.tokenizer, ...tagsAsWritten },
  extensions: [
    program,
    ...tarnisMarkdownOptions.extensions!.filter(({ name }) => !ELEMENTS.includes(name)),
  ],
});

export function getMarkdownTokens(content: string | null | undefined): Token[] {
  return lexBlocks(content ?? '', markdownLexer.defaults);
}
