/*
 * Checks that code highlighted while it grows ends up the same as code highlighted whole, and
 * covers language names and singleChange. Each growing case keeps one HighlightedCode across its
 * reads, since the pieces it has settled are what is being tested.
 */
import { expect, test } from 'vitest';
import { singleChange } from '#content/code/codeEditorSetup.ts';
import {
  highlightCode,
  HighlightedCode,
  loadHighlighter,
  normalizeCodeLanguage,
} from '#content/code/codeHighlight.ts';

/**
 * The script is 400 × 18 = 7,200 characters, past OPEN_LIMIT, so a growing read has to cut inside
 * it and the final read starts over.
 */
const page = `<p>Hi</p>\n<script>\n${'let a = "b"; // c\n'.repeat(400)}</script>\n`;
const script = 'def f(x):\n    """Long\n\n    text"""\n    return x + 1\n'.repeat(80);

test.each([
  ['python', script],
  ['html', page],
])('%s that arrives line by line ends in the colours of the whole', async (language, code) => {
  const highlighter = await loadHighlighter(language);
  const growing = new HighlightedCode(language, highlighter);
  // Steps of 97 ignore line ends, so reads also stop in the middle of a line.
  for (let end = 0; end < code.length; end += 97) growing.read(code.slice(0, end), false);

  const pieces = growing.read(code, true);
  expect(pieces.map((piece) => piece.code).join('')).toBe(code);
  expect(pieces.map((piece) => piece.html).join('')).toBe(
    highlightCode(highlighter, code, language),
  );
});

test('lines that stand keep their piece', async () => {
  const growing = new HighlightedCode('python', await loadHighlighter('python'));
  const [first] = growing.read(script.slice(0, 3000), false);
  // toBe compares identity: the settled piece must be the same object, not an equal copy.
  expect(growing.read(script, false)[0]).toBe(first);
});

test('a language has one name', () => {
  expect(normalizeCodeLanguage(' Language-TypeScript {1-3}')).toBe('typescript');
});

test.each([
  ['abc', 'abcd', { from: 3, to: 3, insert: 'd' }],
  ['aXc', 'aYYc', { from: 1, to: 2, insert: 'YY' }],
  ['aa', 'aaa', { from: 2, to: 2, insert: 'a' }],
])('%s becomes %s in one change', (before, after, change) =>
  expect(singleChange(before, after)).toEqual(change),
);
