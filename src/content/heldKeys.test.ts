/*
 * Feeds long runs of one repeated sign to the functions that read Markdown, and one huge formula
 * to the HTML renderer, to see that neither brings them down.
 */
import { expect, test } from 'vitest';
import { safeExportText } from '#content/exportText.ts';
import { settleOpenTail } from '#content/growing/openTail.ts';
import { readInlineRun } from '#content/inlineRun.ts';
import { getMarkdownTokens } from '#content/lexer.ts';
import { renderMarkdownHtml } from '#content/markdown.ts';
import { markdownToPlainText } from '#content/plainText.ts';

const readers = [
  getMarkdownTokens,
  readInlineRun,
  settleOpenTail,
  markdownToPlainText,
  safeExportText,
];

// Whoever holds a key down, or a model that repeats itself, once stopped the page for minutes.
test.each([
  '\n',
  '\t',
  '\\',
  '$',
  '$a ',
  '\\ce{',
  '[',
  '> ',
  '* + - ',
  '**a _b ',
  '<script ',
  '`\n',
])('thousands of %j are read in no time', (sign) => {
  // `repeat` drops the fraction: "**a _b " has 7 signs, so 12,000 / 7 gives 1714 repetitions.
  const text = sign.repeat(12_000 / sign.length);
  expect(() => readers.forEach((read) => read(`${text}end`))).not.toThrow();
});

test('a formula of many pages stays as it was written', async () => {
  const html = await renderMarkdownHtml(`$$${'a+'.repeat(20_000)}b$$`);
  // KaTeX marks its output with class names that begin with "katex", so their absence shows that
  // the formula was not typeset.
  expect(html).not.toContain('katex');
});
