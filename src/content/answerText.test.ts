/*
 * Checks the text steps around an answer: filling in tokens, cleaning text for small places, and
 * writing, recognising and reading back reasoning blocks. Each case calls the plain functions with
 * literal strings.
 */
import { expect, test } from 'vitest';
import { replacePromptTokens, sanitizeResponseContent } from '#content/answerText.ts';
import {
  isMarkdownReasoningDetails,
  normalizeMarkdownDetailsText,
  serializeMarkdownReasoningDetails,
} from '#content/reasoningBlocks.ts';

test('names are filled in literally, and never in code', () => {
  // As a replacement string `$&` would insert the matched token, so this name proves that it is
  // taken literally. The null user name leaves its token standing.
  const text = '{{CHAR}} meets {{user}}, `{{user}}`, {{VIDEO_FILE_ID_a1}}';
  const filled = replacePromptTokens(text, '$& Bot', null);
  expect(filled).toMatch(
    /^\$& Bot meets \{\{user\}\}, `\{\{user\}\}`, <video src="[^"]*\/a1\/content"/,
  );
});

test('special tokens go, tags show', () => {
  // The unfinished `<|im` at the end is cut off. The three spaces are the two around `<|end|>` and
  // the one that replaces it.
  expect(sanitizeResponseContent('a <b> <|end|> c <|im')).toBe('a &lt;b&gt;   c');
});

test('reasoning is stored escaped, once', () => {
  const block = serializeMarkdownReasoningDetails('a <b>', { duration: 3 });
  expect(block).toBe(
    '<details type="reasoning" done="true" duration="3">\n' +
      '<summary>Thought for 3 seconds</summary>\na &lt;b&gt;\n</details>',
  );
  // A finished block passes through unchanged, so storing it again does not escape it twice.
  expect(serializeMarkdownReasoningDetails(block)).toBe(block);
  expect(serializeMarkdownReasoningDetails('a', { done: false })).toContain('Thinking...');
  expect(serializeMarkdownReasoningDetails(' ')).toBe('');
});

test.each([
  [{ type: 'Thinking' }, true],
  [{ summary: ' 思考中' }, true],
  [{ summary: 'Thoughtful' }, false],
])('%j is reasoning: %s', (details, expected) =>
  expect(isMarkdownReasoningDetails(details)).toBe(expected),
);

test('only reasoning loses its quote marks, and keeps its paragraphs', () => {
  expect(normalizeMarkdownDetailsText('> a\n>\n> b &gt; c', { type: 'reasoning' })).toBe(
    'a\n\nb > c',
  );
  expect(normalizeMarkdownDetailsText('> a', { type: 'x' })).toBe('> a');
});
